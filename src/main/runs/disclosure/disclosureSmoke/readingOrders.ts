import {
  arrangementInForceName,
  arrangementLensRequest,
  arrangementOptions,
} from '../../../../shared/disclosure/readingOrder';
import type { ArrangementListing, ChapterOrder } from '../../../../shared/types/disclosure/disclosure';
import { SPINE_ORDER_NAME } from '../../../../shared/types/sections/arrangement';
import { listArrangements } from '../../../db/queries/sections/arrangements';
import {
  listAsOfCutoffs,
  orderForRequest,
  resolveChapterOrder,
  toArrangementListing,
} from '../../../services/disclosure/chapterOrder';
import { assembleDisclosures, compareDisclosures } from '../../../services/disclosure/disclosures';
import { type Recorder, sameIn } from '../../kit/selfCheck';
import { allHold, is, matches } from '../../kit/verdicts';
import { at, plantArrangement, plantBook, plantDocument, plantFacts } from './plant';
import { says } from './storyAsOf';

const BOOK = 'book-46';

function plantReorderedBook(): void {
  plantDocument('doc-46', 'The Reordered Book', 1000);
  plantBook(BOOK, 46, 'The Arrangement Lens', [
    ['ch-46a', 'First', 'doc-46', 0, 250],
    ['ch-46b', 'Second', 'doc-46', 250, 500],
    ['ch-46c', 'Third', 'doc-46', 500, 750],
    ['ch-46d', 'Fourth', 'doc-46', 750, 1000],
  ]);
  plantArrangement('arr-46-working', BOOK, 'Working', 'working');
  plantArrangement('arr-46-swapped', BOOK, 'Swapped', ['ch-46a', 'ch-46b', 'ch-46d', 'ch-46c']);
  plantArrangement('arr-46-partial', BOOK, 'Partial', ['ch-46a', 'ch-46b']);
  plantArrangement('arr-46-empty', BOOK, 'Empty', []);
  plantBook('book-46b', 47, 'The Chapterless Book');
  plantArrangement('arr-46b-working', 'book-46b', 'Working (no chapters)', 'working');
  plantFacts('secret', [
    ['f46c', 'The Reordered', 'content', 'doc-46', 600],
    ['f46d', 'The Reordered', 'keeper', 'doc-46', 850],
    ['f46e', 'The Restated', 'content', 'doc-46', 610, 860],
  ]);
}

function refusalOf(arrangementId: string, bookId = BOOK): string | null {
  const resolved = resolveChapterOrder(bookId, arrangementId);
  return resolved.ok ? null : resolved.refusal;
}

/** Null for one that is refused, so that what rests on it fails and the run goes on. */
const orderOf = (arrangementId: string): ChapterOrder | null =>
  refusalOf(arrangementId) ? null : orderForRequest(BOOK, arrangementId);

function checkOrders(recorder: Recorder): void {
  const { ok } = recorder;
  const same = sameIn(recorder);
  const working = orderOf('arr-46-working');
  const ordinals = { 'ch-46a': 1, 'ch-46b': 2, 'ch-46c': 3, 'ch-46d': 4 };
  ok(
    'A75. ★★★ 46-01 / AC-2 — A WORKING ARRANGEMENT RESOLVES TO THE SPINE, AND THE PLAN CLAIMED OTHERWISE',
    ...allHold(
      matches(working, { source: 'spine-of-working', name: 'Working', ordinals }),
      is(resolveChapterOrder(BOOK, null), { ok: true, order: working }),
    ),
  );
  const orders = [null, orderOf('arr-46-swapped')];
  same(
    'A76. ★★★ 46-01 / AC-3 — THE SAME TWO FACTS SWAP WHICH IS EARLIER WHEN THE ARRANGEMENT SWAPS THEM',
    orders.map((order) => compareDisclosures(at('ch-46c', 600), at('ch-46d', 850), order)),
    [-1, 1].map((result) => ({ ordered: true, result })),
  );
  same(
    'A77. 🔴🔴 46-01 / AC-3 — `earliest` FOLLOWS THE ORDER TOO, SO THE SUBJECT ITSELF IS POSITIONED DIFFERENTLY',
    orders.map((order) => assembleDisclosures('secret', 'The Restated', order).events[0]?.position.ref),
    ['ch-46c', 'ch-46d'],
  );
  const leftOut = compareDisclosures(at('ch-46a', 100), at('ch-46c', 600), orderOf('arr-46-partial'));
  ok(
    'A78. 🔴🔴 46-01 / AC-4 — A CHAPTER THE ARRANGEMENT DOES NOT HOLD REFUSES, NAMING THE ARRANGEMENT',
    ...allHold(
      says(leftOut.ordered ? 'ORDERED' : leftOut.reason, 'Partial'),
      is(
        listAsOfCutoffs(BOOK, 'arr-46-partial').cutoffs.map(({ chapterId }) => chapterId),
        ['ch-46a', 'ch-46b'],
      ),
    ),
  );
  const empty = refusalOf('arr-46-empty');
  ok(
    'A79. 🔴🔴 46-01 / AC-4 — AN EMPTY OR MISSING ARRANGEMENT REFUSES, AND NEVER FALLS BACK TO THE SPINE',
    ...allHold(
      says(empty, 'Empty'),
      says(refusalOf('arr-46-does-not-exist'), 'belongs to this book'),
      matches(listAsOfCutoffs(BOOK, 'arr-46-empty'), { refusal: empty, cutoffs: [] }),
    ),
  );
}

