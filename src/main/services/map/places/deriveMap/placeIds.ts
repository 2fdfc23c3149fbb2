import { norm } from '../../../../../shared/map/movement/presenceLadder';
import type { MapPlace } from '../../../../../shared/types/map/map';
import { DERIVED_PREFIX } from '../../../../../shared/types/map/places';
import { sha256 } from '../../../../files/sha256';

export const isDerived = ({ id }: Pick<MapPlace, 'id'>): boolean => id.startsWith(DERIVED_PREFIX);

export interface DerivedIds {
  plain: string;
  /** With a hash of the name, for a name whose plain id is another's, or could be. */
  full: string;
  /** Whether the plain id says which name is meant: that of "Москва" is also that of "東京". */
  isTelling: boolean;
}

export function derivedIdsOf(name: string, prefix: string = DERIVED_PREFIX): DerivedIds {
  const words = norm(name);
  const slug = words.replace(/[^a-z0-9]+/g, '-').replace(/^-|-$/g, '');
  const plain = `${prefix}place:${slug || 'untitled'}`;
  const hash = sha256(words).slice(0, 8);
  return { plain, full: `${plain}-${hash}`, isTelling: slug !== '' && !/(?![a-z0-9])[\p{L}\p{N}]/u.test(words) };
}

/** The id with which a place of this name returns to its position and to its points on the local maps. */
export function returnIdOf({ id, name }: MapPlace): string {
  const { plain, full, isTelling } = derivedIdsOf(name);
  return isTelling && id === plain ? plain : full;
}
