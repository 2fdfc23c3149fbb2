import { isAuthoredEvent, type StoryEvent } from '../../../../shared/types/timeline/timeline';
import { sha256 } from '../../../files/sha256';

export const slug = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '') || 'untitled';

export interface IdParts {
  idStem: string;
  idEnding?: string;
  /** The name that the id is made of. */
  occurredRef: string;
}

const nameKey = (name: string): string => name.toLowerCase();
const lettersOf = (name: string): string => nameKey(name).replace(/[^\p{L}\p{N}]+/gu, '');

const plainId = ({ idStem, idEnding = '' }: IdParts): string => idStem + idEnding;

const hashedId = ({ idStem, idEnding = '', occurredRef }: IdParts): string =>
  `${idStem}-${sha256(nameKey(occurredRef)).slice(0, 8)}${idEnding}`;

const escalationKey = (arc: string, idEnding: string): string => `${nameKey(arc)}\0${idEnding}`;

/** The events of an arc follow its rename, and keep the ids that its earlier name gave them. */
const escalationIds = (stored: Iterable<StoryEvent>): Map<string, string> =>
  new Map(
    [...stored]
      .filter(({ id, occurredKind }) => occurredKind === 'arc' && !isAuthoredEvent(id))
      .map(({ id, occurredRef }) => [escalationKey(occurredRef ?? '', id.slice(id.lastIndexOf(':'))), id]),
  );

/**
 * A slug keeps only a to z and digits, so all names in another script have the same one. Of names that differ by more
 * than letter case one has the plain id and the others a hash after it. Dates and waypoints hang on an id, so a name
 * keeps the one it has, and the event of a name that is gone passes only to a name with the same letters.
 */
export function eventIdResolver(
  sources: readonly IdParts[],
  stored: ReadonlyMap<string, StoryEvent>,
): (source: IdParts) => string {
  const storedName = (id: string) => stored.get(id)?.occurredRef ?? null;
  const holders = new Map<string, string>();
  for (const source of sources) {
    const [id, key] = [plainId(source), nameKey(source.occurredRef)];
    if (storedName(id)?.toLowerCase() === key) holders.set(id, key);
  }
  for (const source of sources) {
    const id = plainId(source);
    if (holders.has(id)) continue;
    const former = storedName(id);
    const isFree = former === null || lettersOf(former) === lettersOf(source.occurredRef);
    if (isFree && !stored.has(hashedId(source))) holders.set(id, nameKey(source.occurredRef));
  }
  const escalations = escalationIds(stored.values());
  const keptId = ({ occurredRef, idEnding }: IdParts) =>
    idEnding && escalations.get(escalationKey(occurredRef, idEnding));
  const kept = new Set(sources.map(keptId));

  function newId(source: IdParts): string {
    const id = holders.get(plainId(source)) === nameKey(source.occurredRef) ? plainId(source) : hashedId(source);
    return kept.has(id) ? newId({ ...source, idStem: `${source.idStem}+` }) : id;
  }
  return (source) => keptId(source) || newId(source);
}
