import { SUBJECT_IDENTITY_SHAPE } from '../../../../shared/facts/bibleFields';

/** A file from a later version may hold kinds that this one doesn't know. */
const SHAPES = new Map<string, string>(Object.entries(SUBJECT_IDENTITY_SHAPE));

export const isKnownSubjectKind = (kind: string): boolean => SHAPES.has(kind);

/** Only a name that the book uses can come out the same twice; a title that a model coined measures its phrasing. */
export const isScoredSubjectKind = (kind: string): boolean => SHAPES.get(kind) === 'name';

/** One rule for the count of subjects and for its noise floor. SQL's `lower` would fold ASCII only. */
const subjectKey = (kind: string, ref: string): string => JSON.stringify([kind, ref.trim().toLowerCase()]);

export const subjectsOf = (facts: readonly { kind: string; ref: string }[]): Set<string> =>
  new Set(facts.map(({ kind, ref }) => subjectKey(kind, ref)));

export const namedSubjectsOf = (facts: readonly { kind: string; ref: string }[]): Set<string> =>
  subjectsOf(facts.filter(({ kind }) => isScoredSubjectKind(kind)));
