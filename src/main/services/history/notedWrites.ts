import { subjectQueueId } from '../../../shared/facts/subjectQueueId';
import type { Provenance } from '../../../shared/types/facts/bible';
import type { HistoryKind, RecordSave, SavedForm } from '../../../shared/types/facts/history';
import {
  currentDatabasePath,
  hasSeries,
  inTransaction,
  runInSeriesContext,
  withUnsyncedCommits,
} from '../../db/database';
import type { ListedKind } from '../../db/queries/common/recordTables';
import { provenanceOfCandidate } from '../../db/queries/facts/textProvenance';
import {
  anySaveUnder,
  getRecordSave,
  getRecordSaveAt,
  insertRecordSave,
  lastRecordSavePlace,
  latestRecordSave,
  listHistoryEnds,
  listNewestSavesAfter,
} from '../../db/queries/history/recordSaves';
import { namesIn, takeRecordSnapshot } from '../../db/queries/history/recordSnapshot';
import { differingFields, fieldsOf, recordSave } from '../../db/queries/history/savedChanges';
import { savedRowOf } from '../../db/queries/history/savedForms';
import type { TransactionJob } from '../../db/transaction';
import { runAct } from '../graph/mirror';
import { forEachInSlices, letOthersWork, SLICE_MS } from '../tasks/inSlices';
import { recordDeletion } from './savedWrites';
import { deletedNoteOf, setAsideDeleted } from './setAside';

/** Writes that take effect at once and may touch records that nobody named: each that changed gets its entry. */

/** What such a write may make, change or remove. */
const NOTED_KINDS = ['character', 'location', 'prop', 'secret', 'story_arc', 'lexicon'] as const;
const PROMOTED_KINDS = [...NOTED_KINDS, 'role', 'reference'] as const;

interface RecordChange {
  kind: ListedKind;
  ref: string;
  /** Null where the write made the record. */
  formBefore: SavedForm | null;
  /** Null where it removed the record. */
  formAfter: SavedForm | null;
  /** The newest entry from before the write; null for none. */
  lastSave: RecordSave | null;
}

interface WatchedRecords {
  /** What became of each record until now. */
  listChanges(): Iterable<RecordChange | null>;
  /** To be called in the end. */
  forget(): void;
}

/**
 * Keeps all records as they are now. A promotion takes minutes, and what the author saves in the meantime is hers: such a
 * record is compared with how her Save left it.
 */
function watchRecords(kinds: readonly ListedKind[]): WatchedRecords {
  if (!hasSeries()) return { listChanges: () => [], forget: () => undefined };
  const [snapshot, ends, end] = [takeRecordSnapshot(kinds), listHistoryEnds(), lastRecordSavePlace()];
  return {
    forget: snapshot.forget,
    *listChanges() {
      const savedSince = listNewestSavesAfter(end);
      for (const { kind, ref, formAt } of snapshot.listChanged()) {
        const id = subjectQueueId(kind, ref);
        const save = savedSince.get(id);
        const formBefore = save?.act === 'deleted' ? null : (save?.snapshot ?? formAt('before'));
        const formAfter = formAt('now');
        const isAsItWas =
          formBefore && formAfter ? differingFields(formBefore, formAfter).length === 0 : formBefore === formAfter;
        // Null for one that is as it was, so that whoever walks through thousands of those can pause.
        yield isAsItWas
          ? null
          : { kind, ref, formBefore, formAfter, lastSave: save ?? getRecordSaveAt(ends.get(id) ?? 0) };
      }
    },
  };
}

interface HistoryOfAct {
  /** A record that the act made begins a History of its own, or goes on with that of its name. */
  madeRecords: 'begins' | 'goes on';
  /** The note that ends the History of a record that the act removed. */
  removed: string;
  /** Where a deleted record has its name back, that note of its end stays the last. */
  keepsDeletedNote?: boolean;
}

/** What each act does to the History of the records that it touches. */
const HISTORY_OF_ACT = {
  accept: { madeRecords: 'begins', removed: 'accept' },
  canon: { madeRecords: 'begins', removed: 'canon' },
  variant: { madeRecords: 'begins', removed: 'variant' },
  persona: { madeRecords: 'begins', removed: 'persona' },
  contain: { madeRecords: 'begins', removed: 'contain' },
  merge: { madeRecords: 'begins', removed: 'merge' },
  'promote-alias': { madeRecords: 'begins', removed: 'promote-alias' },
  disown: { madeRecords: 'begins', removed: 'deleted' },
  // It has joined two on purpose.
  absorb: { madeRecords: 'goes on', removed: 'absorb' },
  undo: { madeRecords: 'goes on', removed: 'undo', keepsDeletedNote: true },
} as const satisfies Record<string, HistoryOfAct>;

export type NotedAct = keyof typeof HISTORY_OF_ACT;

/** Something done at once, such as a merge: every record it touched gets a note of it, in the same act. */
export function notedWrite<T>(
  act: NotedAct,
  write: TransactionJob<T>,
  { method }: { method?: string } = {},
): Promise<T> {
  const { madeRecords, removed, keepsDeletedNote }: HistoryOfAct = HISTORY_OF_ACT[act];
  return runAct<T>(() => {
    const { listChanges, forget } = watchRecords(NOTED_KINDS);
    const outcome = write();
    const changes = [...listChanges()].filter((one) => one !== null);
    forget();
    for (const { kind, ref, formBefore, formAfter, lastSave } of changes) {
      if (formAfter) {
        if (!formBefore && madeRecords === 'begins') setAsideDeleted(kind, ref);
        recordSave(kind, ref, formBefore, formAfter, { act, lastBefore: lastSave, by: { method } });
      } else if (formBefore && (!lastSave || anySaveUnder(kind, ref))) {
        // A merge takes the History of a name along, and then nothing ends here.
        if (keepsDeletedNote && deletedNoteOf(kind, ref)) continue;
        recordDeletion(kind, ref, formBefore, removed, method);
      } else if (lastSave) {
        noteJoined(kind, lastSave, act, method);
      }
    }
    return outcome;
  });
}

