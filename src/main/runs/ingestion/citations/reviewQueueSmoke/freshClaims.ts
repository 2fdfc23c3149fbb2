/*
 * Resolves one claim after another against the stored manuscript and asserts what evidence comes
 * back. `checkFixture` runs first, as the later results mean something only if the text holds each
 * phrase as often as assumed. Single claims follow, from a mere difference of formatting to a
 * changed word, and then claims that join two passages with an ellipsis. The resolved evidence is
 * compared by its locators, its quotes and its offsets.
 */
import { locateQuote } from '../../../../../shared/facts/quotes/quoteLocator';
import { countChunks } from '../../../../db/queries/ingestion/ingestionChunks';
import type { Recorder } from '../../../kit/selfCheck';
import {
  CLAIM_AMBIGUOUS,
  CLAIM_DOUBLED_PLACEABLE,
  CLAIM_ELIDED_ABSENT,
  CLAIM_ELIDED_CLEAN,
  CLAIM_FORMATTING,
  CLAIM_PLACEABLE,
  CLAIM_TYPOGRAPHY,
  CLAIM_WORDS_DIFFER,
  DOC_TEXT,
  type Fixture,
  isBookText,
  occurrences,
  resolveClaim,
} from './fixture';

/**
 * Joined in order, so one comparison fixes both the number of rows and their kinds:
 * `recovered,recovered` can't be met by a single row, nor any expected string by an empty list.
 */
const locatorsOf = (evidence: { locator: string }[]): string => evidence.map(({ locator }) => locator).join();

/** Each guards an assertion that could otherwise hold for the wrong reason. */
function checkFixture({ ok }: Recorder, { documentId }: Fixture): void {
  const chunks = countChunks(documentId);
  ok(
    `0a. both places of '${CLAIM_AMBIGUOUS}' lie in one chunk (${chunks})`,
    chunks === 1,
    'two windows hide the ambiguity',
  );
  const doubled = occurrences(CLAIM_DOUBLED_PLACEABLE);
  ok(
    `0b. the speech and its tag stand twice (found ${doubled})`,
    doubled === 2 && occurrences('You had better sit down') === 2,
  );
  // Taken from the book, hence the underscores that the claim leaves out. The halves start at 27
  // and 261, which is 234 apart and above the required 200.
  const [head, tail] = ['Miss Vane reached the ferry office before six', 'which reading had _alarmed_ her the more'];
  ok(
    '0c. the two halves of the elision stand once each, far apart',
    occurrences(head) === 1 && occurrences(tail) === 1 && DOC_TEXT.indexOf(tail) - DOC_TEXT.indexOf(head) > 200,
  );
  ok('0d. the absent half is absent', occurrences('the dog barked twice') === 0);
  ok(
    '0e. the book says five where the claim says four',
    DOC_TEXT.includes('a quarter before five') && !DOC_TEXT.includes('a quarter before four'),
  );
}

function checkSingleClaims({ ok }: Recorder, fixture: Fixture): void {
  for (const [label, claim] of [
    ['1a0. CONTROL ★ two hyphens for a dash are not found word for word', CLAIM_FORMATTING],
    ['1a1. CONTROL ★ nor is a quote without the emphasis marks', CLAIM_TYPOGRAPHY],
  ] as const) {
    // The literal search has to fail here; otherwise a `recovered` result in 1b or 1e would say
    // nothing about recovery.
    const found = locateQuote(fixture.documentId, DOC_TEXT, claim, fixture.span, { confine: true });
    ok(label, found === null, found);
  }

  const formatting = resolveClaim(fixture, CLAIM_FORMATTING);
  ok('1a. AC-1 ★ a claim resolves to a list of evidence', Array.isArray(formatting), formatting);
  ok('1b. AC-1 ★ a difference of formatting is recovered', locatorsOf(formatting) === 'recovered', formatting);
  ok(
    '1c. AC-1 and what is stored is the text of the book, not the claim',
    formatting.some((row) => isBookText(row) && row.quote !== CLAIM_FORMATTING),
    formatting,
  );
  const typography = resolveClaim(fixture, CLAIM_TYPOGRAPHY);
  ok(
    '1e. AC-1 a recovered quote has the emphasis marks of the book',
    locatorsOf(typography) === 'recovered' && typography.every(({ quote }) => quote.includes('_')),
    typography,
  );
  const differing = resolveClaim(fixture, CLAIM_WORDS_DIFFER);
  const waits = locatorsOf(differing) === 'human_review';
  ok('1f. AC-1 ★ a claim whose words differ waits for a person', waits, differing);
  // `waits` is repeated so that an unchanged quote under another locator can't pass.
  ok('1g. AC-1 ★★ it is kept exactly as typed', waits && differing[0]?.quote === CLAIM_WORDS_DIFFER, differing);
  const unquoted = resolveClaim(fixture);
  ok(
    '1h. without a quote the chunk is only context',
    locatorsOf(unquoted) === 'context' && unquoted[0]?.quote === '',
    unquoted,
  );
  const placeable = resolveClaim(fixture, CLAIM_PLACEABLE);
  ok('1i. CONTROL ★ a true quote is exact', locatorsOf(placeable) === 'exact', placeable);
  // The sentence starts at 304 and has 60 characters, so the end offset 364 is exclusive.
  ok(
    '1i2. AC-3 ★★ it spans its own words and no more',
    placeable.some((row) => row.charStart === 304 && row.charEnd === 364 && isBookText(row)),
    placeable,
  );
  ok('1i3. CONTROL ★ it stands once in the book', occurrences(CLAIM_PLACEABLE) === 1, '1i2 could mean another place');
  const all = [formatting, typography, differing, unquoted, placeable].flat();
  // `every` holds for an empty list, so the length is tested first.
  ok(
    '1j. AC-1 ★★ no claim is cited to a whole chunk',
    all.length > 0 && all.every(({ locator }) => locator !== 'chunk'),
    locatorsOf(all),
  );
}

function checkElisions({ ok }: Recorder, fixture: Fixture): void {
  const clean = resolveClaim(fixture, CLAIM_ELIDED_CLEAN);
  // Sorts a copy by position, leaving `clean` in the order in which it was resolved for the
  // locator check and the reports.
  const [first, second] = [...clean].sort((a, b) => a.charStart - b.charStart);
  ok('2a. AC-2 ★ a clean elision becomes two citations', locatorsOf(clean) === 'recovered,recovered', clean);
  ok('2b. AC-2 each is the text of the book', clean.length > 0 && clean.every(isBookText));
  // Equal offsets pass, as the end is exclusive and touching spans share no character.
  ok('2c. AC-2 they do not overlap', !!first && !!second && first.charEnd <= second.charStart, clean);
  const absent = resolveClaim(fixture, CLAIM_ELIDED_ABSENT);
  const waits = locatorsOf(absent) === 'human_review';
  ok('2d. AC-2 ★ an elision with an absent half waits for a person', waits, absent);
  ok('2e. AC-2 and it is kept whole', waits && absent[0]?.quote === CLAIM_ELIDED_ABSENT);
}

export function checkFreshClaims(recorder: Recorder, fixture: Fixture): void {
  checkFixture(recorder, fixture);
  checkSingleClaims(recorder, fixture);
  checkElisions(recorder, fixture);
}
