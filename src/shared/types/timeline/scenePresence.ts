export const PRESENCES = ['present', 'named-only', 'cannot-tell'] as const;

export interface PresenceAnswer {
  name: string;
  presence: (typeof PRESENCES)[number];
  /** Where the text puts somebody who is only named, and the words that do so. */
  elsewhere: string;
  quote: string;
  reason: string;
}

export interface PresenceScene {
  name: string;
  synopsis: string;
  setting: string;
  participants: string[];
  spanText: string;
}

export type PresenceRefusal = 'quote-missing' | 'no-elsewhere' | 'quote-too-short' | 'quote-not-in-span';

export interface KeptName {
  name: string;
  why: 'no-answer' | 'conflicting-answers' | 'present' | 'cannot-tell' | PresenceRefusal;
  /** What the model gave for a "named-only" that wasn't accepted. */
  refused?: Pick<PresenceAnswer, 'elsewhere' | 'quote'>;
}

export interface PresenceVerdict {
  /** The listed names that are accepted as only named. */
  mentioned: string[];
  moved: Omit<PresenceAnswer, 'presence'>[];
  kept: KeptName[];
  /** Names that the model answered for and the scene doesn't list. */
  ignored: string[];
}
