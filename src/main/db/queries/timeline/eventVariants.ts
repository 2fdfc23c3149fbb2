import * as links from '../records/variants/entityVariants';

/** The links between versions of one scene. Their ids are plain references: a link outlives an event that is pruned. */
const KIND = 'event';

export const upsertEventVariantLink = (refA: string, refB: string, linkedBy: string): void =>
  links.upsertVariantLink(KIND, refA, refB, linkedBy);
export const deleteEventVariantLink = (refA: string, refB: string): void => links.deleteVariantLink(KIND, refA, refB);
export const listEventVariantLinks = () => links.listVariantLinks(KIND);
export const listEventVariantLinksFor = (eventId: string): string[] => links.listVariantLinksFor(KIND, eventId);
export const countEventVariantLinks = (): number => links.countVariantLinks(KIND);
