import * as links from '../variants/entityVariants';

export { groupVariants } from '../variants/entityVariants';

/** The links between versions of characters. Those between faces of one person are of another axis. */
const AXIS = 'character';

export const upsertVariantLink = (refA: string, refB: string, linkedBy: string): void =>
  links.upsertVariantLink(AXIS, refA, refB, linkedBy);
export const deleteVariantLink = (refA: string, refB: string): void => links.deleteVariantLink(AXIS, refA, refB);
export const listVariantLinks = () => links.listVariantLinks(AXIS);
export const listVariantLinksFor = (name: string): string[] => links.listVariantLinksFor(AXIS, name);
export const countVariantLinks = (): number => links.countVariantLinks(AXIS);
