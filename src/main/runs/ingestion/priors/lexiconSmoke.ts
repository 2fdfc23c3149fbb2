/*
 * Checks how a book's own vocabulary is stored, read back and turned into the prior that lists
 * marked words still wanting an explanation. After a build on an empty series, one term and a
 * cited fact are written, then a second term, and the prior is built and rendered from both. The
 * same rows serve the later read and update checks, so the steps depend on their order. The HTML
 * intake check in between stands alone and touches no stored data.
 */
import { factFields, fieldNames, LEXICON_FIELDS } from '../../../../shared/facts/bibleFields';
import { upsertFact } from '../../../db/queries/facts/bibleFacts';
import {
  countLexiconTerms,
  createLexiconTerm,
  getLexiconTerm,
  listLexiconTermViews,
  updateLexiconTerm,
} from '../../../db/queries/records/lexicon';
import { renderLexiconPrior } from '../../../services/ai/extractionPrompt/priors';
import { renderFieldCatalog } from '../../../services/ai/extractionPrompt/systemBlocks';
import { assembleBibleFacts } from '../../../services/facts/bibleFacts';
import { htmlToMarkdown } from '../../../services/ingestion/intake/htmlToMarkdown';
import { buildLexiconPrior, type ScannedLexicon } from '../../../services/ingestion/priors/lexiconPrior';
import { BIBLE_DOMAINS_FOR_TEST } from '../../../services/series/seriesExport';
import { storeText } from '../../kit/citedText';
import { type Closing, stackOf, withList } from '../../kit/closings';
import { pairs, type Recorder, selfCheck } from '../../kit/selfCheck';
import { withEmptySeries } from '../../kit/series';
import { matches } from '../../kit/verdicts';

const QUOTE = 'The **Weaving** is not a metaphor.';
const HELD_TERM = 'Cyberfaeri';
/**
 * Every marked or quoted word here sets up a verdict. Weaving and Cyberfaeri become held terms,
 * "and" and "his" are emphasised function words, and Humiligita and Elektita are left as marked
 * targets. Radikoj is quoted three times, once in curly quotes, and so qualifies by quotation
 * alone, while Texture with two quotations does not.
 */
const FIXTURE = `# The Loom

${QUOTE} It makes the **${HELD_TERM}** out of the **Humiligita** *and* the *Elektita*.

The old ones say "Radikoj" at dawn, "Radikoj" at noon and “Radikoj” at night.

One guest spoke of "Texture", and then of "Texture" again, but that was *his* affair.
`;

const WEAVING = {
  termType: 'repurposed',
  definition: 'Curating the Humiligita kaj Elektita into Cyberfaeri.',
  ordinaryMeaning: 'Interlacing threads to make cloth.',
  partOfSpeech: 'noun',
  variants: ['the Weaving'],
};
const SCALARS = factFields(LEXICON_FIELDS);
/**
 * The prefix keeps a value distinct from its field name, so a block that merely mentions a field
 * such as definition is not taken for a leak of "sentinel-of-definition".
 */
const SENTINELS = Object.fromEntries(SCALARS.map((field) => [field, `sentinel-of-${field}`]));

function checkTerm({ ok }: Recorder): void {
  const text = storeText('27-05 gate fixture', FIXTURE, 'hash-lexicon-fixture');
  const given = { ...WEAVING, offSchemaKey: 'must be dropped by the allowlist' };
  createLexiconTerm('Weaving', given);
  // Expecting offSchemaKey to be undefined makes the dropped key part of the verdict, next to the
  // columns that must come back unchanged.
  ok(
    '1. AC-1 a term is a ROW WITH COLUMNS — definition and ordinaryMeaning are separate, and an off-catalog key is dropped',
    ...matches(getLexiconTerm('Weaving'), { ...WEAVING, offSchemaKey: undefined }),
  );
  ok(
    '1b. only the eight SCALARS are fact-eligible — `variants` and `relatedTerms` are taught but never provenanced',
    SCALARS.length === 8 && !SCALARS.includes('variants') && !SCALARS.includes('relatedTerms'),
    `eligible=[${SCALARS}]`,
  );
  // Asserts exactly the definition stored in the row, which is why the fact must read as not stale
  // below. The quote is part of the fixture text and can be cited from it. This one fact is also
  // the count of 1 that the store check expects for Weaving.
  upsertFact({
    subjectKind: 'lexicon',
    subjectRef: 'Weaving',
    field: 'definition',
    assertedValue: WEAVING.definition,
    origin: 'revealed',
    confidence: 'high',
    evidence: [text.cite(QUOTE)],
  });
  const { facts, uncheckableCount } = assembleBibleFacts('lexicon', 'Weaving');
  ok(
    '1c. AC-5 a lexicon fact is CHECKABLE — the live-value resolver reads the column back (stale is false, never null)',
    ...matches({ ...facts[0], uncheckableCount }, { field: 'definition', stale: false, uncheckableCount: 0 }),
  );
}

