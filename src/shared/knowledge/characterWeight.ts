/*
 * Turns what is known of each character into a score, a drawing factor and words that explain
 * them. weighCharacters first finds the highest mention count among the nodes it is given, then
 * reads each character by the chosen basis; weightSizeFactor makes a score into a multiplier, and
 * the coverage functions count who got one. A null score stays distinct from 0 throughout: both
 * draw at the smallest factor, but only null is reported as unweighed.
 */
import { counted } from '../common/counted';
import type { WholeGraphNode } from '../types/knowledge/graphView';

/** How large a character is drawn in the story graph. A score runs from 0 to 1; null is "nothing to go by". */

export const WEIGHT_BASES = ['role', 'mentions', 'uniform'] as const;
export type WeightBasis = (typeof WEIGHT_BASES)[number];

/**
 * These words are set inside sentences, as in "Sized by mention count" or "No declared role to
 * size by", hence the lower case.
 */
export const BASIS_LABELS: Record<WeightBasis, string> = {
  role: 'declared role',
  mentions: 'mention count',
  uniform: 'uniform size',
};

/** From the lightest to the heaviest. */
const ROLE_BANDS = ['minor', 'secondary', 'supporting', 'narrator', 'antagonist', 'primary', 'protagonist'] as const;
/**
 * The order of ROLE_BANDS is the scoring; that of BAND_PATTERNS decides nothing, since no two of
 * its words can start at one place.
 */
export type RoleBand = (typeof ROLE_BANDS)[number];

/** Whole words: "primarily" and "minority" name no band. */
const BAND_PATTERNS: readonly [RoleBand, RegExp][] = [
  ['protagonist', /\bprotagonists?\b/i],
  ['antagonist', /\bantagonists?\b/i],
  ['narrator', /\bnarrators?\b/i],
  ['supporting', /\bsupporting\b/i],
  ['minor', /\bminor\b/i],
  ['primary', /\bprimary\b/i],
  ['secondary', /\bsecondary\b/i],
];

/**
 * Gives a factor of 1.3, halfway between the two ends: 1 + 0.5 × 0.6.
 */
const UNIFORM_SCORE = 0.5;
const WEIGHT_SIZE_MIN_FACTOR = 1;
export const WEIGHT_SIZE_MAX_FACTOR = 1.6;
const WEIGHT_SIZE_UNRANKED_FACTOR = WEIGHT_SIZE_MIN_FACTOR;

/** The band that the author's words for a role name first. */
export function normaliseRole(role: string | null | undefined): RoleBand | null {
  // A pattern that isn't found gives -1 and must go before the sort, or it would come first.
  // "Secondary antagonist" has secondary at 0 and antagonist at 10, so it reads as secondary.
  const [first] = BAND_PATTERNS.map(([band, pattern]) => ({ band, at: (role ?? '').search(pattern) }))
    .filter(({ at }) => at >= 0)
    .sort((one, other) => one.at - other.at);
  return first?.band ?? null;
}

/**
 * Evenly spaced by position: minor is 0, narrator 3/6 = 0.5, protagonist 1. A band put in between
 * moves the scores of its neighbours.
 */
export const bandScore = (band: RoleBand): number => ROLE_BANDS.indexOf(band) / (ROLE_BANDS.length - 1);

const isPositive = (count: number): boolean => Number.isFinite(count) && count > 0;

/** Logarithmic: beside a hero who is in every scene, all the others would be of one size otherwise. */
export function mentionScore(mentions: number, maxMentions: number): number | null {
  if (!isPositive(mentions) || !isPositive(maxMentions)) return null;
  // With 9 mentions against a highest of 99 this is log 10 / log 100 = 0.5, where a plain share
  // would be 0.09. The cap holds for a count above the given highest.
  return Math.min(1, Math.log1p(mentions) / Math.log1p(maxMentions));
}

/**
 * Stays 0 when nobody has a usable count, and mentionScore then answers null instead of dividing
 * by log1p(0), which is 0.
 */
export const weightScale = (inputs: readonly { mentions: number }[]): { maxMentions: number } => ({
  maxMentions: inputs.reduce((most, { mentions }) => (isPositive(mentions) ? Math.max(most, mentions) : most), 0),
});

