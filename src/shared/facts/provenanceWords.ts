import { inNameOrder } from '../common/collator';
import { groupBy } from '../common/groupBy';
import type { FactOrigin } from '../types/facts/bible';
import { attributionLabel, type CandidateAttribution, type FactAttribution } from './candidateAttribution';

/** In the order of every tally. An origin says who wrote a value, never whether it is canon or ratified. */
export const ORIGIN_STYLE = {
  revealed: { label: 'REVEALED', tone: 'success', blurb: 'The author wrote this in the manuscript — cited below.' },
  inferred: {
    label: 'INFERRED',
    tone: 'warning',
    blurb: 'The tool reasoned this from the text. It is a conclusion, not a quotation.',
  },
  authored: {
    label: 'AUTHORED',
    tone: 'info',
    blurb: 'You typed this in the app. See the canon badge for whether it counts as official-world canon.',
  },
  imported: { label: 'IMPORTED', tone: 'muted', blurb: 'Arrived through a structured import.' },
} as const satisfies Record<FactOrigin, { label: string; tone: string; blurb: string }>;

export const NO_READING_RECORDED = 'No reading recorded for this fact';

const STRENGTHS = {
  direct: { prefix: 'Produced by', tone: 'info', italic: false },
  document: { prefix: 'Some reading touched the source:', tone: 'warning', italic: true },
  none: { prefix: '', tone: 'muted', italic: true },
} as const;

export const factStrengthPrefix = (strength: FactAttribution['strength']): string => STRENGTHS[strength].prefix;

/** How the chip of a reading looks: a weaker claim must not pass for the strong one. */
export function factStrengthChipClass(strength: FactAttribution['strength']) {
  const { tone, italic } = STRENGTHS[strength];
  return { tone, italic };
}

export function factCompletenessClause(completeness: FactAttribution['completeness']): string {
  const { partial, unresolvedEvidence, totalEvidence } = completeness;
  return partial ? `${unresolvedEvidence} of ${totalEvidence} citations could not be traced to a reading` : '';
}

export const modelsUsedText = ({ models }: CandidateAttribution): string =>
  models.length > 0
    ? `Models this run used: ${models.join(' · ')} (the run USED them; counts overlap)`
    : 'This run recorded no models';

/** How many facts each reading produced; one that two readings produced counts for both. */
export function readingTally(attributions: Iterable<FactAttribution>): { name: string; count: number }[] {
  const readings = [...attributions].flatMap(({ strength, readings }) => (strength === 'direct' ? readings : []));
  return [...groupBy(readings, attributionLabel)]
    .map(([name, { length }]) => ({ name, count: length }))
    .sort((one, other) => inNameOrder(one.name, other.name));
}

/** The two events of a disclosure: where a fact is put before the reader or a character, and where it is understood. */
export const KIND_LABEL = { exposed: 'on the page', recognized: 'landed' } as const;