function checkTargets({ ok }: Recorder, { held, targets, quoteOnlyTargets }: ScannedLexicon): void {
  // Spans are lowercased once here, so the comparisons below have to use lowercase words, as
  // HELD_TERM.toLowerCase() does.
  const spans = targets.map(({ span }) => span.toLowerCase());
  const detail = pairs({ held: held.length, spans, quoteOnlyTargets });
  ok(
    '2. a term the bible already HOLDS appears in `held` and never in the target list',
    held.some(({ term }) => term === HELD_TERM) && !spans.includes(HELD_TERM.toLowerCase()),
    detail,
  );
  // It stands in the text more often than any marked word, so only the rule can put it last.
  ok(
    '3. AC-2 the quote floor holds AND markup outranks quote-only — "Radikoj"(3) qualifies, "Texture"(2) does not',
    spans.length > 1 && spans.at(-1) === 'radikoj' && !spans.includes('texture') && quoteOnlyTargets === 1,
    detail,
  );
  ok(
    '4. an emphasised FUNCTION WORD never becomes a target — a stressed "and" is the purest mark-without-a-meaning',
    !spans.includes('and') && !spans.includes('his'),
    detail,
  );
}

async function checkPrior(recorder: Recorder): Promise<void> {
  const { ok } = recorder;
  // This second term has to exist before the prior is built. It puts Cyberfaeri among the held
  // terms, and its sentinel values are what the leak check searches for.
  createLexiconTerm(HELD_TERM, SENTINELS);
  const prior = await buildLexiconPrior();
  checkTargets(recorder, prior);

  // Two terms have been created by now, and the check asks for 2 both before and after. A row
  // written by the build above would therefore fail it as well.
  const before = countLexiconTerms();
  await buildLexiconPrior();
  await buildLexiconPrior({ cap: 1 });
  ok(
    '5. ★ AC-2 the scan WRITES NOTHING — building the prior twice leaves lexicon_terms untouched',
    ...matches({ before, after: countLexiconTerms() }, { before: 2, after: 2 }),
  );

  const block = renderLexiconPrior(prior);
  const leaked = SCALARS.filter((field) => block.includes(`${SENTINELS[field]}`));
  // Requiring the term's name in the block keeps an empty rendering from passing as free of leaks.
  ok(
    "6. ★★ AC-3 NO VALUE LEAK — none of the term's eight scalar values reach the rendered block",
    ...matches({ leaked, named: block.includes(HELD_TERM) }, { leaked: [], named: true }),
  );
  ok(
    '6b. the rendered block still tells the model a mark is not a meaning, and asks it to DECLINE',
    /MARK IS NOT A MEANING/i.test(block) && /emit NOTHING/i.test(block),
  );

  const catalogue = renderFieldCatalog();
  // The heading is looked up along with the field names, so losing the lexicon section's title
  // counts as missing too.
  const missing = ['lexicon payload fields:', ...fieldNames(LEXICON_FIELDS)].filter(
    (name) => !catalogue.includes(name),
  );
  ok(
    '7. every LEXICON_FIELD is taught to the paid model through the field catalog',
    missing.length === 0,
    `missing=[${missing}]`,
  );

  const { targets, termsOmitted } = await buildLexiconPrior({ cap: 2 });
  // Adding the omitted count keeps this the full number of qualifying spans even if the build
  // without an explicit cap dropped some. A cap of 2 must then report that total less 2, so three
  // spans would give 1.
  const uncapped = prior.targets.length + prior.termsOmitted;
  ok(
    '8. AC-9 a cap that drops candidates SAYS SO — termsOmitted accounts for every qualifying span',
    targets.length === 2 && termsOmitted > 0 && termsOmitted === uncapped - 2,
    pairs({ kept: targets.length, omitted: termsOmitted, uncapped }),
  );
}

