import { counted } from '../common/counted';
import type { TriageEntry, TriageKind } from '../types/identity/nameTriage';
import { DISOWN_WORDS, SUBJECT_NOUN } from './identityWords';

/** What the name triage says of the names that it lists. */

/** `noun` and `many` speak of records, `being` and `beings` of what a record stands for. */
export function triageWords(kind: TriageKind) {
  const { real: someone, many: beings } = DISOWN_WORDS[kind];
  const noun = SUBJECT_NOUN[kind];
  return { noun, many: `${noun}s`, someone, being: kind === 'character' ? 'person' : 'place', beings };
}

export function whyListed({ population }: TriageEntry, kind: TriageKind): string {
  const { noun, being } = triageWords(kind);
  return population === 'unrowed'
    ? `The story uses this name, but there is no ${noun} record for it.`
    : `A ${noun} record whose name may not be one ${being}.`;
}

export const namedIn = ({ stamps }: TriageEntry): string =>
  stamps > 0 ? `Named in ${counted(stamps, 'scene')}.` : 'No scene names it.';

export function shapeNote({ shape, inner, innerIsKnown }: TriageEntry, kind: TriageKind): string | null {
  if (!shape) return null;
  if (shape === 'comma-list') return 'Reads like several names run together.';
  if (shape === 'qualified') return `Ends in an aside — “${inner}” — which may be the extractor’s, not the story’s.`;
  return innerIsKnown
    ? `Ends in “${inner}”, which is itself a record you hold — a nickname, or two ${triageWords(kind).beings} in one record.`
    : `Ends in “${inner}”.`;
}

export function triageCountLine(entries: readonly TriageEntry[], kind: TriageKind): string {
  const records = entries.filter(({ population }) => population === 'row').length;
  const shaped = entries.filter(({ shape }) => shape).length;
  const parts = [
    `${entries.length.toLocaleString()} to sort out`,
    `${(entries.length - records).toLocaleString()} with no record`,
    `${records.toLocaleString()} ${records === 1 ? 'record' : 'records'} whose name may not be one ${triageWords(kind).being}`,
    `${shaped.toLocaleString()} where the spelling gives a hint`,
  ];
  return parts.join(' · ');
}
