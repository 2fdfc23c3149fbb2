import { randomUUID } from 'node:crypto';
import { codePointCount } from '../../../../../shared/common/codePoints';
import { getRawDatabase, inTransaction, openReadOnlyDatabase, type RawDatabase } from '../../../../db/database';
import {
  assembleBibleVerdict,
  type BibleVerdict,
  readerFromSqlite,
  type VerdictDiff,
} from '../../../../services/facts/bibleVerdict';
import { withSeriesFile } from '../../../kit/series';

/** Small series that are seeded row by row: the stores would refuse much of what a verdict has to find. */

const DOC_ID = 'doc-verdict-fixture';
export const GHOST_DOC_ID = 'doc-that-was-pruned';

export const GOOD_QUOTE = 'a courier of the Hollow Reach';
export const FABRICATED_QUOTE = 'she kept walking north';
export const ABSENT_QUOTE = 'Mara never once looked at the sea';
export const DOUBLED_QUOTE = 'the bell rang twice';

/** The emoji takes two places of a string, so every later offset differs from its position. */
const DOC_TEXT = `Chapter One 🌊

Mara had carried letters for nine years before anybody thought
to call her ${GOOD_QUOTE}.

The rain came on, and ${FABRICATED_QUOTE}.

At the first gate ${DOUBLED_QUOTE} and nobody came to open it.

At the second ${DOUBLED_QUOTE}, and a lamp was lit.
`;

/** Where the text first has these words. */
export function spanOf(words: string) {
  const start = codePointCount(DOC_TEXT.slice(0, DOC_TEXT.indexOf(words)));
  return { char_start: start, char_end: start + codePointCount(words) };
}

export const WHOLE_TEXT = spanOf(DOC_TEXT);

type Row = Record<string, string | number | null>;

/** Answers the row's id. */
export function insert(table: string, values: Row): string {
  const row = { id: randomUUID(), ...values };
  const columns = Object.keys(row);
  const places = columns.map((column) => `@${column}`);
  getRawDatabase().prepare(`INSERT INTO ${table} (${columns}) VALUES (${places})`).run(row);
  return row.id;
}

export const addDocument = (id = DOC_ID, hash = 'hash-of-the-chapter'): string =>
  insert('documents', { id, title: id, content: DOC_TEXT, content_hash: hash, codepoint_length: WHOLE_TEXT.char_end });

let readings = 0;

/** A completed reading that started after all before it. */
export function addReading(id: string, more: Row = {}): string {
  readings += 1;
  return insert('ingestion_runs', {
    id,
    kind: 'ingest',
    provider: 'anthropic',
    models_used: '["claude-opus-4-8"]',
    state: 'done',
    started_at: new Date(Date.UTC(2026, 7, readings)).toISOString(),
    chunks: 4,
    candidates_created: 4,
    ...more,
  });
}

export const addCandidate = (reading: string, more: Row = {}): string =>
  insert('ingestion_candidates', {
    document_id: DOC_ID,
    candidate_type: 'character',
    run_id: reading,
    status: 'approved',
    promoted_at: '2026-08-01T01:00:00Z',
    ...more,
  });

/** With these rows of evidence; each is a mismatched exact citation unless it says otherwise. */
export function addFact(fact: Row, ...evidence: Row[]): void {
  const factId = insert('bible_facts', {
    subject_kind: 'character',
    subject_ref: 'Mara',
    field: randomUUID(),
    asserted_value: 'v',
    origin: 'revealed',
    ...fact,
  });
  const mismatched = { document_id: DOC_ID, quote: GOOD_QUOTE, char_start: 0, char_end: 10 };
  for (const row of evidence) insert('bible_fact_evidence', { fact_id: factId, ...mismatched, ...row });
}

/** A reading that brought a candidate, a fact and a mismatched citation for each of these subjects, by kind. */
export function addSubjects(reading: string, subjects: Record<string, string[]>, document_id = DOC_ID): void {
  for (const [kind, refs] of Object.entries(subjects)) {
    for (const ref of refs) {
      const candidate_id = addCandidate(reading, { candidate_type: kind, document_id });
      addFact({ subject_kind: kind, subject_ref: ref }, { candidate_id, document_id });
    }
  }
}

/** Runs `job` with a read-only handle to a new series that `seed` has filled. */
export const withSandbox = <T>(seed: () => void, job: (handle: RawDatabase) => T): Promise<T> =>
  withSeriesFile((dbPath) => {
    inTransaction(seed);
    const handle = openReadOnlyDatabase(dbPath);
    try {
      return job(handle);
    } finally {
      handle.close();
    }
  });

export const verdictOf = (seriesId: string, seed: () => void): Promise<BibleVerdict> =>
  withSandbox(seed, (handle) => assembleBibleVerdict(readerFromSqlite(handle), seriesId));

/** A copy under another name, with whatever `change` does to it. */
export function variantOf(verdict: BibleVerdict, seriesId: string, change?: (copy: BibleVerdict) => unknown) {
  const copy = { ...structuredClone(verdict), seriesId };
  change?.(copy);
  return copy;
}

export const deltaOn = ({ deltas }: VerdictDiff, metric: string) => deltas.find((delta) => delta.metric === metric);

/** Whether one of the reasons holds all of these texts. */
export const says = ({ incomparableReasons }: VerdictDiff, ...texts: string[]): boolean =>
  incomparableReasons.some((reason) => texts.every((text) => reason.includes(text)));
