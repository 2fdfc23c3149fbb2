import type { VariantLink } from '../records/variants';
import type { StoryEvent } from './timeline';

/** What the author does to the timeline by hand. */

type OptionalField =
  'description' | 'timeAnchor' | 'anchorKind' | 'duration' | 'uncertain' | 'revealChapter' | 'participants';
type Clearable = { [Field in OptionalField]?: StoryEvent[Field] | null };

/** A field that is left out keeps its value, and one given as null is cleared. */
export interface EventPatch extends Clearable, Partial<Pick<StoryEvent, 'title' | 'seqIndex'>> {
  /** The name of the scene on the timeline in which the event happens. */
  scene?: string | null;
}

export interface AuthoredEventInput extends EventPatch {
  id?: string | null;
  title: string;
  seqIndex: number;
}

export interface EventWriteResult {
  id: string;
  /** The next derivation may undo the change. */
  volatile: boolean;
}

export interface EventDeleteResult extends EventWriteResult {
  linksRemoved: number;
  /** Its place among events at the same position, which an undo gives back. */
  rank: number | null;
}

/** One edit as its undo needs it: the event as it was read before and after. The page keeps the stack of them. */
export interface EventEditReceipt {
  verb: 'create' | 'edit' | 'delete';
  eventId: string;
  before: StoryEvent | null;
  after: StoryEvent | null;
  linksRemoved?: number;
  rank?: number | null;
}

export interface EventVariantOptions {
  title?: string;
  variantLabel?: string;
  copyParticipants?: boolean;
}

export interface EventVariantResult {
  id: string;
  linkedTo: string;
  copiedParticipants: number;
}

/** A link that has outlived one of its events, or both. */
export interface OrphanVariantLink extends VariantLink {
  missing: 'a' | 'b' | 'both';
  survivingTitle: string;
}

export interface EventVariantAudit {
  linkCount: number;
  groupCount: number;
  orphans: OrphanVariantLink[];
}
