/*
 * Plants one secret with five facts in a two-chapter book and checks what a reading up to a given
 * position counts as told, untold or impossible to order. Four of the facts also get a stored
 * disclosure, so the position derived from a fact's place in the text can be weighed against the
 * position in the row. The checks share this one plant, which is why plantLedger has to run before
 * any of them. The cutoff checks add books of their own and hand back the first chapter's cutoff
 * for later readings at the same point.
 */
import { AUDIENCE } from '../../../../shared/disclosure/assembly';
import type {
  AsOfCutoff,
  AsOfOptions,
  AsOfView,
  DisclosurePosition,
} from '../../../../shared/types/disclosure/disclosure';
import { resolveAsOf } from '../../../services/disclosure/asOf';
import { listAsOfCutoffs } from '../../../services/disclosure/chapterOrder';
import { assembleDisclosures, compareDisclosures } from '../../../services/disclosure/disclosures';
import { type Recorder, sameIn } from '../../kit/selfCheck';
import { matches } from '../../kit/verdicts';
import { at, disclose, inWords, plantBook, plantDocument, plantFacts } from './plant';

const LEDGER = 'The Ledger';
const END_OF_ONE = at('ch-40a', 500);
/**
 * A position in words has no offset to compare, so compareDisclosures can't order it against the
 * ledger's other positions.
 */
const UNANCHORED = inWords('when the ledger is opened');
const TIE_NOTE = 'the tie-break note that must survive';

function plantLedger(): void {
  plantDocument('doc-40', LEDGER, 1000);
  plantBook('book-40', 40, 'As Of Chapter N', [
    ['ch-40a', 'Before', 'doc-40', 0, 500],
    ['ch-40b', 'After', 'doc-40', 500, 1000],
  ]);
  // The last number is an offset in the whole document, not in the chapter. With the split at 500,
  // f40a, f40c and f40d derive to ch-40a, and f40b and f40e to ch-40b.
  plantFacts('secret', [
    ['f40a', LEDGER, 'content', 'doc-40', 100],
    ['f40b', LEDGER, 'keeper', 'doc-40', 700],
    ['f40c', LEDGER, 'leverage', 'doc-40', 300],
    ['f40d', LEDGER, 'stakes', 'doc-40', 200],
    ['f40e', LEDGER, 'cost', 'doc-40', 800],
  ]);
  // Each row stands in a different relation to the derived position: f40a's is later (700 against
  // 100), f40b's earlier (100 against 700), f40c's equal at 300, and f40d's can't be compared. The
  // fact f40e gets no row and keeps its derived 800.
  disclose('tool', 'f40a', 'exposed', at('ch-40b', 700), { note: 'anchored to the restatement' });
  disclose('tool', 'f40b', 'exposed', at('ch-40a', 100), { note: 'the hint lands first' });
  disclose('tool', 'f40c', 'exposed', at('ch-40a', 300), { note: TIE_NOTE });
  disclose('tool', 'f40d', 'exposed', UNANCHORED, { note: 'no text anchor' });
}

const ledgerAsOf = (cutoff: DisclosurePosition, options?: AsOfOptions): AsOfView =>
  resolveAsOf('secret', LEDGER, cutoff, options);

/**
 * Gives one string for each bucket, in the order told, untold, unordered. The ids are sorted, so
 * the order of events doesn't matter: f40c and f40a become 'f40a,f40c', and an empty bucket
 * becomes ''.
 */
export const factsIn = ({ told, untold, unordered }: AsOfView): string[] =>
  [told, untold, unordered.map(({ event }) => event)].map((events) => `${events.map(({ factId }) => factId).sort()}`);

/**
 * Takes the wording from the comparison itself, so the check on unordered events holds when the
 * wording changes.
 */
export function reasonAgainst(a: DisclosurePosition, b: DisclosurePosition): string {
  const comparison = compareDisclosures(a, b);
  return comparison.ordered ? '' : comparison.reason;
}

function checkArbitration({ ok }: Recorder): void {
  const { events } = assembleDisclosures('secret', LEDGER);
  const [a, b, c, d] = ['f40a', 'f40b', 'f40c', 'f40d'].map((id) => events.find(({ factId }) => factId === id));
  // The same result is expected from opposite sides. The field overriddenDerived holds whichever
  // position lost, which for f40a is the one in the row and for f40b the one from the text.
  const earlierWins = { position: at('ch-40a', 100), overriddenDerived: at('ch-40b', 700) };
  ok(
    'A37. ★★★ 39-02c — THE CITATION IS EARLIER, SO THE CITATION WINS (the case *stored-wins* got wrong)',
    ...matches(a, earlierWins),
  );
  ok(
    'A38. ★★ 39-02c — THE HINT IS EARLIER, SO THE HINT WINS. Both directions, because only one is new',
    ...matches(b, earlierWins),
  );
  const tie = at('ch-40a', 300);
  // Both positions are 300, so they can't show which side was kept. The note and the presence of
  // an id do, and the id is reduced to a boolean because its value isn't known beforehand.
  ok(
    'A39. ⚠️ A TIE KEEPS THE ROW WHOLE — the OUTCOME, not the branch, because the two branches are equal',
    ...matches(
      { ...c, hasRow: Boolean(c?.id) },
      { position: tie, overriddenDerived: tie, note: TIE_NOTE, hasRow: true },
    ),
  );
  ok(
    'A40. 🔴 WHEN compareDisclosures REFUSES, THE STORED ROW HOLDS — the fallback, not the whole rule',
    ...matches(d, { position: UNANCHORED, overriddenDerived: at('ch-40a', 200) }),
  );
  const sources = [a, b, c, d].map((event) => event?.source);
  ok(
    'A41. ⚖️ THE ARBITRATION IS DERIVED-vs-DERIVED — every row above stayed `derived`, none was promoted',
    sources.every((source) => source === 'derived'),
    `${sources}`,
  );
}

