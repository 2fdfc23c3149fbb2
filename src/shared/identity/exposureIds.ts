import { decodeStrings } from '../common/storedValues';
import type { DisclosureKnower, ExposureFindingKind } from '../types/disclosure/disclosure';

/**
 * The ids of the exposure audit's findings. One sorts its names and one holds a name as JSON, so under another name
 * they are built anew: with only a segment replaced, a dismissed finding would come back.
 */

export const pairFindingId = (kind: ExposureFindingKind, faces: [string, string]): string =>
  [kind, ...faces.toSorted()].join('|');

export const tripleKey = (factId: string, knower: Record<keyof DisclosureKnower, string>): string =>
  JSON.stringify([factId, knower.kind, knower.ref]);

export const tripleFindingId = (kind: ExposureFindingKind, key: string): string => `${kind}|${key}`;

/** The id under a character's kept name, or under the kept id of a fact; null for the id of another audit's finding. */
export function rebuildExposureId(findingId: string, losing: string, canonical: string): string | null {
  const [kind = ''] = findingId.split('|', 1);
  const key = findingId.slice(kind.length + 1);
  if (kind === 'link-unpositioned' || kind === 'face-before-link') {
    if (key.startsWith(`${losing}|`)) return pairFindingId(kind, [canonical, key.slice(losing.length + 1)]);
    if (key.endsWith(`|${losing}`)) return pairFindingId(kind, [canonical, key.slice(0, -losing.length - 1)]);
    return findingId;
  }
  if (kind !== 'recognized-unexposed' && kind !== 'recognized-before-exposed') return null;
  const [factId = '', knowerKind = '', ref = ''] = decodeStrings(key);
  if (factId === losing) return tripleFindingId(kind, tripleKey(canonical, { kind: knowerKind, ref }));
  return knowerKind === 'character' && ref === losing
    ? tripleFindingId(kind, tripleKey(factId, { kind: knowerKind, ref: canonical }))
    : findingId;
}
