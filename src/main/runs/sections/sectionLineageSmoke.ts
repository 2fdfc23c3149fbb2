/*
 * Checks how a section's text is measured against the snapshot it was branched from, how that
 * measurement is put into words, and how sections are ordered as a tree of families. A few
 * variants, built once from a single snapshot, are shared by the check functions, and none of
 * these changes them. Each function hands the recorder a label, a condition and the evidence to
 * print. The expected numbers are literals that follow from the sample texts, so editing a sample
 * means recalculating them.
 */
import { codePointCount } from '../../../shared/common/codePoints';
import {
  DIVERGENCE_HEADLINE,
  divergenceDetail,
  divergenceFromBranch,
  divergenceLabel,
  divergenceState,
  firstDivergingCodepoint,
  wordCount,
} from '../../../shared/sections/sectionDivergence';
import { buildLineageOrder } from '../../../shared/sections/sectionLineage';
import {
  isBranchedSection,
  isInBook,
  type LineageRow,
  SECTION_UNPOSITIONED,
  type SectionDivergence,
} from '../../../shared/types/sections/section';
import { CLOSINGS } from '../kit/closings';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../kit/selfCheck';

/**
 * Nine words and 56 characters, ending in a full stop. Word deltas below are measured from that 9,
 * and the late edit relies on the final full stop.
 */
const SNAPSHOT = 'The fog had lifted. Varrick said nothing. Pellow waited.';
/**
 * The leading symbol is one code point but two UTF-16 units, so every position after it differs by
 * one between the two ways of counting.
 */
const ASTRAL = '🜁 The fog had lifted. Varrick said nothing.';

/**
 * The flag marks a text as a variant; an empty snapshot does not make it an original. Check 10
 * passes '' through here and expects a change, while `original` passes '' with false and expects
 * none.
 */
const variantOf = (body: string, snapshot = SNAPSHOT): SectionDivergence => divergenceFromBranch(body, snapshot, true);

const original = divergenceFromBranch(SNAPSHOT, '', false);
const untouched = variantOf(SNAPSHOT);
/**
 * The anchored pattern picks the last full stop, where a plain '.' would replace the one after
 * "lifted". The texts part at index 55, where a space meets the full stop, and 9 words become 12.
 */
const late = variantOf(SNAPSHOT.replace(/\.$/, ' in the cold.'));
const opening = variantOf(SNAPSHOT.replace('The', 'A'));
/**
 * The first sentence of the snapshot, with 19 characters and 4 words. As a pure prefix it diverges
 * at its own end, 19, and its delta is 4 − 9 = −5.
 */
const shorterText = 'The fog had lifted.';
const shorter = variantOf(shorterText);

/**
 * Counts UTF-16 units, as a contrast to the code point result in check 7. For equal texts, or when
 * one is a prefix of the other, it returns the shorter length and never null.
 */
function firstDivergingUnit(a: string, b: string): number {
  const length = Math.min(a.length, b.length);
  let unit = 0;
  while (unit < length && a[unit] === b[unit]) unit += 1;
  return unit;
}