function checkBuckets(recorder: Recorder): void {
  const same = sameIn(recorder);
  const view = ledgerAsOf(END_OF_ONE);
  // The total of 5 beside a tally of 3, 1 and 1 shows that no event is lost or counted twice.
  same(
    'A42. ★★★ THREE BUCKETS, AND THEY ARE EXHAUSTIVE AND DISJOINT — membership, not just counts',
    [factsIn(view), view.tally, assembleDisclosures('secret', LEDGER).events.length],
    [['f40a,f40b,f40c', 'f40e', 'f40d'], { told: 3, untold: 1, unordered: 1 }, 5],
  );
  same(
    'A43. 🔴🔴 AN UNORDERABLE EVENT IS IN NEITHER told NOR untold, AND CARRIES THE REASON VERBATIM',
    view.unordered.map(({ event, reason }) => [event.factId, reason]),
    [['f40d', reasonAgainst(UNANCHORED, END_OF_ONE)]],
  );
  // The cutoff falls exactly on f40c, so an exclusive bound would drop it from the list.
  same(
    'A44. ⚖️ AS OF CHAPTER N INCLUDES CHAPTER N — an exclusive bound hides a fact for one turn',
    factsIn(ledgerAsOf(at('ch-40a', 300)))[0],
    'f40a,f40b,f40c',
  );
  // No planted row has the clerk as its knower or the kind 'recognized', so those filters leave 0.
  // Naming the audience leaves the same three as no filter.
  const filters: AsOfOptions[] = [
    { knower: { kind: 'character', ref: 'the clerk' } },
    { eventKind: 'recognized' },
    { knower: AUDIENCE },
  ];
  same(
    'A45. 🔴 THE FILTERS NARROW AND NEVER WIDEN — and an ABSENT filter is not "audience only"',
    filters.map((options) => ledgerAsOf(END_OF_ONE, options).tally.told),
    [0, 0, 3],
  );
}

function checkCutoffs(recorder: Recorder): AsOfCutoff {
  const same = sameIn(recorder);
  plantDocument('doc-41', 'The Notes', 400);
  plantBook('book-41', 41, 'Half A Spine', [
    ['ch-41a', 'Measured', 'doc-41', 0, 400],
    ['ch-41b', ''],
  ]);
  plantBook('book-42', 42, 'Notes Only');
  plantBook('book-43', 43, 'No Spans', [['ch-43a', 'Unplaced']]);
  const [whole, half] = [listAsOfCutoffs('book-40'), listAsOfCutoffs('book-41')];
  const [chapterless, spanless] = [listAsOfCutoffs('book-42'), listAsOfCutoffs('book-43')];

  const untoldAt = (cutoff: DisclosurePosition) => factsIn(ledgerAsOf(cutoff))[1];
  same(
    'A47. ★★★ 40-02 — AS OF CHAPTER N INCLUDES EVERYTHING IN CHAPTER N, mid-chapter offsets and all',
    whole.cutoffs.map(({ position, number, label }) => [position, number, label, untoldAt(position)]),
    [
      [END_OF_ONE, 1, 'Chapter 1 — Before', 'f40e'],
      [at('ch-40b', 1000), 2, 'Chapter 2 — After', ''],
    ],
  );
  // The null offset is read as the chapter's start at 500, so f40e at 800 is still untold. With
  // the chapter's end, 1000, the same bucket is empty.
  same(
    "A48. 🔴🔴 NEGATIVE CONTROL — A NULL-OFFSET CUTOFF MEANS THE CHAPTER'S FIRST CODEPOINT, AND IS WRONG",
    untoldAt(at('ch-40b', null)),
    'f40e',
  );
  // Both refusals must have text and must differ, because a book without chapters and a book whose
  // chapter has no span are short for different reasons.
  recorder.ok(
    'A49. ★★★ A BOOK THAT CAN EXPRESS NO CUTOFF SAYS SO — never an empty list with no reason',
    [chapterless, spanless].every(({ cutoffs, refusal }) => cutoffs.length === 0 && refusal) &&
      chapterless.refusal !== spanless.refusal &&
      whole.refusal === null,
    [chapterless.refusal, spanless.refusal],
  );
  same(
    'A50. ⚠️ A CHAPTER WITH NO SPAN IS COUNTED, NOT SILENTLY DROPPED — the offering says why it is short',
    [
      half.cutoffs.map(({ position }) => position),
      ...[half, whole, spanless].map(({ skipped, skippedReason }) => [skipped, skippedReason !== '']),
    ],
    [[at('ch-41a', 400)], [1, true], [0, false], [1, true]],
  );
  const [first] = whole.cutoffs;
  if (!first) throw new Error('fixture: no cutoff for ch-40a');
  return first;
}

/** Answers the end of the ledger's first chapter, at which the timeline and the graph are read too. */
export function checkSubjectAsOf(recorder: Recorder): AsOfCutoff {
  plantLedger();
  checkArbitration(recorder);
  checkBuckets(recorder);
  return checkCutoffs(recorder);
}
