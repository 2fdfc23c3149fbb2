/** What the author can set about the look of the window, and how any stored value is forced into it. */

/** Per cent. One rem of the page is 16 px times the factor. */
export const TEXT_SCALES = [100, 115, 130, 150] as const;
export type TextScale = (typeof TEXT_SCALES)[number];
const DEFAULT_TEXT_SCALE: TextScale = 100;
export const TEXT_SCALE_BASE_PX = 16;

export const THEMES = ['dark', 'light'] as const;
export type Theme = (typeof THEMES)[number];
const DEFAULT_THEME: Theme = 'dark';

/** The colour of the page before it has drawn anything: the style sheet's own "bg". */
export const PAGE_GROUND: Record<Theme, `#${string}`> = { dark: '#192420', light: '#f3f6f2' };

/** What moves a map's playback on: one scene after the other, or the story's own clock. */
export const SWEEP_AXES = ['scene-order', 'story-time'] as const;
export type SweepAxis = (typeof SWEEP_AXES)[number];
export const DEFAULT_SWEEP_AXIS: SweepAxis = 'scene-order';

export const DEFAULT_NOTIFY_ON_FINISH = true;

export function coerceTextScale(raw: unknown): TextScale {
  const percent = typeof raw === 'string' && raw.trim() !== '' ? Number(raw) : raw;
  if (typeof percent !== 'number' || !Number.isFinite(percent)) return DEFAULT_TEXT_SCALE;
  // The scales rise, so the first of two equally near ones is the smaller.
  return TEXT_SCALES.reduce((nearest, scale) =>
    Math.abs(scale - percent) < Math.abs(nearest - percent) ? scale : nearest,
  );
}

const asWord = (raw: unknown): string => (typeof raw === 'string' ? raw.trim().toLowerCase() : '');

export const coerceTheme = (raw: unknown): Theme => THEMES.find((theme) => theme === asWord(raw)) ?? DEFAULT_THEME;

export const coerceSweepAxis = (raw: unknown): SweepAxis =>
  SWEEP_AXES.find((axis) => axis === asWord(raw)) ?? DEFAULT_SWEEP_AXIS;

export function coerceNotifyOnFinish(raw: unknown): boolean {
  if (typeof raw === 'boolean') return raw;
  const word = asWord(raw);
  if (word === 'true' || word === '1') return true;
  return word === 'false' || word === '0' ? false : DEFAULT_NOTIFY_ON_FINISH;
}