/**
 * A merge puts the entries of one record among those of another. Where it left that one as it was, the newest entry may
 * now tell of the record that is gone, and the next Save would say that the tool had changed everything.
 */
function noteJoined(kind: ListedKind, moved: RecordSave, act: string, method?: string): void {
  const ref = getRecordSave(moved.id)?.subjectRef ?? '';
  const [newest, formNow] = [latestRecordSave(kind, ref), savedRowOf(kind, ref)];
  if (!newest || !formNow || differingFields(newest.snapshot, formNow).length === 0) return;
  insertRecordSave({
    subjectKind: kind,
    subjectRef: ref,
    snapshot: fieldsOf(formNow),
    changedFields: [],
    source: 'yours',
    act,
    method,
  });
}

/** Something done at once to one record, such as putting it in canon. */
export function notedOneWrite<T>(
  kind: HistoryKind,
  ref: string,
  act: NotedAct,
  write: TransactionJob<T>,
  { method }: { method?: string } = {},
): Promise<T> {
  return runAct<T>(() => {
    const formBefore = savedRowOf(kind, ref);
    const lastSave = formBefore && latestRecordSave(kind, ref);
    const outcome = write();
    const formAfter = formBefore && savedRowOf(kind, ref);
    if (formAfter) recordSave(kind, ref, formBefore, formAfter, { act, lastBefore: lastSave, by: { method } });
    return outcome;
  });
}

/** Makes records elsewhere than in their editor, such as on the map: each begins its History with how it was made. */
export function createdWrite<T>(kinds: readonly ListedKind[], method: string, write: TransactionJob<T>): Promise<T> {
  return runAct<T>(() => {
    const namesByKind = new Map(hasSeries() ? kinds.map((kind) => [kind, namesIn(kind)]) : []);
    const outcome = write();
    for (const [kind, names] of namesByKind) {
      for (const ref of namesIn(kind)) {
        const form = names.has(ref) ? null : savedRowOf(kind, ref);
        if (!form) continue;
        setAsideDeleted(kind, ref);
        recordSave(kind, ref, null, form, { by: { method } });
      }
    }
    return outcome;
  });
}

/** Thousands of entries take a second. When the author saves between two slices, what is left is looked at anew. */
async function recordInSlices(
  listChanges: () => Iterable<RecordChange | null>,
  record: (change: RecordChange) => void,
): Promise<void> {
  let changes = listChanges()[Symbol.iterator]();
  function recordSlice(): boolean {
    const until = performance.now() + SLICE_MS;
    for (let next = changes.next(); !next.done; next = changes.next()) {
      if (next.value) record(next.value);
      if (performance.now() > until) return true;
    }
    return false;
  }
  while (hasSeries() && inTransaction(recordSlice)) {
    const end = lastRecordSavePlace();
    await letOthersWork();
    if (lastRecordSavePlace() !== end) changes = listChanges()[Symbol.iterator]();
  }
}

/** Told of each record that a promotion wrote, and of the candidate it came from. */
export type ReportPromoted = (candidateId: string, kind: string, ref: string) => void;

/**
 * A promotion of what was read: every record it made or changed names the text it came from. It is long work of many
 * acts, and may wait between them.
 */
export function promotedWrite<T>(write: (report: ReportPromoted) => T | Promise<T>): Promise<T> {
  const candidateOf = new Map<string, string>();
  const ownCandidates = new Set<string>();
  const report: ReportPromoted = (candidateId, kind, ref) => {
    candidateOf.set(subjectQueueId(kind, ref), candidateId);
    ownCandidates.add(candidateId);
  };
  // On a connection of its own: the author may open another series meanwhile.
  return runInSeriesContext(currentDatabasePath(), async () => {
    const { listChanges, forget } = watchRecords(PROMOTED_KINDS);
    // Each look at a long series takes a while.
    await letOthersWork();
    const outcome = await withUnsyncedCommits(() => write(report));
    const texts = new Map<string, Provenance | null>();
    await forEachInSlices(ownCandidates, (id) => texts.set(id, provenanceOfCandidate(id)));
    const common = commonProvenance([...texts.values()]);
    await recordInSlices(listChanges, ({ kind, ref, formBefore, formAfter, lastSave }) => {
      if (!formAfter) return;
      if (!formBefore) setAsideDeleted(kind, ref);
      const by = texts.get(candidateOf.get(subjectQueueId(kind, ref)) ?? '') ?? common ?? {};
      recordSave(kind, ref, formBefore, formAfter, { source: 'imported', lastBefore: lastSave, by, ownCandidates });
    });
    forget();
    return outcome;
  });
}

/** Whoever wrote all of the texts. */
function commonProvenance([firstText, ...otherTexts]: (Provenance | null)[]): Provenance | null {
  const isSame = (text: Provenance | null) => JSON.stringify(text) === JSON.stringify(firstText);
  return firstText && otherTexts.every(isSame) ? firstText : null;
}
