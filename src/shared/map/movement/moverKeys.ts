import type { MoverKind } from '../../types/map/movement';
import type { EventParticipant } from '../../types/timeline/timeline';

/** How the maps tell one mover from another. */

export interface MoverMember {
  key: string;
  entityKind: MoverKind;
  entityRef: string;
}

export const moverKeyOf = ({ entityKind, entityRef }: { entityKind: string; entityRef: string }): string =>
  `${entityKind}:${entityRef}`;

/** A name may hold colons of its own. */
export const moverMember = (key: string): MoverMember => ({
  key,
  entityKind: key.startsWith('item:') ? 'item' : 'character',
  entityRef: key.slice(key.indexOf(':') + 1),
});

export function moverParticipant(key: string): EventParticipant {
  const { entityKind, entityRef } = moverMember(key);
  return { entityKind, entityRef, role: null };
}
