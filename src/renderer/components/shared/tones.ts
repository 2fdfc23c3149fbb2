/** What a colour may say. It never stands alone: the words beside it say the same. */
export type Tone = 'muted' | 'accent' | 'success' | 'warning' | 'danger' | 'info' | 'nonCanon';

/** Sets the colour of the text; a tint or a rule takes it from there (`bg-current/10`, `border-current`). */
export const TONE_TEXT: Record<Tone, string> = {
  muted: 'text-muted',
  accent: 'text-accent',
  success: 'text-success-text',
  warning: 'text-warning-text',
  danger: 'text-danger-text',
  info: 'text-info-text',
  nonCanon: 'text-special-text',
};
