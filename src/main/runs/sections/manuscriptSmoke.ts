/*
 * Renders arrangements of a planted book to text and checks the exact output, the report that goes
 * with it and the effect of a cutoff. Books, chapters and arrangements are planted first; then a
 * fingerprint of the database is taken, and it must be the same after the checks have rendered.
 * The chapters print numerals that contradict their place in the spine, so headings, positions and
 * mismatch notices can be told apart. The expected texts and counts depend on the planted prose,
 * so a change there has to be carried into the checks.
 */
import { SPINE_ORDER_NAME } from '../../../shared/types/sections/arrangement';
import {
  type AssembledManuscript,
  DEFAULT_MANUSCRIPT_OPTIONS,
  type ManuscriptOptions,
} from '../../../shared/types/sections/manuscript';
import { getDatabase, getRawDatabase, schema } from '../../db/database';
import {
  createArrangement,
  ensureDefaultArrangement,
  setArrangementOrder,
} from '../../db/queries/sections/arrangements';
import { spawnVariant, updateSectionBody } from '../../db/queries/sections/sections';
import { listAsOfCutoffs } from '../../services/disclosure/chapterOrder';
import { assembleManuscript, previewArrangement, renderArrangement } from '../../services/sections/manuscript';
import { stackOf } from '../kit/closings';
import { digestAll } from '../kit/realSeries';
import { type Recorder, type SelfCheckOptions, sameIn, selfCheck } from '../kit/selfCheck';
import { withEmptySeries } from '../kit/series';
import { allHold, is, matches } from '../kit/verdicts';
import { storeManuscript } from './manuscriptFixture';

const BOOK = 'bk-render';
const [T1, T2, T3, T4] = ['SECOND SIGHT', 'FIRST LIGHT', 'A Hand-Made Chapter', 'Untitled, Unwritten'];
/** The book's first chapter prints the numeral II, and its second prints I. */
const PROSE_1 = 'II. SECOND SIGHT\n\n\nThe chapter this manuscript prints as its second.';
const PROSE_2 = 'I. FIRST LIGHT\n\n\nThe chapter this manuscript prints as its first.';
const PROSE_3 = 'Written from notes, with no heading of its own.';
const TITLE_ONLY: ManuscriptOptions = { headingStyle: 'title', titlePage: false, format: 'markdown' };

function plantBooks(): void {
  const series = getDatabase();
  series
    .insert(schema.books)
    .values([
      { id: BOOK, number: 1, title: 'The Test Adventures' },
      { id: 'bk-render-empty', number: 2, title: 'Notes, No Chapters' },
      { id: 'bk-render-noarr', number: 3, title: 'Never Arranged' },
    ])
    .run();
  // The chapter spans below are offsets into this text. The front matter and its blank line take
  // 42 characters. PROSE_1 has 68 and two line breaks follow, so the first span ends at 112;
  // PROSE_2 has 65 and again two, which gives 179. Each span thus ends in line breaks that
  // rendering has to trim. Any change to the wording moves these numbers.
  const documentId = storeManuscript(
    'render',
    `Front matter that belongs to no chapter.\n\n${PROSE_1}\n\n${PROSE_2}\n\nBack matter.\n`,
  );
  const found = { bookId: BOOK, documentId, detectionSource: 'detected' };
  // Authored chapters have no document and no span. ch-3 brings its text in bodyText, and ch-4 has
  // neither, which makes it the chapter without text.
  const written = { bookId: BOOK, detectionSource: 'authored' };
  series
    .insert(schema.chapters)
    .values([
      { ...found, id: 'ch-1', number: 1, title: T1, charStart: 42, charEnd: 112 },
      { ...found, id: 'ch-2', number: 2, title: T2, charStart: 112, charEnd: 179 },
      { ...written, id: 'ch-3', number: 3, title: T3, bodyText: PROSE_3 },
      { ...written, id: 'ch-4', number: 4, title: T4 },
      {
        ...written,
        id: 'solo',
        bookId: 'bk-render-noarr',
        number: 1,
        title: 'Alone',
        bodyText: 'A book nobody arranged.',
      },
    ])
    .run();
}

/**
 * Stops the run with the name of the missing piece, so a broken fixture is not mistaken for a
 * failed check on rendering.
 */
function required<T>(found: T | undefined, what: string): T {
  if (!found) throw new Error(`fixture: no ${what}`);
  return found;
}

/**
 * createArrangement answers a list, so the new entry is found by name. Its captured order is then
 * replaced with the given one, which may leave chapters out or hold a variant that has no place in
 * the book.
 */