function checkMeasures({ ok }: Recorder): void {
  // An original has nothing to be compared with, so its 9 words count as wordsAfter only and the
  // delta stays 0 instead of becoming 9.
  ok(
    '1. an original reports isVariant false, unchanged, and no divergence point',
    !original.isVariant &&
      !original.changed &&
      original.firstDivergence === null &&
      original.wordDelta === 0 &&
      original.wordsBefore === 0 &&
      original.wordsAfter === 9,
    original,
  );
  ok(
    '2. an untouched clone is a variant, unchanged, with no divergence point',
    untouched.isVariant &&
      !untouched.changed &&
      untouched.firstDivergence === null &&
      untouched.wordDelta === 0 &&
      untouched.wordsBefore === untouched.wordsAfter,
    untouched,
  );
  // A null divergence becomes 0 here and fails the comparison. branchChars has to measure the
  // snapshot, not the longer edited body.
  ok(
    '3. a late edit reports changed, a positive word delta, and a deep divergence point',
    late.changed &&
      late.wordDelta === 3 &&
      (late.firstDivergence ?? 0) > 40 &&
      late.branchChars === codePointCount(SNAPSHOT),
    late,
  );
  ok(
    '3b. a shortened variant reports a negative word delta',
    shorter.changed && shorter.wordDelta === -5 && shorter.firstDivergence === codePointCount(shorterText),
    shorter,
  );
  ok(
    '4. an edit to the opening word diverges at codepoint 0',
    opening.firstDivergence === 0,
    `got ${opening.firstDivergence}`,
  );

  // Cutting three characters leaves 53, ending in "wait". The truncated text therefore diverges at
  // 53 and the extended one at 56: running out of text counts as a divergence, not as null.
  const cut = SNAPSHOT.slice(0, -3);
  const truncated = variantOf(cut);
  const extended = variantOf(`${SNAPSHOT} He would wait all night.`);
  ok(
    '5. one text being a prefix of the other diverges where the shorter ends',
    truncated.changed &&
      truncated.firstDivergence === codePointCount(cut) &&
      extended.changed &&
      extended.firstDivergence === codePointCount(SNAPSHOT),
    `truncated=${truncated.firstDivergence} extended=${extended.firstDivergence}`,
  );

  // Trailing line breaks leave the count at 9 words, so `changed` cannot be derived from the word
  // delta. The second replacement touches only the first sentence break, because its pattern is a
  // string.
  const spaced = variantOf(`${SNAPSHOT}\n\n`);
  const reflowed = variantOf(SNAPSHOT.replace('. ', '.\n\n'));
  ok(
    '6. a whitespace-only edit counts as changed',
    spaced.changed && spaced.wordDelta === 0 && reflowed.changed,
    `spaced=${spaced.changed} reflowed=${reflowed.changed}`,
  );

  // "lifted" starts after the symbol, a space and the 12 characters of "The fog had ", which is
  // code point 14. The symbol's second unit makes that 15 for the naive scan.
  const shouted = ASTRAL.replace('lifted', 'LIFTED');
  const place = variantOf(shouted, ASTRAL).firstDivergence;
  const naive = firstDivergingUnit(ASTRAL, shouted);
  ok(
    '7. a divergence downstream of an astral character is codepoint-correct, and the naive scan differs',
    place === 14 && naive === 15,
    `codepoint=${place} naive=${naive}`,
  );
  // Two symbols precede the differing letters: 2 code points, but 4 units. Since 0 is a real
  // position and null means identical, a caller has to test for null and not for a falsy value.
  const astralPair = firstDivergingCodepoint('🜁🜂x', '🜁🜂y');
  ok(
    '7b. firstDivergingCodepoint returns null for identical text and counts codepoints otherwise',
    firstDivergingCodepoint(SNAPSHOT, SNAPSHOT) === null &&
      astralPair === 2 &&
      firstDivergingCodepoint('', '') === null &&
      firstDivergingCodepoint('', 'a') === 0,
    `astralPair=${astralPair}`,
  );
}

