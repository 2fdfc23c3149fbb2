/*
 * Types the calls that read and edit story events, link their variants, drop places on the map and
 * dismiss audit findings. Most event edits answer with an `EventWriteResult`, while
 * `timeline:setReveal` and `timeline:unlinkVariant` answer with nothing. A map drop has two stages
 * with different inputs: the preview takes a `PlaceDropInput`, the commit a `PlaceDropCommit`.
 */
import type { AuditFindingKind, DismissalRequest, FindingDismissal } from '../audits/findingDismissal';
import type { RecordSave } from '../facts/history';
import type { PlaceDropCommit, PlaceDropInput, PlaceDropOutcome, PlaceDropPreview } from '../map/placeDrop';
import type {
  AuthoredEventInput,
  EventDeleteResult,
  EventEditReceipt,
  EventPatch,
  EventVariantAudit,
  EventVariantOptions,
  EventVariantResult,
  EventWriteResult,
} from '../timeline/eventAuthoring';
import type { EventParticipant, NamedOnlyMark, ParticipantKind, StoryEvent } from '../timeline/timeline';
import type { AssembledTimeline, ParticipantOptions } from '../timeline/timelineModel';
import { channel } from './channel';

/**
 * Stamping and unstamping share this signature, so the same three arguments that name a presence
 * also name it for the reverse call. The event's id and the entity's reference are both plain
 * strings: the compiler won't notice if they are swapped.
 */
type Stamp = (eventId: string, entityKind: ParticipantKind, entityRef: string) => EventWriteResult;
/**
 * Unlike `Stamp` it carries no participant kind, so a handler can't learn the kind from the
 * arguments.
 */
type Mark = (eventId: string, entityRef: string) => EventWriteResult;

/**
 * Here only `timeline:mintCharacters` and `map:commitDrop` pass `write: 'series'`; a new entry has
 * to decide on that option for itself. A dismissed finding is restored by kind and id together,
 * and the answer is a count, not the finding.
 */
export const TIMELINE_CHANNELS = {
  'timeline:assemble': channel<() => AssembledTimeline>()(),
  'timeline:getEvent': channel<(eventId: string) => StoryEvent | null>()(),
  'timeline:eventHistory': channel<(eventId: string) => RecordSave[]>()(),
  'timeline:participantOptions': channel<() => ParticipantOptions>()(),
  'timeline:listNamedOnly': channel<() => NamedOnlyMark[]>()(),

  'timeline:createEvent': channel<(input: AuthoredEventInput) => EventWriteResult>()(),
  'timeline:updateEvent': channel<(eventId: string, patch: EventPatch) => EventWriteResult>()(),
  'timeline:setParticipants': channel<(eventId: string, participants: EventParticipant[]) => EventWriteResult>()(),
  'timeline:setReveal': channel<(eventId: string, chapter: number | null) => void>()(),
  'timeline:deleteEvent': channel<(eventId: string) => EventDeleteResult>()(),
  'timeline:undoEdit': channel<(receipt: EventEditReceipt) => EventWriteResult>()(),
  'timeline:stampPresence': channel<Stamp>()(),
  'timeline:unstampPresence': channel<Stamp>()(),
  'timeline:markNamedOnly': channel<Mark>()(),
  'timeline:markPresent': channel<Mark>()(),
  'timeline:mintCharacters': channel<(names: string[]) => string[]>()({ write: 'series' }),

  'timeline:createVariant': channel<(sourceId: string, options?: EventVariantOptions) => EventVariantResult>()(),
  'timeline:listVariants': channel<(eventId: string) => string[]>()(),
  'timeline:unlinkVariant': channel<(eventId: string, otherId: string) => void>()(),
  'timeline:variantAudit': channel<() => EventVariantAudit>()(),
  'timeline:variantGroups': channel<() => string[][]>()(),

  'map:previewDrop': channel<(input: PlaceDropInput) => PlaceDropPreview>()(),
  'map:commitDrop': channel<(drop: PlaceDropCommit) => PlaceDropOutcome>()({ write: 'series' }),

  'audit:dismissFinding': channel<(ruling: DismissalRequest) => { ok: true }>()(),
  'audit:restoreFinding': channel<(kind: AuditFindingKind, findingId: string) => { removed: number }>()(),
  'audit:listDismissedFindings': channel<(kind: AuditFindingKind) => FindingDismissal[]>()(),
  'audit:countDismissedFindings': channel<(kind: AuditFindingKind) => { dismissed: number }>()(),
};
