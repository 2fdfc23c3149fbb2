/** How large a character is drawn in the story graph. A score runs from 0 to 1; null is "nothing to go by". */

export const WEIGHT_BASES = ['role', 'mentions', 'uniform'] as const;
export type WeightBasis = (typeof WEIGHT_BASES)[number];

export const BASIS_LABELS: Record<WeightBasis, string> = {
  role: 'declared role',
  mentions: 'mention count',
  uniform: 'uniform size',
};

/** From the lightest to the heaviest. */
export const ROLE_BANDS = [
  'minor',
  'secondary',
  'supporting',
  'narrator',
  'antagonist',
  'primary',
  'protagonist',
] as const;
export type RoleBand = (typeof ROLE_BANDS)[number];

/** Whole words: "primarily" and "minority" name no band. */
export const BAND_PATTERNS: readonly [RoleBand, RegExp][] = [
  ['protagonist', /\bprotagonists?\b/i],
  ['antagonist', /\bantagonists?\b/i],
  ['narrator', /\bnarrators?\b/i],
  ['supporting', /\bsupporting\b/i],
  ['minor', /\bminor\b/i],
  ['primary', /\bprimary\b/i],
  ['secondary', /\bsecondary\b/i],
];

export const UNIFORM_SCORE = 0.5;
export const WEIGHT_SIZE_MIN_FACTOR = 1;
export const WEIGHT_SIZE_MAX_FACTOR = 1.6;
export const WEIGHT_SIZE_UNRANKED_FACTOR = WEIGHT_SIZE_MIN_FACTOR;

/** The band that the author's words for a role name first. */
export function normaliseRole(role: string | null | undefined): RoleBand | null {
  const [first] = BAND_PATTERNS.map(([band, pattern]) => ({ band, at: (role ?? '').search(pattern) }))
    .filter(({ at }) => at >= 0)
    .sort((one, other) => one.at - other.at);
  return first?.band ?? null;
}

export const bandScore = (band: RoleBand): number => ROLE_BANDS.indexOf(band) / (ROLE_BANDS.length - 1);

const isPositive = (count: number): boolean => Number.isFinite(count) && count > 0;

/** Logarithmic: beside a hero who is in every scene, all the others would be of one size otherwise. */
export function mentionScore(mentions: number, maxMentions: number): number | null {
  if (!isPositive(mentions) || !isPositive(maxMentions)) return null;
  return Math.min(1, Math.log1p(mentions) / Math.log1p(maxMentions));
}

export const weightScale = (inputs: readonly { mentions: number }[]): { maxMentions: number } => ({
  maxMentions: inputs.reduce((most, { mentions }) => (isPositive(mentions) ? Math.max(most, mentions) : most), 0),
});

export function weightSizeFactor(score: number | null): number {
  if (score === null || !Number.isFinite(score)) return WEIGHT_SIZE_UNRANKED_FACTOR;
  return WEIGHT_SIZE_MIN_FACTOR + Math.min(1, Math.max(0, score)) * (WEIGHT_SIZE_MAX_FACTOR - WEIGHT_SIZE_MIN_FACTOR);
}