function checkWords({ ok }: Recorder): void {
  // One sample per state, in the order that the joined string in check 8 expects.
  const measures = [original, untouched, late];
  const states = measures.map(divergenceState);
  ok(
    '8. original / untouched / diverged are three distinct states',
    `${states}` === 'original,untouched,diverged',
    states,
  );
  const labels = measures.map(divergenceLabel);
  const headlines = Object.values(DIVERGENCE_HEADLINE);
  ok(
    '9. each state produces a distinct, non-empty label',
    new Set(labels).size === 3 && !labels.includes('') && headlines.length === 3 && !headlines.includes(''),
    labels,
  );
  const idle = divergenceLabel(untouched);
  ok(
    '9b. an untouched clone names its state in words the author can act on',
    /identical/i.test(idle) && /nothing tried/i.test(idle),
    JSON.stringify(idle),
  );
  // The expected "−5" is written with the minus sign U+2212, so a label that printed an ordinary
  // hyphen would fail.
  const [longerLabel, shorterLabel] = [divergenceLabel(late), divergenceLabel(shorter)];
  ok(
    '9c. a diverged label reports the word delta and where the first change lands',
    longerLabel.includes('+3 words') && longerLabel.includes('%') && shorterLabel.includes('−5 words'),
    `${JSON.stringify(longerLabel)} / ${JSON.stringify(shorterLabel)}`,
  );
  // One name replaces another, 7 letters by 6, so "same length" in the label speaks of words and
  // not of characters.
  const reworded = variantOf(SNAPSHOT.replace('Varrick', 'Pellow'));
  const rewordedLabel = divergenceLabel(reworded);
  ok(
    '9d. an equal-length rewording is labelled as changed rather than as +0 words',
    reworded.changed &&
      reworded.wordDelta === 0 &&
      rewordedLabel.includes('same length') &&
      !rewordedLabel.includes('+0'),
    JSON.stringify(rewordedLabel),
  );
  // With an empty snapshot there are no characters to take a percentage of, yet the label still
  // has to say something about the change.
  const filled = variantOf('Now it says something.', '');
  const filledLabel = divergenceLabel(filled);
  ok(
    '10. a variant of an empty section reports its change without a percentage',
    filled.changed &&
      filled.branchChars === 0 &&
      filled.firstDivergence === 0 &&
      filledLabel !== '' &&
      !filledLabel.includes('%'),
    JSON.stringify(filledLabel),
  );
}

/**
 * Taken from the parameter of buildLineageOrder, so the planted rows follow its signature without
 * a second declaration.
 */
type Planted = Parameters<typeof buildLineageOrder>[0][number];

/** A row of the tree: a root without a parent, a variant with one. `at` is the hour at which it was spawned. */
function row(id: string, parentId: string | null, number: number, at: string, divergence?: SectionDivergence): Planted {
  // The parent alone decides origin and reason. A row given no divergence gets that of an
  // unchanged original, even when it has a parent.
  return {
    id,
    title: id,
    parentId,
    number,
    origin: parentId === null ? 'detected' : 'authored',
    branchReason: parentId === null ? '' : `because of ${id}`,
    createdAt: `2026-07-30T${at}:00Z`,
    divergence: divergence ?? divergenceFromBranch('', '', false),
  };
}

const idsOf = (rows: LineageRow[]): string => rows.map(({ id }) => id).join(',');
const depthsOf = (rows: LineageRow[]): string => rows.map(({ id, depth }) => `${id}@${depth}`).join(' ');

