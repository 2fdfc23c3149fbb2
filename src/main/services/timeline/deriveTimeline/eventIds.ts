import { DERIVED_EVENT_PREFIX, type StoryEvent } from '../../../../shared/types/timeline/timeline';
import { sha256 } from '../../../files/sha256';

export const slug = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '') || 'untitled';

export interface IdParts {
  idStem: string;
  /** Of a point of an arc: its place in the arc's list. */
  idEnding?: string;
  /** The name that the id is made of. */
  occurredRef: string;
  description: string;
}

export const nameKey = (name: string): string => name.toLowerCase();
const lettersOf = (name: string): string => nameKey(name).replace(/[^\p{L}\p{N}]+/gu, '');

const hashedId = ({ idStem, occurredRef }: IdParts): string => `${idStem}-${sha256(nameKey(occurredRef)).slice(0, 8)}`;

/** What a derived event is of, and its name: "derived:sceneprofile:storm" is of a scene profile. */
const ownerKey = (id: string, name: string): string =>
  id.slice(0, id.indexOf(':', DERIVED_EVENT_PREFIX.length) + 1) + nameKey(name);

/**
 * A slug keeps only a to z and digits, so all names in another script have the same one. Of names that differ by more
 * than letter case one has the plain id and the others a hash after it. Dates and waypoints hang on an id, so a name
 * keeps the one it has, also where a readable file has renamed the scene and its event alike, and the event of a name
 * that is gone passes only to a name with the same letters.
 */
export function eventIdResolver(
  sources: readonly IdParts[],
  rowById: ReadonlyMap<string, StoryEvent>,
): (source: IdParts) => string {
  const storedName = (id: string) => rowById.get(id)?.occurredRef ?? null;
  const ownIds = new Map(
    Array.from(rowById.values(), ({ id, occurredRef }) => [ownerKey(id, occurredRef ?? ''), id] as const),
  );
  const ownId = ({ idStem, occurredRef }: IdParts) => ownIds.get(ownerKey(idStem, occurredRef));
  const holders = new Map<string, string>();
  for (const { idStem, occurredRef } of sources) {
    if (storedName(idStem)?.toLowerCase() === nameKey(occurredRef)) holders.set(idStem, nameKey(occurredRef));
  }
  for (const source of sources) {
    const { idStem, occurredRef } = source;
    if (holders.has(idStem) || ownId(source)) continue;
    const former = storedName(idStem);
    const isFree = former === null || lettersOf(former) === lettersOf(occurredRef);
    if (isFree) holders.set(idStem, nameKey(occurredRef));
  }
  return (source) =>
    holders.get(source.idStem) === nameKey(source.occurredRef) ? source.idStem : (ownId(source) ?? hashedId(source));
}
