import { groupBy } from '../common/groupBy';
import type { ScenePresenceRow } from '../types/records/scene';
import type { EventParticipant } from '../types/timeline/timeline';

/** Tells which character a scene means by a name. */
export type NameReader = (name: string) => string;

/** The characters in a scene. One is only named there if that goes for each of the names by which the scene lists it. */
export function castOfScene(
  { participants, mentioned }: Pick<ScenePresenceRow, 'participants' | 'mentioned'>,
  nameOf: NameReader,
): { name: string; namedOnly: boolean }[] {
  const namedOnly = new Set(mentioned.map((name) => name.trim()));
  const listed = participants.map((name) => name.trim()).filter((name) => name !== '');
  return Array.from(groupBy(listed, nameOf), ([name, calls]) => ({
    name,
    namedOnly: calls.every((call) => namedOnly.has(call)),
  }));
}

/** An entity is present at a scene once, whatever its role: this tells one from another. */
export const participantKey = ({ entityKind, entityRef }: Pick<EventParticipant, 'entityKind' | 'entityRef'>): string =>
  `${entityKind}:${entityRef}`;
