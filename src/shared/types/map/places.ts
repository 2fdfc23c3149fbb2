import type { MapPlace, PlaceRelation, PlaceRelationKind, PositionSource } from './map';

/** What the map's pages ask about places: deriving them, linking words to them, making and explaining them. */

/** The ids of the places that a derivation owns, and alone removes, begin with this. */
export const DERIVED_PREFIX = 'derived:';
export const AUTHORED_PLACE_PREFIX = 'authored:place:';
export const IMPORTED_PLACE_PREFIX = 'import:place:';

export type DeriveScope = 'keep-placements' | 'revise-provisional';

export interface MapDeriveSummary {
  placesUpserted: number;
  relationsUpserted: number;
  placesPruned: number;
  prunedNames: string[];
  /** Derived places that nothing placed leads to. */
  unresolved: number;
  /** What places that are still there had from the last derivation and have no longer: a model may say less this time. */
  lost: { relations: number; positions: string[] };
  /** A sentence for the author when the model's answer is missing, whole or in part. */
  warning?: string;
}

export interface ScopeCounts {
  confirmed: number;
  provisional: number;
}

/** Names that are linked as one location, and still separate places until the next derivation. */
export interface PendingMerge {
  survivor: string;
  stillDoubled: string[];
}

export type MapOnlyPlace = Pick<MapPlace, 'name' | 'placeKind' | 'positionSource'>;

/** Why a place has, or could have, its coordinate. */
export interface PositionExplanation {
  placeId: string;
  name: string;
  kind: 'seed' | 'solved' | 'unreachable';
  seedProvenance: PositionSource | null;
  /** The neighbour that it was stepped from. */
  fromName: string | null;
  relationKind: PlaceRelationKind | null;
  hops: number;
  /** The seed at the root of its chain. */
  anchorName: string | null;
}

export interface AssembledMap {
  places: MapPlace[];
  relations: PlaceRelation[];
  audit: {
    unpositionedCount: number;
    uncertainCount: number;
    danglingRelations: Pick<PlaceRelation, 'id' | 'fromRef' | 'toRef'>[];
  };
}

export interface PlaceLeverage {
  placeId: string;
  name: string;
  componentSize: number;
  /** How many others the solver could place once the author has placed this one. */
  wouldPosition: number;
  isolated: boolean;
}

export interface PlaceDuplicateCandidate {
  aName: string;
  bName: string;
  score: number;
  reason: string;
}

export interface PlaceDuplicates {
  candidates: PlaceDuplicateCandidate[];
  merged: { placeName: string; alsoKnownAs: string[] }[];
}

interface SceneLookup {
  sceneName: string | null;
  documentTitle: string | null;
  resolved: boolean;
  unresolvedReason: string;
}

export interface SceneContext extends SceneLookup {
  ref: string;
  passage: string;
  sceneCount: number;
}

/** Its offsets are string positions in `contextText`. */
export interface ScenePassage extends SceneLookup {
  eventId: string;
  contextText: string;
  spanStartInContext: number;
  spanEndInContext: number;
  nameHits: { start: number; end: number }[];
}

/** Words that the author hid from the list of those to link. */
export interface RefDismissal {
  subjectKind: string;
  ref: string;
  reason: string;
  dismissedBy: string;
  createdAt: string;
}

/** Words that events are set at, and that no place bears. */
export interface LocationLinkCandidate {
  ref: string;
  eventCount: number;
  linkedTo: string | null;
  candidates: { name: string; reason: 'exact' | 'contains' }[];
}

export type LinkResult = { ok: true } | { ok: false; reason: string };

export interface BatchLinkResult {
  linked: string[];
  refused: { ref: string; reason: string }[];
  strandedCleared: number;
}

/** A new place, on the globe or on one local map. */
export interface NewPlaceInput {
  name: string;
  placeKind?: string | null;
  lat?: number | null;
  lon?: number | null;
  frameId?: string | null;
  frameX?: number | null;
  frameY?: number | null;
}

export interface PlaceFromRefInput extends NewPlaceInput {
  ref: string;
  alsoLinkRefs?: string[];
}

export interface PlaceAtPointInput extends NewPlaceInput {
  parentName?: string | null;
}

export interface NewPlaceResult {
  ok: boolean;
  /** The refusal; or, of a place that was made, what else could not be done. */
  reason: string | null;
  placeId: string | null;
  place: MapPlace | null;
}

export interface PlaceFromRefResult extends NewPlaceResult, BatchLinkResult {
  strandedPredicted: number;
}

export interface PlacePromotion {
  promoted: string[];
  skipped: { name: string; reason: string }[];
}

export interface NewPlaceStatus {
  removable: boolean;
  reason: string;
}

export interface PlaceRemoval {
  ok: boolean;
  reason: string | null;
}
