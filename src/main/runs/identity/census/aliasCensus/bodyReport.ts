/*
 * Prints the parts of an alias census that concern body values: those of candidates, those stored
 * in profiles, how many of them say nothing, and pairs of unlinked rows. The exported functions
 * receive a finished census and only derive sums, shares and text from it before writing through
 * say. A filled value may still be a prose null, so filled less prose null gives the asserting
 * figure.
 */
import {
  type BodyCandidates,
  type BodyValue,
  type CorpusCensus,
  countBodyValues,
} from '../../../../services/identity/aliasCensus';
import { say } from '../censusKit';

/**
 * Limits the printed lines only, since the heading gives the full number. With 15 pairs, 12 are
 * listed and the closing line says 3 more.
 */
const PAIRS_SHOWN = 12;

function listValues(values: readonly BodyValue[]): void {
  for (const { proseNull, column, subject, value } of values) {
    // The blank alternative is as wide as «NULL», six characters, which keeps the columns aligned.
    say(6, `${proseNull ? '«NULL»' : '      '} ${column.padEnd(21)} "${subject}" — ${value}`);
  }
}

export function reportBodyCandidates(census: BodyCandidates, label: string): void {
  // Prose nulls are included in filled, so they are subtracted and never added: 10 filled with 3
  // prose nulls means 7 asserting.
  const { filled, proseNull, proseNullWithRider } = countBodyValues(census.values);
  const { candidates, candidatesWithAnyFilled, candidatesWithAnyAsserting, unparseablePayloads, nonStringValues } =
    census;
  say(0, '');
  say(2, `— BODY, CANDIDATE SIDE — ${label} —`);
  say(
    4,
    `${candidates} character candidate(s); ${filled} filled body value(s), ${proseNull} of them a prose null (${proseNullWithRider} with a rider) ⇒ ${filled - proseNull} ASSERTING`,
  );
  say(
    4,
    `candidates with any FILLED body value: ${candidatesWithAnyFilled}   with any ASSERTING one: ${candidatesWithAnyAsserting}`,
  );
  // A column with 5 filled values, 2 of them prose nulls, prints as 5/2/3.
  const columns = census.columns.map(
    (one) => `${one.column}=${one.filled}/${one.proseNull}/${one.filled - one.proseNull}`,
  );
  say(4, `${columns.join('  ')}      (filled/prose-null/asserting)`);
  // The sum only tests whether either count is above zero; the warning prints them separately.
  if (unparseablePayloads + nonStringValues > 0) {
    say(
      4,
      `⚠ ${unparseablePayloads} payload(s) would not parse; ${nonStringValues} body key(s) held a non-string. Counted, not skipped.`,
    );
  }
  listValues(census.values);
}

export function reportBodyFill({ body, profiles }: CorpusCensus): void {
  // An absent column is printed as a word, because 0 would read as a column that exists but is
  // empty.
  const columns = body.columns.map(({ column, absent, filled }) => `${column}=${absent ? 'ABSENT-COLUMN' : filled}`);
  say(2, 'BODY — the four scalars a persona is described in:');
  say(4, `${columns.join(' ')}   (of ${profiles} rows)`);
  say(
    4,
    `rows holding ANY body: ${body.rowsWithAny}   ·   rows holding NONE: ${body.rowsWithNone}   — two figures, never one`,
  );
}

export function reportBodyKind({ bodyKind: { columns, values } }: CorpusCensus): void {
  const { filled, proseNull, proseNullWithRider } = countBodyValues(values);
  // The third figure here counts prose nulls with a rider, unlike the candidate report, where it
  // counts asserting values. Keep each legend with its own triple.
  const counts = columns.map((one) =>
    one.absent
      ? `${one.column}=ABSENT-COLUMN`
      : `${one.column}=${one.filled}/${one.proseNull}/${one.proseNullWithRider}`,
  );
  // The share is left out when nothing is filled, which avoids dividing by zero. For 3 prose nulls
  // among 8 filled values, 37.5 rounds to 38%.
  const share = filled > 0 ? ` (${Math.round((proseNull * 100) / filled)}%)` : '';
  say(2, 'BODY BY KIND — of the values counted as filled above, how many assert NOTHING:');
  say(4, `${counts.join('  ')}      (filled/prose-null/of-those-with-a-rider)`);
  say(
    4,
    `${filled} filled body value(s), ${proseNull} of them a prose null${share} — by the markers of the contest classifier`,
  );
  say(
    4,
    `⚠ of the prose nulls, ${proseNullWithRider} do not stop at the non-answer and say something anyway. A value opening "not described"`,
  );
  say(6, 'has the wrong shape for the column either way. The test is exact: is the matched marker the whole value?');
  if (filled > 0) say(4, 'every body value, uncapped — «NULL» marks one that asserts nothing:');
  listValues(values);
  say(4, 'prose-null is mechanical; a value of the wrong kind is judged by hand.');
}

export function reportUnlinkedBodies({ unlinkedBodies }: CorpusCensus): void {
  const { pairs, withDiffering, withAgreeing, withOneSided, withNoBodyEitherSide } = unlinkedBodies;
  say(2, `UNLINKED BODIES — rows whose parenthetical names a LIVE row: ${pairs.length} pair(s)`);
  say(
    4,
    `bodies DIFFER=${withDiffering} · agree=${withAgreeing} · one-sided=${withOneSided} · neither side has a body=${withNoBodyEitherSide}   — four figures, never a sum`,
  );
  say(4, '⚠ this shows whether two distinct bodies survived to the row level,');
  say(6, 'not whether the extractor understood two personas.');
  for (const { outer, inner, differ, agree, oneSided } of pairs.slice(0, PAIRS_SHOWN)) {
    // The order of the keys fixes the order of the parts, with DIFFER first. Empty lists are
    // dropped, and if all three are empty the joined text is empty too, so the fallback wording is
    // printed.
    const parts = Object.entries({ DIFFER: differ, agree, 'one-sided': oneSided })
      .filter(([, columns]) => columns.length > 0)
      .map(([how, columns]) => `${how}: ${columns.join(',')}`);
    say(6, `"${outer}" ↔ "${inner}"  ${parts.join('  ·  ') || '(no body either side)'}`);
  }
  if (pairs.length > PAIRS_SHOWN) say(6, `…and ${pairs.length - PAIRS_SHOWN} more pairs`);
}
