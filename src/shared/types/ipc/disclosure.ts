import type { MembershipConversionReport, ProseAnchorReport } from '../disclosure/anchoring';
import type {
  ArrangementListing,
  AsOfOptions,
  AsOfView,
  AssembledDisclosures,
  CutoffOffering,
  DisclosureClaim,
  DisclosureEvent,
  DisclosurePosition,
  ExposureAudit,
  LinkDisclosureEvent,
  TwoReadingsView,
  VariantPair,
} from '../disclosure/disclosure';
import type { GraphAsOfView, TimelineAsOfView, TimelineToldOrder } from '../disclosure/storyAsOf';
import { channel } from './channel';

interface Subject {
  subjectKind: string;
  subjectRef: string;
}

/** An absent arrangement is no order at all, null the book's default one. An order that is refused fails the request. */
type InOrder = [bookId?: string | null, arrangementId?: string | null];

interface SubjectAsOf extends Subject {
  cutoff: DisclosurePosition;
  bookId?: string | null;
  arrangementId?: string | null;
}

type Filters = Omit<AsOfOptions, 'order'> | null;

export const DISCLOSURE_CHANNELS = {
  'disclosure:assemble': channel<(subject: Subject) => AssembledDisclosures>()(),
  'disclosure:set': channel<(claim: DisclosureClaim & { factId: string }) => DisclosureEvent>()(),
  'disclosure:setLinkDisclosure': channel<(claim: DisclosureClaim & VariantPair) => LinkDisclosureEvent>()(),
  'disclosure:clearLinkDisclosure':
    channel<(link: VariantPair & Pick<DisclosureClaim, 'knower' | 'eventKind'>) => boolean>()(),
  'disclosure:linkDisclosures': channel<(kind: string, refA: string, refB: string) => LinkDisclosureEvent[]>()(),
  'disclosure:convertMembership': channel<() => MembershipConversionReport>()(),
  'disclosure:anchorProse': channel<() => ProseAnchorReport>()({ write: 'series' }),

  'disclosure:cutoffs': channel<(bookId: string, arrangementId?: string | null) => CutoffOffering>()(),
  'disclosure:arrangements': channel<(bookId: string) => ArrangementListing[]>()(),

  'disclosure:asOf': channel<(request: SubjectAsOf & { options?: Filters }) => AsOfView>()(),
  /** "chapter 11; until then: Mr. Hollis", or null where the reader at the cut-off knows the name. */
  'disclosure:laterName': channel<(request: Omit<SubjectAsOf, 'subjectKind'>) => string | null>()(),
  /** What a reader at the cut-off calls the characters whose name comes later, by that name. */
  'disclosure:knownNames': channel<(cutoff: DisclosurePosition, ...order: InOrder) => Record<string, string>>()(),
  'disclosure:twoReadings': channel<(request: SubjectAsOf) => TwoReadingsView>()(),
  'disclosure:timelineAsOf': channel<(cutoff: DisclosurePosition, ...order: InOrder) => TimelineAsOfView>()(),
  'disclosure:timelineToldOrder': channel<(...order: InOrder) => TimelineToldOrder>()(),
  'disclosure:graphAsOf':
    channel<(cutoff: DisclosurePosition, options?: Filters, ...order: InOrder) => GraphAsOfView>()(),
  'disclosure:exposureAudit': channel<(...order: InOrder) => ExposureAudit>()(),
};