function checkLabels(recorder: Recorder): void {
  const same = sameIn(recorder);
  const [plain, swapped] = [listAsOfCutoffs(BOOK).cutoffs, listAsOfCutoffs(BOOK, 'arr-46-swapped').cutoffs];
  same(
    'A80. ★★★ 46-01 / OLWYN 2026-09-15 — POSITION LEADS, AND THE `(ch. N)` SUFFIX APPEARS EXACTLY WHERE THEY DISAGREE',
    [
      ...[plain, swapped].map((cutoffs) => cutoffs.map(({ label }) => label)),
      [swapped[2]?.ordinal, swapped[2]?.number],
    ],
    [
      ['Chapter 1 — First', 'Chapter 2 — Second', 'Chapter 3 — Third', 'Chapter 4 — Fourth'],
      ['Position 1 — First', 'Position 2 — Second', 'Position 3 — Fourth (ch. 4)', 'Position 4 — Third (ch. 3)'],
      [3, 4],
    ],
  );
  same(
    'A81. 🔑 46-01 / AC-1 — OMITTING THE ORDER IS BYTE-IDENTICAL, AND THE LENS SAYS WHICH ORDER ANSWERED IT',
    [assembleDisclosures('secret', 'The Reordered', null), plain.map(({ ordinal }) => ordinal)],
    [assembleDisclosures('secret', 'The Reordered'), [null, null, null, null]],
  );
}

const listingsOf = (bookId: string): ArrangementListing[] => listArrangements(bookId).map(toArrangementListing);

function checkPicker(recorder: Recorder): void {
  const { ok } = recorder;
  const same = sameIn(recorder);
  const all = listingsOf(BOOK);
  const { offer, options, soleName } = arrangementOptions(all);
  const pad = { id: 'pad', name: 'Pad', isWorking: false, slots: 1 };
  const [chapterless] = arrangementOptions([...listingsOf('book-46b'), pad]).options;
  ok(
    'A83. ★★★ 46-02 / AC-3 — THE WARNING AGREES WITH `resolveChapterOrder` ON EVERY ARRANGEMENT, NOT WITH A LOOKALIKE',
    ...allHold(
      is(
        options.map(({ willRefuse }) => willRefuse),
        all.map(({ id }) => refusalOf(id) !== null),
      ),
      is([offer, options.length, soleName], [true, 4, null]),
      is(
        options.filter(({ willRefuse }) => willRefuse).map(({ name }) => name),
        ['Empty'],
      ),
      is(chapterless?.willRefuse, true),
      says(refusalOf('arr-46b-working', 'book-46b'), 'holds no order yet'),
    ),
  );
  same(
    'A84. 🔑 46-02 — ONE ARRANGEMENT IS NOT A CHOICE, AND NONE IS NOT A CONTROL',
    [arrangementOptions(all.slice(0, 1)), arrangementOptions([]), offer],
    [{ offer: false, options: [], soleName: 'Working' }, { offer: false, options: [], soleName: null }, true],
  );
  same(
    'A85. ★★★ 46-02 / AC-4 — AN OFFERING WITH CUTOFFS IS ASKED; ONE THAT REFUSED IS NOT ASKED AT ALL',
    ['arr-46-swapped', 'arr-46-empty'].map((id) => arrangementLensRequest(id, listAsOfCutoffs(BOOK, id))),
    [
      { ask: true, arrangementId: 'arr-46-swapped' },
      { ask: false, notice: `Reading order: ${refusalOf('arr-46-empty')}` },
    ],
  );
  const only = (wanted: string) => all.filter(({ name }) => name === wanted);
  const selections: [ArrangementListing[], string | null][] = [
    [all, 'arr-46-swapped'],
    [all, null],
    [only('Working'), null],
    [only('Swapped'), null],
    [all, 'arr-46-deleted-since'],
  ];
  same(
    'A86. the order in force has its own name, and never that of one which is gone or not in force',
    selections.map(([listed, selectedId]) => arrangementInForceName(listed, selectedId, SPINE_ORDER_NAME)),
    ['Swapped', 'Chapter order', 'Working', 'Chapter order', 'Chapter order'],
  );
}

export function checkReadingOrders(recorder: Recorder): void {
  plantReorderedBook();
  checkOrders(recorder);
  checkLabels(recorder);
  checkPicker(recorder);
}