export function weightSizeFactor(score: number | null): number {
  // NaN has to be caught here, because Math.min and Math.max would pass it on into the size.
  if (score === null || !Number.isFinite(score)) return WEIGHT_SIZE_UNRANKED_FACTOR;
  return WEIGHT_SIZE_MIN_FACTOR + Math.min(1, Math.max(0, score)) * (WEIGHT_SIZE_MAX_FACTOR - WEIGHT_SIZE_MIN_FACTOR);
}

type WeightInputs = NonNullable<WholeGraphNode['weightInputs']>;
type WeightScale = ReturnType<typeof weightScale>;

export interface WeightReading {
  score: number | null;
  /** Only by role. */
  band: RoleBand | null;
  basis: WeightBasis;
  rawRole: string;
}

function characterWeight(inputs: WeightInputs, basis: WeightBasis, scale: WeightScale): WeightReading {
  const reading = { band: null, basis, rawRole: inputs.rawRole.trim() };
  if (basis === 'uniform') return { ...reading, score: UNIFORM_SCORE };
  if (basis === 'mentions') return { ...reading, score: mentionScore(inputs.mentions, scale.maxMentions) };
  const band = normaliseRole(reading.rawRole);
  // The && passes null on for an unread role. A band is a non-empty string, so minor still gets
  // its score of 0.
  return { ...reading, band, score: band && bandScore(band) };
}

type WeighedNode = Pick<WholeGraphNode, 'id' | 'weightInputs'>;

/** The reading of every character, by the id of its node. */
export function weighCharacters(nodes: readonly WeighedNode[], basis: WeightBasis): Map<string, WeightReading> {
  const characters = nodes.flatMap(({ id, weightInputs }) => (weightInputs ? [{ id, ...weightInputs }] : []));
  // Relative to the nodes passed in: leave out the most mentioned character and the mention scores
  // of the others rise.
  const scale = weightScale(characters);
  // Ids must be unique, as a later reading replaces an earlier one under the same id and
  // weightCoverage counts by this map.
  return new Map(characters.map((character) => [character.id, characterWeight(character, basis, scale)]));
}

export interface WeightCoverage {
  weighed: number;
  unweighedCharacters: number;
  nonCharacters: number;
}

export function weightCoverage(nodes: readonly WeighedNode[], basis: WeightBasis): WeightCoverage {
  const readings = [...weighCharacters(nodes, basis).values()];
  // Compared with null, not tested for truth: a minor character scores 0 and is weighed.
  const weighed = readings.filter(({ score }) => score !== null).length;
  return { weighed, unweighedCharacters: readings.length - weighed, nonCharacters: nodes.length - readings.length };
}

export function weightCoverageSentence(coverage: WeightCoverage, basis: WeightBasis): string | null {
  const { weighed, unweighedCharacters, nonCharacters } = coverage;
  const characters = weighed + unweighedCharacters;
  const otherNodes = counted(nonCharacters, 'node');
  if (characters + nonCharacters === 0) return null;
  if (characters === 0) {
    return `No characters are drawn, so ${BASIS_LABELS[basis]} sizes nothing here — ${otherNodes} of other kinds are on screen.`;
  }
  if (basis === 'uniform') {
    return `No ranking applied — every character draws the same size. ${counted(characters, 'character')} and ${counted(nonCharacters, 'other node')} on screen; choose a Node size basis to weigh them.`;
  }
  return `Sized by ${BASIS_LABELS[basis]}: ${weighed} of ${counted(characters, 'character')} weighed, ${unweighedCharacters} with nothing to weigh, ${otherNodes} that are not characters and carry no size.`;
}

/** Why one character is drawn as large as it is. */
export function sizeLine({ score, band, basis, rawRole }: WeightReading, mentions: number): string {
  const role = (lead: string): string => (rawRole ? `${lead} "${rawRole}"` : '');
  if (score === null) return `No ${BASIS_LABELS[basis]} to size by${role(' — role reads')}`;
  if (basis === 'mentions') return `${mentions} mentions${role(' · role')}`;
  if (basis === 'uniform') return 'Uniform size — no ranking applied';
  // The author's words are added only where they say more than the band: "Protagonist" adds
  // nothing, "secondary antagonist" is quoted after "secondary by declared role".
  return `${band} by declared role${rawRole.toLowerCase() === band ? '' : role(' — author wrote')}`;
}