function arrange(name: string, what: string, order: string[]): string {
  const { id } = required(
    createArrangement(BOOK, name).find((one) => one.name === name),
    `${what} arrangement`,
  );
  setArrangementOrder(id, order);
  return id;
}

function plantArrangements() {
  // The variant gets a text of its own but is not placed in the book, so the spine stays at four
  // chapters and the variant shows up only in the arrangement made for it.
  const variantId = spawnVariant('ch-1', 'a colder second').id;
  updateSectionBody(variantId, 'II. SECOND SIGHT\n\n\nThe variant, rewritten in the cold.');
  const working = required(
    ensureDefaultArrangement(BOOK).find(({ isWorking }) => isWorking),
    'working arrangement',
  ).id;
  const reversed = arrange('Reversed', 'alt', ['ch-2', 'ch-4', 'ch-1', 'ch-3']);
  // Writes directly to the table to make the slot of ch-4 point at an id that no chapter has. The
  // stored order ch-2, missing, ch-1, ch-3 must then render as three chapters at positions 1, 2
  // and 3.
  getRawDatabase()
    .prepare(
      "UPDATE arrangement_slots SET chapter_id = 'ch-never-existed' WHERE arrangement_id = ? AND chapter_id = 'ch-4'",
    )
    .run(reversed);
  return {
    working,
    reversed,
    variant: arrange('The variant alone', 'variant', [variantId]),
    probe: arrange('Numbering probe', 'numbering', ['ch-3']),
  };
}

type Arrangements = ReturnType<typeof plantArrangements>;

/**
 * Options given by a check are laid over TITLE_ONLY, so a check names only what it varies. A null
 * id asks for the working arrangement, or for the spine when the book has no arrangement.
 */
const render = (
  arrangementId: string | null,
  options?: Partial<ManuscriptOptions>,
  bookId = BOOK,
): AssembledManuscript => renderArrangement(bookId, arrangementId, { ...TITLE_ONLY, ...options });
const titlesOf = ({ report }: AssembledManuscript): string[] => report.chapters.map(({ title }) => title);
const idsOf = ({ report }: AssembledManuscript): string[] => report.chapters.map(({ chapterId }) => chapterId);
const holdsAll = (text: string, ...parts: string[]): boolean => parts.every((part) => text.includes(part));
/**
 * Turned into a string so that two states of the database can be compared with ===.
 */
const fingerprint = (): string => JSON.stringify(digestAll(getRawDatabase()));

function checkText(ids: Arrangements, untouched: string, recorder: Recorder): void {
  const { ok } = recorder;
  const same = sameIn(recorder);
  const working = render(null);
  same(
    '1. the working arrangement renders every slot once, in spine order',
    [working.report.chapterCount, titlesOf(working)],
    [4, [T1, T2, T3, T4]],
  );
  ok(
    '1b. rendering the working arrangement by id gives the same manuscript as rendering it by null',
    render(ids.working).text === working.text,
  );
  const reversed = render(ids.reversed);
  // The fingerprint is read after the render in the line above. If it changed, a text takes the
  // place of the titles, so the check fails and its output says why.
  same(
    '2. rendering a NON-working arrangement leaves every chapter, number, slot and is_working flag identical',
    fingerprint() === untouched ? titlesOf(reversed) : 'THE BOOK MOVED',
    [T2, T1, T3],
  );
  ok(
    '3. a chapter with no authored text renders its manuscript span, trimmed',
    holdsAll(working.text, PROSE_1, PROSE_2),
  );
  const variant = render(ids.variant);
  ok(
    '4. authored text renders, and a variant in a slot renders ITS OWN text, not its parent’s',
    working.text.includes(PROSE_3) &&
      variant.text.includes('rewritten in the cold') &&
      !variant.text.includes('prints as its second') &&
      variant.report.chapters[0]?.isVariant === true,
    `variantChapters=${variant.report.chapterCount}`,
  );
  // Pins the separators as well: one blank line between chapters and a single line break at the
  // end. The spans of the first two chapters end in two line breaks, so leaving them untrimmed
  // would show up here as extra blank lines.
  same(
    '5. the assembled bytes are exact — own headings kept, one added where there was none, one trailing \\n',
    reversed.text,
    `${PROSE_2}\n\n${PROSE_1}\n\n# ${T3}\n\n${PROSE_3}\n`,
  );
  ok(
    '5b. a chapter whose prose already opens with a heading receives no generated one, in any style',
    [T1, T2].every((title) => !reversed.text.includes(`# ${title}`)) &&
      holdsAll(reversed.text, `II. ${T1}`, `I. ${T2}`),
  );
  // The probe holds ch-3 alone. Its number in the book is 3 but its position here is 1, so '# 1.'
  // can only come from the position.
  same(
    "6. a generated heading prints this arrangement's position, not `chapters.number`; 'none' adds nothing",
    [render(ids.probe, { headingStyle: 'numbered' }).text, render(ids.reversed, { headingStyle: 'none' }).text],
    [`# 1. ${T3}\n\n${PROSE_3}\n`, `${PROSE_2}\n\n${PROSE_1}\n\n${PROSE_3}\n`],
  );

  const titled = render(ids.reversed, { titlePage: true });
  ok(
    '7. the title page names the book, the arrangement, the counts and when it was rendered',
    titled.text.startsWith('# The Test Adventures') &&
      holdsAll(titled.text, 'Reversed', titled.report.renderedAt, PROSE_1) &&
      reversed.text.startsWith(`I. ${T2}`),
  );
  // Each chapter gets the same fixed body and the time is a constant, so both calls receive equal
  // input. A clock read inside the assembler would show as a different renderedAt.
  const chapters = reversed.report.chapters.map((chapter) => ({ ...chapter, body: 'a fixed body' }));
  const renderedAt = '2026-07-31T00:00:00.000Z';
  const assemble = () => assembleManuscript({ ...reversed.report, renderedAt, chapters }, DEFAULT_MANUSCRIPT_OPTIONS);
  const [first, second] = [assemble(), assemble()];
  ok(
    '7b. the assembler is deterministic — no clock inside it, so two identical calls are byte-identical',
    first.text === second.text && first.report.renderedAt === renderedAt,
  );
  // The pattern looks for '# ' and for underscores anywhere in the text. That works because
  // neither occurs in the planted titles or prose, and new fixture text has to keep it so.
  const plain = render(ids.reversed, { titlePage: true, format: 'text' }).text;
  ok(
    '7c. plain text adds no markdown — no `#`, no italics — while the prose stays byte-identical',
    !/# |_/.test(plain) && plain.startsWith('The Test Adventures') && holdsAll(plain, T3, PROSE_3, PROSE_1),
    JSON.stringify(plain.slice(0, 60)),
  );
}

