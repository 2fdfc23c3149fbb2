/*
 * Merges the containment statements of four stores into one sorted list for display. Each store
 * has a reader that returns partial statements; shared defaults complete them, and a key built
 * from kinds, normalised names and scene range groups those that say the same thing. Stores are
 * read in order of precedence, and the first statement of each group is the one shown. Nothing is
 * written here.
 */
import { eq, ne } from 'drizzle-orm';
import { byCodeUnits, inNameOrder } from '../../../../../shared/common/collator';
import { countEach } from '../../../../../shared/common/countEach';
import { groupBy } from '../../../../../shared/common/groupBy';
import { isOneOf } from '../../../../../shared/common/unknownValues';
import { norm } from '../../../../../shared/map/movement/presenceLadder';
import {
  CONTAINMENT_PRECEDENCE,
  type ContainedKind,
  type ContainmentOrigin,
  type ContainmentView,
  DRIVES_RELATION,
  MEMBER_KINDS,
  type ShownContainment,
} from '../../../../../shared/types/map/movement';
import { getDatabase, schema } from '../../../database';
import { listLocationContainments } from '../../records/locationContainments';
import { listFrames } from '../mapFrames';
import { listRelations } from '../mapPlaces';
import { DEFAULT_RELATION } from './edges';

/** Four stores say what is inside what. Here they are read as one. */

const { containmentEdges, mapFrames, mapPlaceFrames, mapPlaces } = schema;

/** What a store leaves out is as of one location within another, on that store's own word. */
type Stated = Pick<ShownContainment, 'childRef' | 'parentRef'> & Partial<ShownContainment>;

/**
 * A kind that is not a member kind, whatever its text, is shown as a location.
 */
const kindOf = (stored: string): ContainedKind => (isOneOf(MEMBER_KINDS, stored) ? stored : 'location');

function assertedEdges(): Stated[] {
  // Edges refer to frames by id, while the frame_membership reader gives names. Translating ids to
  // names lets the two match when grouped; a frame that is gone keeps its raw reference.
  const frameNames = new Map(listFrames().map(({ id, name }) => [id, name]));
  const shownName = (kind: string, ref: string): string => (kind === 'frame' ? (frameNames.get(ref) ?? ref) : ref);
  return (
    getDatabase()
      .select()
      .from(containmentEdges)
      .where(ne(containmentEdges.relation, DRIVES_RELATION))
      .all()
      // Merging a location with the one around it leaves an edge from the kept name to itself.
      .filter((edge) => edge.childKind !== edge.parentKind || edge.childRef !== edge.parentRef)
      .map(({ childKind, childRef, parentKind, parentRef, relation, source, fromEventId, toEventId }) => ({
        childKind: kindOf(childKind),
        childRef: shownName(childKind, childRef),
        parentKind: kindOf(parentKind),
        parentRef: shownName(parentKind, parentRef),
        relation,
        source,
        ...(fromEventId || toEventId ? { fromEventId, toEventId } : {}),
      }))
  );
}

const READERS: Record<ContainmentOrigin, () => Stated[]> = {
  containment_edges: assertedEdges,
  // The status of the record takes the place of the relation, so it overrides the default one.
  location_containments: () =>
    listLocationContainments().map(({ childRef, parentRef, status }) => ({ childRef, parentRef, relation: status })),
  frame_membership: () =>
    getDatabase()
      .select({ childRef: mapPlaces.name, parentRef: mapFrames.name })
      .from(mapPlaceFrames)
      .innerJoin(mapPlaces, eq(mapPlaces.id, mapPlaceFrames.placeId))
      .innerJoin(mapFrames, eq(mapFrames.id, mapPlaceFrames.frameId))
      .all()
      .map((pair) => ({ ...pair, parentKind: 'frame' })),
  place_relations: () =>
    listRelations()
      .filter(({ relationKind }) => relationKind === 'within')
      .map(({ fromRef, toRef }) => ({ childRef: fromRef, parentRef: toRef })),
};

const byRefs = (order: (a: string, b: string) => number) => (a: Stated, b: Stated) =>
  order(a.childRef, b.childRef) || order(a.parentRef, b.parentRef);

/**
 * The spread comes last so that what a store states wins over the defaults; an asserted edge keeps
 * its own source, for example. Sorting by code units first settles which spelling leads when one
 * store holds several that normalise alike.
 */
const statedBy = (origin: ContainmentOrigin): ShownContainment[] =>
  READERS[origin]()
    .sort(byRefs(byCodeUnits))
    .map((stated) => ({
      childKind: 'location',
      parentKind: 'location',
      relation: DEFAULT_RELATION,
      source: origin,
      origin,
      ...stated,
    }));

/**
 * Relation, source and origin are left out, so stores that differ only in these still count as
 * agreeing. A missing scene id joins as empty text, which lets a whole-story edge match a store
 * that has no ranges, while an edge limited to some scenes stays separate.
 */
const keyOf = ({ childKind, childRef, parentKind, parentRef, fromEventId, toEventId }: ShownContainment): string =>
  [childKind, norm(childRef), parentKind, norm(parentRef), fromEventId, toEventId].join('\0');

/** What several stores state is shown once, from the strongest. */
export function readContainment(): ContainmentView {
  // A pair stated by three stores gives one edge, adds one to the count of the strongest store
  // only, and adds one to overlap. Two spellings within a single store also count as overlap.
  const statements = [...groupBy(CONTAINMENT_PRECEDENCE.flatMap(statedBy), keyOf).values()];
  const edges = statements.flatMap((alike) => alike.slice(0, 1)).sort(byRefs(inNameOrder));
  const origins = edges.map(({ origin }) => origin);
  return {
    edges,
    byOrigin: countEach(CONTAINMENT_PRECEDENCE, origins),
    overlap: statements.filter((alike) => alike.length > 1).length,
  };
}