function checkTree({ ok }: Recorder): void {
  const out = SECTION_UNPOSITIONED;
  ok(
    '11. isInBook is true only above the unpositioned sentinel',
    SECTION_UNPOSITIONED === 0 && !isInBook(SECTION_UNPOSITIONED) && isInBook(1) && isInBook(12),
    `sentinel=${SECTION_UNPOSITIONED}`,
  );
  // Only the first row has a position; the other two find their place through parentId, each one
  // level below its parent.
  const chain = buildLineageOrder([
    row('c1', null, 1, '10:00'),
    row('c1-b', 'c1', out, '11:00', late),
    row('c1-b-b', 'c1-b', out, '12:00', opening),
  ]);
  ok(
    '12. a three-generation chain returns depths 0, 1, 2 in ancestry order',
    depthsOf(chain) === 'c1@0 c1-b@1 c1-b-b@2',
    depthsOf(chain),
  );
  // "later" is given before "earlier" and has to move behind it. The two ties share an hour and
  // keep the order in which they were given, which is not the alphabetical one.
  const siblings = buildLineageOrder([
    row('c1', null, 1, '10:00'),
    row('later', 'c1', out, '11:00'),
    row('earlier', 'c1', out, '10:30'),
    row('tie-b', 'c1', out, '12:00'),
    row('tie-a', 'c1', out, '12:00'),
  ]);
  ok(
    '13. siblings order by spawn time, with the row as a total tiebreak',
    idsOf(siblings) === 'c1,earlier,later,tie-b,tie-a',
    idsOf(siblings),
  );
  // No row has the id that "orphan" names as its parent. It starts again at depth 0, and its child
  // is counted from there.
  const orphans = buildLineageOrder([
    row('kept', null, 1, '10:00'),
    row('orphan', 'deleted-by-rollback', out, '11:00', late),
    row('orphan-child', 'orphan', out, '12:00', opening),
  ]);
  ok(
    '14. a variant whose parent no longer exists renders as a root, keeping its own children',
    depthsOf(orphans) === 'kept@0 orphan@0 orphan-child@1',
    depthsOf(orphans),
  );
  // The parked root's family takes position 1 from its variant and so precedes ch2 at 2. "nowhere"
  // has the earliest hour and would lead if spawn time decided between families. inBook is judged
  // row by row, so the parked root stays false.
  const families = buildLineageOrder([
    row('ch2', null, 2, '10:00'),
    row('ch1-parked-root', null, out, '09:00'),
    row('ch1-placed-variant', 'ch1-parked-root', 1, '09:30', late),
    row('nowhere', null, out, '08:00'),
  ]);
  const inBook = new Map(families.map((family) => [family.id, family.inBook]));
  ok(
    '15. a family whose positioned member is a variant sorts by that position; a family in the book nowhere sorts last',
    idsOf(families) === 'ch1-parked-root,ch1-placed-variant,ch2,nowhere' &&
      inBook.get('ch1-placed-variant') === true &&
      inBook.get('ch1-parked-root') === false,
    families.map(({ id, number }) => `${id}:${number}`).join(' '),
  );
  const given = [
    row('a', null, 1, '10:00'),
    row('b', 'a', out, '11:00'),
    row('c', 'a', out, '11:30'),
    row('d', 'c', out, '12:00'),
    row('e', null, 2, '13:00'),
  ];
  // Equal lengths alone would miss one row dropped and another repeated; the set of ids rules that
  // out.
  const tree = buildLineageOrder(given);
  ok(
    '16. every input row appears exactly once, and an empty input is an empty tree',
    tree.length === given.length &&
      new Set(tree.map(({ id }) => id)).size === given.length &&
      buildLineageOrder([]).length === 0,
    `in=${given.length} out=${tree.length}`,
  );
}

function checkPlainRules({ ok }: Recorder): void {
  const multi = wordCount('one  two\n\nthree\tfour');
  const counts = ['', '   \n  ', 'one', '  padded  '].map(wordCount);
  ok(
    '17. wordCount handles empty, whitespace-only, and multiple separators',
    multi === 4 && `${counts}` === '0,0,1,1',
    `multi=${multi}`,
  );
  const detail = divergenceDetail(late);
  const label = divergenceLabel(late);
  ok(
    '9e. divergenceDetail is the measurement alone, and the label is composed from it',
    divergenceDetail(original) === '' &&
      divergenceDetail(untouched) === 'nothing tried yet' &&
      detail.includes('+3 words') &&
      !detail.includes('Diverged') &&
      label.endsWith(detail),
    `${JSON.stringify(detail)} vs ${JSON.stringify(label)}`,
  );
  // Once the parent link is null, the reason is the only trace of a branch, so either of the two
  // is enough to make a variant.
  const orphan = isBranchedSection({ parentId: null, branchReason: 'darker ending' });
  const plain = isBranchedSection({ parentId: null, branchReason: '' });
  ok(
    '18. a branched section with no parent link is still a variant, and an untouched row is not',
    orphan &&
      isBranchedSection({ parentId: 'ch-2', branchReason: '' }) &&
      isBranchedSection({ parentId: 'ch-2', branchReason: 'both' }) &&
      !plain,
    `orphan=${orphan} plain=${plain}`,
  );
}

const RUN: SelfCheckOptions = {
  name: 'SECTION_LINEAGE',
  banner: 'SECTION_LINEAGE smoke — divergence against a snapshot, and the branch tree (26-02)',
  closing: CLOSINGS.failureList,
};

/** How far a variant has moved from the text it was branched from, and a book's sections as a tree of families. */
export const runSectionLineageSmoke = (): Promise<0 | 1> =>
  selfCheck(RUN, (recorder) => {
    for (const check of [checkMeasures, checkWords, checkTree, checkPlainRules]) check(recorder);
  });