function checkReport(ids: Arrangements, recorder: Recorder): void {
  const same = sameIn(recorder);
  const [{ text, report }, reversed] = [render(null), render(ids.reversed).report];
  const { headingEcho, numeralMismatch, empty } = report.notices;
  // Picks out the generated headings. This needs the title page to be off, since its first line
  // starts with '# ' as well. The chapters' own headings start with a numeral and are not counted,
  // which leaves two: those of ch-3 and ch-4.
  const added = text.split('\n').filter((line) => line.startsWith('# '));
  const summed = report.chapters.reduce((sum, { words }) => sum + words, 0);
  // The 31 words are 11 for each of the first two chapters, their own heading lines included, 9
  // for ch-3 and 0 for ch-4. Generated headings do not count. Two of the four chapters keep their
  // own heading, so two must have been added.
  same(
    '8. the report’s totals equal what was assembled — a heading for each chapter that had none, words summing to the whole',
    { count: report.chapterCount, added: added.length, words: report.words, summed },
    { count: report.chapters.length, added: report.chapterCount - headingEcho.length, words: 31, summed: 31 },
  );
  same(
    '9. every chapter that kept its own heading is named, WITH the line its prose prints',
    headingEcho.map(({ position, title, printedHeading }) => `${position}:${title}→${printedHeading}`),
    [`1:${T1}→II. ${T1}`, `2:${T2}→I. ${T2}`],
  );
  same(
    '9b. a chapter whose prose carries no heading is absent from the notice and DOES receive one',
    [headingEcho.filter(({ title }) => title === T3 || title === T4), added],
    [[], [`# ${T3}`, `# ${T4}`]],
  );
  same(
    '10. the mismatch notice names each chapter whose printed number disagrees with its position here',
    numeralMismatch.map(({ title, position, printed }) => `${title}@${position} prints ${printed}`),
    [`${T1}@1 prints 2`, `${T2}@2 prints 1`],
  );
  same(
    '10b. the same chapters are CLEAN in the arrangement where their printed numbers are right',
    reversed.notices.numeralMismatch,
    [],
  );
  recorder.ok(
    '11. a chapter with no text yet is rendered in place and named in the report',
    ...allHold(
      is([empty, added.at(-1)], [[T4], `# ${T4}`]),
      matches(report.chapters[3], { title: T4, words: 0, bodySource: 'none' }),
    ),
  );
  // Positions are counted after the missing chapter is dropped: ch-1 moves from slot 3 to 2, and
  // ch-3 from slot 4 to 3.
  same(
    '12. a slot pointing at a chapter that no longer exists is skipped, and positions stay contiguous from 1',
    reversed.chapters.map(({ position, chapterId }) => `${position}:${chapterId}`),
    ['1:ch-2', '2:ch-1', '3:ch-3'],
  );

  // Neither of these books was given an arrangement, so both fall back on the spine. The body of
  // the single chapter does not contain 'Alone', so finding that word shows that the heading was
  // made from the title.
  const [chapterless, unarranged] = [render(null, {}, 'bk-render-empty'), render(null, {}, 'bk-render-noarr')];
  recorder.ok(
    '13. a book with no chapters renders empty; a book with no ARRANGEMENT renders its spine and names the source',
    ...allHold(
      matches(chapterless.report, { chapterCount: 0, orderSource: 'spine' }),
      matches(unarranged.report, { chapterCount: 1, orderSource: 'spine', arrangementName: SPINE_ORDER_NAME }),
      is([chapterless.text, unarranged.text.includes('Alone')], ['', true]),
    ),
  );
  // This manuscript is short enough to fit whole, so the excerpt must equal the full text and the
  // flag must be false.
  const preview = previewArrangement(BOOK, null, TITLE_ONLY);
  same(
    '13b. the preview carries the report and a bounded excerpt, flagged when it is one',
    [preview.report.chapterCount, preview.excerpt, preview.truncated],
    [4, text, false],
  );
}

