/*
 * Types the requests of the map: deriving and reading its places, editing one of them, linking
 * words to them, and connecting them by passages. Edits of a place's position, kind, terrain or
 * canon go by its `id` and answer with a `MapPlace` or null, while links go by the word and the
 * place's name. The `traversal:` rows take a page path so that their methods stand under `map`
 * with the others. Connecting and disconnecting both answer with the passages of `anchorRef`, so
 * the page can redraw that list without a second read.
 */
import type { Connection, MapPlace, PlaceKind, TraversalEdge, TraversalSubjectKind } from '../map/map';
import type {
  AssembledMap,
  BatchLinkResult,
  DeriveScope,
  LinkResult,
  LocationLinkCandidate,
  MapDeriveSummary,
  MapOnlyPlace,
  NewPlaceResult,
  NewPlaceStatus,
  PendingMerge,
  PlaceAtPointInput,
  PlaceDuplicates,
  PlaceFromRefInput,
  PlaceFromRefResult,
  PlaceLeverage,
  PlacePromotion,
  PlaceRemoval,
  PositionExplanation,
  RefDismissal,
  SceneContext,
  ScenePassage,
  ScopeCounts,
} from '../map/places';
import { channel } from './channel';
import type { Cancelled } from './series';

/**
 * Both ends of a tie: the word as `ref`, and the place by its name, not by the `id` that the edits
 * of a place take. Linking and unlinking, containing and uncontaining share it, so the pair that
 * made a tie also serves to name the one to undo. Containing may add a `relation`, which
 * uncontaining doesn't ask for; uncontaining answers how many were `removed`, unlinking only `ok`.
 * `map:batchLink` has a shape of its own, as it ties many refs to one place.
 */
type RefAndPlace = { ref: string; placeName: string };
/** The answer is the list of passages of `anchorRef`. */
type SeenFrom = { anchorRef: string };

/** The places of the globe, the words that are linked to them, and the passages between them. */
export const MAP_CHANNELS = {
  'map:derive': channel<(scope?: DeriveScope) => MapDeriveSummary | Cancelled>()(),
  'map:rederiveScope': channel<() => ScopeCounts>()(),
  'map:assemble': channel<() => AssembledMap>()(),
  'map:placeNames': channel<() => string[]>()(),
  'map:explainPositions': channel<() => PositionExplanation[]>()(),
  'map:leverage': channel<() => PlaceLeverage[]>()(),
  'map:duplicates': channel<() => PlaceDuplicates>()(),
  'map:pendingMerges': channel<() => PendingMerge[]>()(),
  'map:mapOnlyPlaces': channel<() => MapOnlyPlace[]>()(),
  'map:sceneContext': channel<(ref: string) => SceneContext>()(),
  'map:scenePassage': channel<(eventId: string, entityRef: string) => ScenePassage>()(),

  'map:setPosition': channel<(input: { id: string; lat: number; lon: number }) => MapPlace | null>()(),
  'map:clearPosition': channel<(input: { id: string }) => MapPlace | null>()(),
  'map:setPlaceKind': channel<(input: { id: string; placeKind: PlaceKind }) => MapPlace | null>()(),
  'map:setPlaceTerrain': channel<(input: { id: string; terrain: string }) => MapPlace | null>()(),
  'map:setCanon': channel<(input: { id: string; canon: boolean }) => MapPlace | null>()({ write: 'series' }),

  'map:linkCandidates': channel<() => LocationLinkCandidate[]>()(),
  'map:dismissRef': channel<(ref: string, reason?: string) => { ok: true }>()(),
  'map:restoreRef': channel<(ref: string) => { removed: number }>()(),
  'map:listDismissedRefs': channel<() => RefDismissal[]>()(),
  'map:linkLocation': channel<(input: RefAndPlace) => LinkResult>()(),
  'map:unlinkLocation': channel<(input: RefAndPlace) => { ok: true }>()(),
  'map:containLocation': channel<(input: RefAndPlace & { relation?: string }) => LinkResult>()(),
  'map:uncontainLocation': channel<(input: RefAndPlace) => { ok: true; removed: number }>()(),
  'map:batchLinkCost': channel<(refs: string[]) => number>()(),
  'map:batchLink': channel<(input: { refs: string[]; placeName: string }) => BatchLinkResult>()({ write: 'series' }),

  'map:promoteToBible': channel<(names: string[]) => PlacePromotion>()({ write: 'series' }),
  'map:createPlaceFromRef': channel<(input: PlaceFromRefInput) => PlaceFromRefResult>()({ write: 'series' }),
  'map:createPlaceAtPoint': channel<(input: PlaceAtPointInput) => NewPlaceResult>()({ write: 'series' }),
  'map:newPlaceStatus': channel<(placeId: string) => NewPlaceStatus>()(),
  'map:newPlaceFor': channel<(name: string) => string | null>()(),
  'map:removeNewPlace': channel<(placeId: string) => PlaceRemoval>()({ write: 'series' }),

  'traversal:listFor': channel<(input: { subjectKind: TraversalSubjectKind; ref: string }) => TraversalEdge[]>()({
    page: 'map.connections',
  }),
  'traversal:connect': channel<(input: Connection & SeenFrom) => TraversalEdge[]>()({ page: 'map.connect' }),
  'traversal:disconnect': channel<(input: Connection & SeenFrom) => TraversalEdge[]>()({ page: 'map.disconnect' }),
};
