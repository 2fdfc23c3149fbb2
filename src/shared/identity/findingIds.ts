import { escapeRegExp } from '../common/escapeRegExp';
import { arcId } from '../knowledge/graphIds';
import type {
  SpatialFindingKind,
  StructuralFindingKind,
  TemporalFindingKind,
  TraversalFindingKind,
} from '../types/audits/audit';
import type { ExposureFindingKind } from '../types/disclosure/disclosure';
import type { MergeSubjectKind } from '../types/identity/identity';
import { rebuildExposureId } from './exposureIds';
import { PARTICIPANT_KIND } from './nameSites';

/**
 * What the id of a finding is made of, after its kind. A dismissal is stored under it, so a new name has to reach the
 * parts that are names, and what stands here never changes: the findings that an author has dismissed would return.
 */

type FindingKind =
  StructuralFindingKind | TemporalFindingKind | SpatialFindingKind | TraversalFindingKind | ExposureFindingKind;

/** A `character` is a bare name, a `subject` one after its kind and a colon, an `edge` holds two of those. */
type Part = 'character' | 'subject' | 'edge' | 'knower' | 'event' | 'words';

const FINDING_PARTS = {
  orphan: ['subject'],
  'dangling-edge': ['edge'],
  // A setup is free text, also when it reads like a name.
  'unpaid-setup': ['words'],
  'ordering-conflict': ['event', 'event'],
  'rate-contradiction': ['event', 'event'],
  'presence-overlap': ['character', 'event'],
  'reveal-before-setup': ['subject', 'event'],
  'impossible-travel': ['subject', 'event', 'event'],
  'instantaneous-bilocation': ['subject', 'event', 'event'],
  'unreachable-move': ['subject', 'event', 'event'],
  'skipped-passage': ['subject', 'event', 'event'],
  // `exposureIds` builds these four, and builds them anew under another name.
  'link-unpositioned': ['character', 'character'],
  'face-before-link': ['character', 'character'],
  'recognized-unexposed': ['knower'],
  'recognized-before-exposed': ['knower'],
} as const satisfies Record<FindingKind, readonly Part[]>;

type NamedKind = keyof typeof FINDING_PARTS;
type Texts<Of extends readonly Part[]> = { [At in keyof Of]: string };

export const findingId = <Kind extends NamedKind>(kind: Kind, ...parts: Texts<(typeof FINDING_PARTS)[Kind]>): string =>
  [kind, ...parts].join('|');

const CARRIER_SPLIT = 'carrier-split:';

/** A member whom a scene and a carrier put at two places. Its id is parted by colons. */
export const carrierSplitId = (frameId: string, memberRef: string, eventId: string): string =>
  `${CARRIER_SPLIT}${frameId}:${memberRef}:${eventId}`;

/** None for the ids of other boards, such as the proposed carriers: there a name may stand anywhere. */
function partsOf(id: string): readonly Part[] | undefined {
  // A draft audit puts the auditor before the id, and the map too.
  const [kind = ''] = id.replace(/^(structural\||temporal\||spatial\||frame\|[^|]*\|)/, '').split('|', 1);
  return Object.hasOwn(FINDING_PARTS, kind) ? FINDING_PARTS[kind as NamedKind] : undefined;
}

/** Whether a prefix such as "location:" says that the name after it is that of another kind of subject. */
function namesOtherKind(prefix: string, kind: MergeSubjectKind): boolean {
  if (prefix === arcId('')) return true;
  const word = prefix.toLowerCase().slice(0, -1);
  return Object.entries(PARTICIPANT_KIND).some((words) => words[0] !== kind && words.includes(word));
}

/** The id under the name that took the place of another. */
export function rewriteFindingIdSegments(
  id: string,
  losing: string,
  canonical: string,
  kind?: MergeSubjectKind,
): string {
  // A place is no member.
  if (id.startsWith(CARRIER_SPLIT)) return kind === 'location' ? id : id.replace(`:${losing}:`, () => `:${canonical}:`);
  const parts = partsOf(id);
  if (parts?.every((part) => part === 'event' || part === 'words')) return id;
  const namesCharactersOnly = parts?.some((part) => part === 'character' || part === 'knower') === true;
  if (namesCharactersOnly && kind && kind !== 'character') return id;
  const exposureId = rebuildExposureId(id, losing, canonical);
  if (exposureId !== null) return exposureId;
  // There the name stands bare, so a colon in it ends no prefix.
  const anyPrefix = namesCharactersOnly ? '()' : '([^|:]+:)??';
  const segment = new RegExp(`(?<=^|\\|)${anyPrefix}${escapeRegExp(losing)}(?=\\||$)`, 'g');
  return id.replace(segment, (whole, prefix = '') =>
    kind && namesOtherKind(prefix, kind) ? whole : prefix + canonical,
  );
}