function checkCutoff(ids: Arrangements, recorder: Recorder): void {
  const same = sameIn(recorder);
  const cutoff = required(
    listAsOfCutoffs(BOOK).cutoffs.find(({ chapterId }) => chapterId === 'ch-1'),
    'cutoff for ch-1',
  );
  // In this arrangement ch-1 stands at position 2, so a cutoff there keeps ch-2 and ch-1 and
  // withholds ch-3. Going by chapter number would keep ch-1 alone. The slot that points at no
  // chapter is not part of the withheld count, which stays 1.
  const [cut, uncut] = [render(ids.reversed, { cutoff }), render(ids.reversed)];
  same(
    '13c. 40-04 — a cutoff truncates at the SLOT position, so a reordered arrangement keeps a different set',
    [idsOf(cut), cut.report.cutoff, idsOf(uncut), uncut.report.cutoff],
    [['ch-2', 'ch-1'], { label: cutoff.label, withheld: 1, refusal: null }, ['ch-2', 'ch-1', 'ch-3'], null],
  );
  // This arrangement holds the variant of ch-1 but not ch-1 itself, and the parent does not stand
  // in for it. The result must be an empty text with a refusal, not the whole manuscript with the
  // cutoff ignored.
  const refused = render(ids.variant, { cutoff });
  same(
    '13d. 40-04 — a cutoff naming a chapter this arrangement does not hold REFUSES, and says so',
    [idsOf(refused), refused.text, Boolean(refused.report.cutoff?.refusal)],
    [[], '', true],
  );
}

const RUN: SelfCheckOptions = {
  name: 'MANUSCRIPT_SMOKE',
  banner: 'MANUSCRIPT smoke — one arrangement, assembled, and the book left exactly where it was (26-05)',
  closing: {
    // Only the name, the number of assertions and the word total are filled in. The other figures
    // are fixed text and have to be edited by hand when the fixture changes.
    passed: ({ name, count, summary }) =>
      `\n${name}_OK ${count} assertions · working=4 chapters/${summary} words · alt=3 (dangling skipped) · mismatches: working=2, reversed=0 · own headings kept=2 (none stacked over) · empty=1 · book unmoved`,
    failed: ({ name, failed, labels }) => `\n${name}_FAILED ${failed}: ${labels.join(' · ')}`,
    escaped: { line: (failure) => `MANUSCRIPT smoke threw: ${stackOf(failure)}`, onStderr: true },
  },
};

/** An arrangement as one text with its report. Rendering changes no row. */
export const runManuscriptSmoke = (): Promise<0 | 1> =>
  selfCheck(RUN, (recorder) =>
    withEmptySeries(() => {
      plantBooks();
      const ids = plantArrangements();
      // Taken after the planting and before the first render, so a difference found later comes
      // from rendering and not from the fixture.
      const untouched = fingerprint();
      checkText(ids, untouched, recorder);
      checkReport(ids, recorder);
      checkCutoff(ids, recorder);
      recorder.ok('14. the book is still byte-identical after every render in this gate', fingerprint() === untouched);
      // Becomes the summary that the closing line prints as the word total.
      return `${render(null).report.words}`;
    }),
  );
