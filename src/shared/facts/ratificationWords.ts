/*
 * Turns the state of the ratification queue into an opening filter and into the sentences shown
 * around it. A link's two parameters become a `QueueQuestion`, which carries one filter for facts
 * and one for subjects, while its view says which of them applies. `emptyQueueNote` reads that
 * same question back to explain an empty list. The other functions stand alone: they take counts
 * or a row, look words up in constant tables and keep no state.
 */
import { fieldLabel } from '../history/fieldLabels';
import { withLabel } from '../history/savedValues';
import type { FactOrigin } from '../types/facts/bible';
import type { MigrationCanonOffer, RatificationFilter, RatificationQueue, RatificationRow } from '../types/facts/facts';
import type { SubjectQueueFilter } from '../types/facts/subjectQueue';
import { ORIGIN_STYLE } from './provenanceWords';

export type QueueView = 'facts' | 'subjects';
export type CanonState = NonNullable<RatificationFilter['canonState']>;

export interface QueueQuestion {
  view: QueueView;
  facts: RatificationFilter;
  subjects: SubjectQueueFilter;
}

/** What a link asks the queue to open on. Proposals are listed whether ratified or not: both wait to be accepted. */
export function openingQuestion(rows: string | null, askedState: string | null): QueueQuestion {
  // Text from a link can be anything, so it is matched against the three known states. Null or an
  // unknown word gives undefined, which the facts filter passes on as it is and the subjects
  // filter turns into 'all'.
  const canonState = (['all', 'proposal', 'canon'] as const).find((state) => state === askedState);
  return {
    view: rows === 'subjects' ? 'subjects' : 'facts',
    facts: { ratifiedState: canonState === 'proposal' ? 'all' : 'unratified', canonState },
    subjects: { canonState: canonState ?? 'all' },
  };
}

/** The facts that are in canon by default only, together with those of their like that a person has put there. */
export const MIGRATION_FILTER: RatificationFilter = {
  origin: 'inferred',
  canonState: 'canon',
  ratifiedState: 'unratified',
  support: 'no-citation',
};

export const ORIGINS = Object.keys(ORIGIN_STYLE) as FactOrigin[];
export const originWord = (origin: FactOrigin): string => ORIGIN_STYLE[origin].label.toLowerCase();

const SET_ASIDE_WORDS: Record<string, string> = {
  relationship: 'about a removed tie',
  skill: 'about a removed skill',
  character: 'about a removed character',
  location: 'about a removed Location',
  prop: 'about a removed prop',
  secret: 'about a removed secret',
  story_arc: 'about a removed arc',
  lexicon: 'about a removed Lexicon term',
};

export function setAsideHint({ byKind }: RatificationQueue['setAside']): string {
  // A kind that has no words here is shown by its raw key, so its count is not lost: { skill: 2,
  // plot: 1 } reads "2 about a removed skill, 1 plot".
  const kinds = Object.entries(byKind).map(([kind, n]) => `${n.toLocaleString()} ${SET_ASIDE_WORDS[kind] ?? kind}`);
  return `Kept, not listed: ${kinds.join(', ')}. Adding the tie or skill back, or bringing the record back, lists them again.`;
}

const NO_PROPOSALS: Record<QueueView, string> = {
  facts:
    'Proposals arrive when you read something an AI wrote into your bible — from Writing Runs, or by importing a file and saying an AI wrote it.',
  subjects:
    'Subjects arrive as proposals when a reading of your material brings a new person, place or thing into being. Everything already in your world counts as yours — nothing here is waiting on you.',
};

export function emptyQueueNote(question: QueueQuestion): [headline: string, advice: string] {
  const { view, facts } = question;
  // The view's name is also the key of its filter, so each list is judged by its own `canonState`.
  if (question[view].canonState === 'proposal') return ['No proposals here.', NO_PROPOSALS[view]];
  // A `ratifiedState` left out counts as 'unratified'. Subjects have no such state and get the
  // broader advice.
  const isWorkedOff = view === 'facts' && (facts.ratifiedState ?? 'unratified') === 'unratified';
  return [
    'Nothing matches this filter.',
    isWorkedOff ? 'No provisional facts are awaiting ratification here.' : 'Try a broader filter.',
  ];
}

export function migrationConsequences({ briefVisibleCount, subjectsEmptied }: MigrationCanonOffer): string {
  const brief =
    briefVisibleCount > 0
      ? `${briefVisibleCount.toLocaleString()} of them are inputs to the writing brief and would stop being offered to the AI.`
      : 'none of them are inputs to the writing brief.';
  // The sentence brings its own leading space, so none is left over when it is absent.
  const emptied =
    subjectsEmptied > 0
      ? ` ${subjectsEmptied.toLocaleString()} character/location/prop would be left with no facts at all in the brief — only a name.`
      : '';
  return `If you take them out of canon: ${brief}${emptied} Reversible: Undo restores exactly what changed.`;
}

/** A ruling is written whole or not at all. */
export const unchangedBecause = (why: string): string => `Nothing was changed: ${why}`;

export function acceptanceNotice(row: RatificationRow, superseded: string): string {
  const { subjectKind, subjectRef, field, assertedValue } = row;
  const accepted = `Accepted: ${subjectRef}'s ${fieldLabel(subjectKind, field).toLowerCase()}`;
  // Labels are for display only. The tests below compare the raw texts, so two values that happen
  // to read alike still count as a replacement.
  const [valueBefore, value] = [superseded, assertedValue].map((one) => withLabel(field, one));
  if (superseded === '') return `${accepted} was empty and is now "${value}".`;
  // A record that held this very value has had nothing replaced, and the archive has nothing of it.
  if (superseded === assertedValue) return `${accepted} is now "${value}".`;
  return `${accepted} is now "${value}". The previous value ("${valueBefore}") is in the retcon archive.`;
}
