/*
 * Changes records in a copied series by calling store functions directly, and counts the
 * `record_saves` rows before and after each call. An unchanged count means that the operation left
 * no save behind. The acts run one after another on the same opened copy, so a later one sees what
 * the earlier ones changed. The printed rows are also returned for the census, with the
 * `bible_facts` columns whose names contain "ratif".
 */
import { messageOf } from '../../../../../shared/common/unknownValues';
import { getRawDatabase } from '../../../../db/database';
import { setFactRatified } from '../../../../db/queries/facts/bibleFacts';
import { deleteNote, listNotes } from '../../../../db/queries/records/roleRefNotes';
import {
  deleteVariantLink,
  deleteVariantRuling,
  listVariantLinks,
  listVariantRulings,
} from '../../../../db/queries/records/variants/entityVariants';
import { columnsOf } from '../../../../db/upgrade/probes';
import { AUTHORS_SERIES, copySeriesInto, countIn, withOpenedSeries } from '../../../kit/realSeries';
import type { Stage } from './stage';

const SLUG = AUTHORS_SERIES.main;

/** Changes one record through its store and tells what it did; null when the series has none of that kind. */
type Act = () => string | null;

/**
 * Flips the present value instead of setting a fixed one, so the call is a real change whichever
 * state the fact was in: a stored 0 becomes true, a stored 1 becomes false.
 */
const flipFirstFact: Act = () => {
  const first = 'SELECT id, ratified FROM bible_facts LIMIT 1';
  const fact = getRawDatabase().prepare<[], { id: string; ratified: number }>(first).get();
  if (!fact) return null;
  const was = Boolean(fact.ratified);
  setFactRatified(fact.id, !was, 'human');
  return `fact ${fact.id.slice(0, 8)} ratified ${was} → ${!was}`;
};

/**
 * Tries the axes in order and stops at the first that has a pair, so at most one record goes. With
 * no character pair but two location pairs, the first location pair is removed and `prop` is never
 * asked.
 */
function deleteFirstPair(
  what: string,
  list: (axis: string) => { refA: string; refB: string }[],
  remove: (axis: string, refA: string, refB: string) => void,
): string | null {
  for (const axis of ['character', 'location', 'prop']) {
    const [pair] = list(axis);
    if (!pair) continue;
    remove(axis, pair.refA, pair.refB);
    return `${axis} ${what} "${pair.refA}" ↔ "${pair.refB}" deleted`;
  }
  return null;
}

function deleteFirstNote(kind: 'role' | 'reference'): string | null {
  const [note] = listNotes(kind);
  if (!note) return null;
  deleteNote(kind, note.name);
  return `${kind} "${note.name}" deleted`;
}

/**
 * The keys serve as printed labels as well as names. The two variant doors share one helper and
 * differ in the list and delete functions they hand it, which must belong to the same store.
 */
const DOORS: Record<string, Act> = {
  'bible:ratifyFact (setFactRatified)': flipFirstFact,
  'writing:unlink*Variant (deleteVariantLink)': () => deleteFirstPair('link', listVariantLinks, deleteVariantLink),
  'writing:clearPersonaRuling (deleteVariantRuling)': () =>
    deleteFirstPair('ruling', listVariantRulings, deleteVariantRuling),
  'writing:deleteRole (deleteNote)': () => deleteFirstNote('role'),
  'writing:deleteReference (deleteNote)': () => deleteFirstNote('reference'),
};

/**
 * A throwing act becomes its own result text, so the remaining doors still get their turn. The
 * second count is taken after the act has ended either way: 12 → 12 means no save was added, 12 →
 * 13 means one was.
 */
function pass(door: string, act: Act) {
  const countSaves = () => countIn('record_saves');
  const savesBefore = countSaves();
  let did: string | null;
  try {
    did = act();
  } catch (failure) {
    did = `THREW ${messageOf(failure)}`;
  }
  return { door, did, savesBefore, savesAfter: countSaves() };
}

/** Which of the stores' own operations leave no save behind. The request handlers above them are not asked. */
export const passHistoryDoors: Stage = async ({ series, folder, say }) => {
  say(`\n═══ B — THE STILL-OPEN DOORS, ON A COPY OF ${SLUG} ═══`);
  const live = series.find(({ slug }) => slug === SLUG);
  if (!live) {
    say(`(no ${SLUG})`);
    return { skipped: true };
  }
  say('(the stores are called directly; whether a channel adds a save around its store is not measured here)');
  // The acts use the ambient database, so they must run inside this callback, while the copy is
  // the opened series. The deletions then fall on the copy, not on the live series.
  return withOpenedSeries(await copySeriesInto(folder, live), () => {
    const rows = Object.entries(DOORS).map(([door, act]) => pass(door, act));
    for (const { door, did, savesBefore, savesAfter } of rows) {
      say(
        `${door.padEnd(44)} ${did ?? `(nothing to act on in ${SLUG})`} · History rows ${savesBefore} → ${savesAfter}`,
      );
    }
    // Matches on a fragment to catch related columns under other names too; the exact name
    // `ratified_by` alone decides whether the "lack" note is printed.
    const ratifyColumns = [...columnsOf(getRawDatabase(), 'bible_facts')].filter((name) => name.includes('ratif'));
    const lack = ratifyColumns.includes('ratified_by') ? '' : ' — no "who ratified" column';
    say(`bible_facts columns about ratifying: ${ratifyColumns.join(', ') || '(none)'}${lack}`);
    return { rows, ratifyColumns };
  });
};
