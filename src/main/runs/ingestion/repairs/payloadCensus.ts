/*
 * Sorts the approved but unpromoted candidates into three groups: held back by an object or list
 * in a text field, held back by something else, and of a type that has no promotion adapter.
 * Candidates already promoted are judged too, by comparing the stored column with two renderings
 * of the payload's value. Everything is printed, and the last two groups are returned so that a
 * caller can keep them out of a promotion.
 */
import { asText } from '../../../../shared/common/unknownValues';
import { BIBLE_FIELDS, type CataloguedKind, isCatalogued } from '../../../../shared/facts/bibleFields';
import { coercePayload } from '../../../../shared/facts/fieldValues';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import { SUBJECT_ROWS } from '../../../db/queries/facts/subjectRows';
import { listAllCandidates } from '../../../db/queries/ingestion/candidates';
import { hasPromotionAdapter } from '../../../services/ingestion/promotion';
import { printLines, specimenOf, tally } from '../../kit/realSeries';

/** Models have put objects and lists where a field takes text. An early promotion failed on them, or stored rubbish. */

const isBlocked = ({ candidateType, payload }: IngestionCandidate): boolean =>
  isCatalogued(candidateType) &&
  BIBLE_FIELDS[candidateType].some(
    ({ field, kind }) => kind !== 'array' && typeof payload[field] === 'object' && payload[field] !== null,
  );

/**
 * Two characters and a location read like "3  [character=2 location=1]". An empty group is a bare
 * 0 without brackets.
 */
function groupText(candidates: IngestionCandidate[]): string {
  const types = tally(candidates.map(({ candidateType }) => candidateType)).map((pair) => pair.join('='));
  return `${candidates.length}${types.length > 0 ? `  [${types.join(' ')}]` : ''}`;
}

const CENSUS_KINDS = ['character', 'location', 'prop', 'secret', 'scene', 'story_arc', 'setup_payoff'] as const;

/** What became of each value of a promoted candidate that was no text. */
function judgeValues(kind: CataloguedKind, { payload, title }: IngestionCandidate) {
  // The row is looked up by the payload's name, or by the candidate's title if the payload yields
  // no name.
  const key = asText(payload.name) || title;
  // A missing or null value becomes an empty string and is passed over. A number or a boolean does
  // count here, although isBlocked lets it through.
  const fields = BIBLE_FIELDS[kind].filter(
    (spec) => spec.kind === 'scalar' && typeof (payload[spec.field] ?? '') !== 'string',
  );
  return fields.map(({ field }) => {
    const row = SUBJECT_ROWS[kind]?.(key);
    const stored = String(row?.[field] ?? '');
    // The coerced form is tested before the plain one, so a value that both render alike counts as
    // fixed. Without a row both tests fail, and the state is unknown.
    const isFixed = row && stored === (coercePayload(kind, payload)[field] ?? '');
    const isCorrupted = row && stored === plainText(payload[field]);
    const state = isFixed ? 'fixed' : isCorrupted ? 'corrupted' : 'unknown';
    return { state, sample: `${kind}/${key}/${field} = ${specimenOf(stored, 70)}` };
  });
}

/** As `String` writes it; that would fail on an object with a key called "toString". */
function plainText(value: unknown): string {
  // Lists are flattened with commas and empty items stay as gaps: ['a', null, ['b', 'c']] gives
  // "a,,b,c".
  if (Array.isArray(value)) return value.map((item) => plainText(item ?? '')).join();
  return typeof value === 'object' ? '[object Object]' : String(value);
}

function promotedLines(promoted: IngestionCandidate[]): string[] {
  // The kinds are walked on the outside, so the values follow the order of CENSUS_KINDS, and the
  // few corrupted samples shown come from the earliest kinds that have any.
  const values = CENSUS_KINDS.flatMap((kind) =>
    promoted.filter(({ candidateType }) => candidateType === kind).flatMap((one) => judgeValues(kind, one)),
  );
  const inState = (wanted: string) => values.filter(({ state }) => state === wanted);
  return [
    '  AC-7 CENSUS of promoted rows whose payload was NON-STRING:',
    `     corrupted by the old path : ${inState('corrupted').length}`,
    `     already matching the fix  : ${inState('fixed').length}`,
    `     could not be reconciled   : ${inState('unknown').length}  (row absent, or value from another candidate)`,
    ...inState('corrupted')
      .slice(0, 6)
      .map(({ sample }) => `       · ${sample}`),
  ];
}

/** Answers the waiting candidates that the repair has to leave alone. */
export function printPayloadCensus(heading: string): IngestionCandidate[] {
  const candidates = listAllCandidates();
  const waiting = candidates.filter(({ status, promotedAt }) => status === 'approved' && !promotedAt);
  const unpromotable = waiting.filter(({ candidateType }) => !hasPromotionAdapter(candidateType));
  const promotable = waiting.filter(({ candidateType }) => hasPromotionAdapter(candidateType));
  // Blocked candidates must stay out of this list. The repair parks whatever is returned, so a
  // blocked one in here would miss the very promotion that is meant for it.
  const others = promotable.filter((one) => !isBlocked(one));
  printLines([
    '',
    heading,
    `  ★ BLOCKED BY THIS BUG (the repair's ONLY targets): ${groupText(promotable.filter(isBlocked))}`,
    `  unpromoted for OTHER reasons (LEFT ALONE):        ${groupText(others)}`,
    `  expected-unpromoted, no adapter (LEFT ALONE):     ${groupText(unpromotable)}`,
    ...promotedLines(candidates.filter(({ promotedAt }) => promotedAt)),
  ]);
  return [...unpromotable, ...others];
}
