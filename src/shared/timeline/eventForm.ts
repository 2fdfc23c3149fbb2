import { charactersNotInBible } from '../map/movement/moverStops';
import type { AuthoredEventInput, EventPatch } from '../types/timeline/eventAuthoring';
import {
  type AnchorKind,
  type AnchorSetter,
  type EventParticipant,
  isAuthoredEvent,
  PLACEMENT_OCCURRED_KIND,
  type StoryEvent,
} from '../types/timeline/timeline';
import type { SceneOption } from './storyEvents';
import { parseAnchor } from './timeAnchors';

/** A derivation writes the rest of its own events anew. */
export const KEPT_BY_DERIVATION = 'The date, duration and reveal chapter that you set stay.';

/** An event as the author types it. An empty text stands for none. */
export interface EventForm {
  title: string;
  description: string;
  seqIndex: number | null;
  timeAnchor: string;
  anchorKind: AnchorKind | '';
  duration: string;
  uncertain: boolean;
  participants: EventParticipant[];
  scene: string;
}

export type ValidEventForm = EventForm & { seqIndex: number };

/** What a drag, a stop or a finding on a map has filled in already. */
export interface EventDraft {
  title?: string;
  participants?: readonly EventParticipant[];
}

export const formFrom = (event: StoryEvent): EventForm => ({
  title: event.title,
  description: event.description,
  seqIndex: event.seqIndex,
  timeAnchor: event.timeAnchor ?? '',
  anchorKind: event.anchorKind ?? '',
  duration: event.duration ?? '',
  uncertain: event.uncertain,
  participants: [...event.participants],
  scene: event.occurredKind === PLACEMENT_OCCURRED_KIND ? (event.occurredRef ?? '') : '',
});

export const blankForm = (seqIndexHint: number, scene?: SceneOption): EventForm => ({
  title: '',
  description: '',
  seqIndex: scene?.seqIndex ?? seqIndexHint,
  timeAnchor: '',
  anchorKind: '',
  duration: '',
  uncertain: true,
  participants: [],
  scene: scene?.ref ?? '',
});

export const withDraft = (form: EventForm, draft: EventDraft | null | undefined): EventForm => ({
  ...form,
  title: draft?.title ?? form.title,
  participants: [...(draft?.participants ?? form.participants)],
});

/** What a newly typed anchor changes. A date counts in no audit and no order unless its kind says that it is one. */
export function anchorTyped(timeAnchor: string): Partial<EventForm> {
  if (parseAnchor(timeAnchor) !== null) return { timeAnchor, anchorKind: 'absolute_date' };
  return timeAnchor.trim() === '' ? { timeAnchor, anchorKind: '' } : { timeAnchor };
}

export const isValidForm = (form: EventForm): form is ValidEventForm =>
  form.title.trim() !== '' && Number.isFinite(form.seqIndex);

export function isDateTouched(form: EventForm, event: StoryEvent): boolean {
  const storedForm = formFrom(event);
  return form.timeAnchor !== storedForm.timeAnchor || form.anchorKind !== storedForm.anchorKind;
}

const orNull = (text: string): string | null => text.trim() || null;

export const createInputOf = (form: ValidEventForm): AuthoredEventInput => ({
  ...form,
  title: form.title.trim(),
  timeAnchor: orNull(form.timeAnchor),
  anchorKind: form.anchorKind || null,
  duration: orNull(form.duration),
  scene: form.scene || null,
});

/** A date that is sent becomes the author's, and a scene that is sent has to exist: both go only when she changed them. */
export function patchOf(form: ValidEventForm, event: StoryEvent): EventPatch {
  const { timeAnchor, anchorKind, scene, ...always } = createInputOf(form);
  const isMoved = isAuthoredEvent(event.id) && form.scene !== formFrom(event).scene;
  return { ...always, ...(isDateTouched(form, event) && { timeAnchor, anchorKind }), ...(isMoved && { scene }) };
}

/** The characters that a save adds to the bible. One that the stored event has already is left as it is. */
export function charactersToMint(
  participants: readonly EventParticipant[],
  bibleCharacters: readonly string[],
  event: StoryEvent | null | undefined,
): string[] {
  const namesBefore = new Set(charactersNotInBible(event?.participants ?? [], bibleCharacters));
  return charactersNotInBible(participants, bibleCharacters).filter((name) => !namesBefore.has(name));
}

export function anchorSetByWords(setBy: AnchorSetter | null, anchorKind: AnchorKind | null): string | null {
  if (setBy === 'author') return 'Set by you. The clock never changes it.';
  if (setBy === 'clock') return 'Read from the prose by the clock. A re-clock can change or remove it.';
  if (anchorKind === 'solved_date') return 'Worked out by the voyage solver.';
  return anchorKind === 'absolute_date' ? 'Set before Taleweft recorded who sets a date.' : null;
}