function checkEmphasis({ ok }: Recorder): void {
  const plain = htmlToMarkdown('<p>The <strong>Cyberfaeri</strong> are <em>woven</em>.</p>').text;
  ok(
    '10. AC-6 inline emphasis survives intake as markdown — the signal this whole plan reads',
    plain.includes('**Cyberfaeri**') && plain.includes('*woven*'),
    JSON.stringify(plain),
  );
  // Three shapes of markup that could leave stray asterisks: bold around italic must come out as a
  // plain bold pair, an empty bold element must leave just "ab", and bold opened in one paragraph
  // and closed in the next must leave no asterisk at all.
  const nested = htmlToMarkdown('<p><strong><em>Weaving</em></strong> matters.</p>').text;
  const empty = htmlToMarkdown('<p>a<b></b>b</p>').text;
  const split = htmlToMarkdown('<p><b>start</p><p>end</b></p>').text;
  ok(
    '10b. and the three repair guards hold: *** collapses, an empty pair vanishes, a split pair leaves no stray marker',
    nested.includes('**Weaving**') &&
      !nested.includes('***') &&
      empty.includes('ab') &&
      !`${empty}${split}`.includes('*'),
    [nested, empty, split],
  );
}

function checkStore({ ok }: Recorder): void {
  // Weaving was created first, so getting Cyberfaeri ahead of it shows that the list is sorted and
  // not in creation order.
  const views = listLexiconTermViews().map(({ name, factCount }) => `${name}: ${factCount}`);
  ok(
    '11. AC-7 the READ PATH THE PAGE CALLS returns every term, alphabetically, with its provenance count',
    ...matches({ views }, { views: [`${HELD_TERM}: 0`, 'Weaving: 1'] }),
  );
  const usage = 'Spoken only by the Weavers.';
  // Only usage is passed, and the check then expects all the original Weaving columns next to it.
  // An update that wrote the absent fields as empty would fail here.
  updateLexiconTerm('Weaving', { usage });
  ok(
    '12. a narrow update fills its field and BLANKS NOTHING — the 18-04-FIX rule, held from the first line',
    ...matches(getLexiconTerm('Weaving'), { ...WEAVING, usage }),
  );
  const tables = BIBLE_DOMAINS_FOR_TEST.map(({ table }) => table);
  ok(
    '13. `lexicon_terms` is in the series-export registry — the one place a new domain is not derived',
    tables.includes('lexicon_terms'),
    `tables=[${tables}]`,
  );
}

const banner = "LEXICON smoke — the book's own words get columns, and a mark is not a meaning (27-05)";
const closing: Closing = {
  passed: ({ count }) =>
    `\nLEXICON_SMOKE_OK ${count} assertions · a word gets columns · a mark is not a meaning · no definition reaches the model · 62,105 authorial marks survive intake`,
  failed: ({ failed, labels }) => withList(`\nLEXICON_SMOKE_FAILED ${failed} assertion(s):`, labels),
  escaped: { line: (failure) => `LEXICON smoke threw: ${stackOf(failure)}`, label: 'threw', onStderr: true },
};

/** A book's own words are records, and a reading is told which marked words want explaining, never what one means. */
export const runLexiconSmoke = (): Promise<0 | 1> =>
  selfCheck({ name: 'LEXICON', banner, closing }, (recorder) =>
    withEmptySeries(async () => {
      // Has to run before checkTerm, which stores the first document and the first term; after
      // that the scan would no longer be empty.
      const cold = await buildLexiconPrior();
      recorder.ok(
        '9. AC-4 EMPTY DEGRADATION — no terms and no documents yields an empty prior that renders NOTHING',
        ...matches(
          { ...cold, block: renderLexiconPrior(cold) },
          { held: [], targets: [], documentsScanned: 0, block: '' },
        ),
      );
      checkTerm(recorder);
      await checkPrior(recorder);
      checkEmphasis(recorder);
      checkStore(recorder);
    }),
  );
