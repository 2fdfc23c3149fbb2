import type { Steps } from '../../../../../shared/common/steps';
import { isPositioned } from '../../../../../shared/map/places/placePositions';
import type { RegisteredPlace } from '../../../../../shared/map/terrain/importRegistration';
import type { AlignmentProposal } from '../../../../../shared/types/ai/lanes';
import type { MapPlace, PlaceKind, Point } from '../../../../../shared/types/map/map';
import type { TerrainImportSummary } from '../../../../../shared/types/map/terrain';
import {
  getFrame,
  isExactGlobeFold,
  isImportOwned,
  listPlacesTakenOff,
  listUnusedImports,
  membershipConflict,
  standsElsewhere,
} from '../../../../db/queries/map/mapFrames';
import { listPlaces, type PlaceInput } from '../../../../db/queries/map/mapPlaces';
import { derivedIdsOf } from '../../places/deriveMap/placeIds';

/** Decides which place each imported name stands for. Nothing here writes. */

const IMPORT_PREFIX = 'import:';

export interface PlacePlan {
  toWrite: PlaceInput[];
  positions: Map<string, Point>;
  /** Of all places that the names stand for. */
  ids: ReadonlySet<string>;
  /** The import's own places on the frame that the new files lack, and the story doesn't use. */
  toRemove: MapPlace[];
  summary: Omit<TerrainImportSummary, 'featuresReplaced'>;
}

function bibleNamesOf(alignments: readonly AlignmentProposal[], warnings: string[]): Map<string, string> {
  const bibleNames = new Map<string, string>();
  for (const { importName, bibleName } of alignments) {
    if (bibleNames.has(importName)) warnings.push(`duplicate alignment for "${importName}" — first decision wins`);
    else bibleNames.set(importName, bibleName);
  }
  return bibleNames;
}

/**
 * "Old Town" and "old-town" are one place. But an id keeps only a to z and digits, and "Москва" is not "東京": such a
 * name gets an id of its own when the plain one is taken. So does one whose id has passed to another offered name.
 */
function importIdFor(name: string, byId: ReadonlyMap<string, PlaceInput>, offeredNames: ReadonlySet<string>): string {
  const ids = derivedIdsOf(name, IMPORT_PREFIX);
  const holder = byId.get(ids.plain);
  if (!holder) return ids.plain;
  const holderIds = derivedIdsOf(holder.name, IMPORT_PREFIX);
  const isSpokenFor = holderIds.plain !== ids.plain && offeredNames.has(holder.name);
  return holderIds.full === ids.full || (ids.isTelling && holderIds.isTelling && !isSpokenFor) ? ids.plain : ids.full;
}

/** An import makes a place's id of its name, so under any other name it was renamed since. */
function isRenamed(id: string, name: string): boolean {
  const { plain, full } = derivedIdsOf(name, IMPORT_PREFIX);
  return id !== plain && id !== full;
}

/** On a basemap, which is a piece of the globe, a place stands where it lies on the globe. */
function stayingTest(frameId: string): (place: MapPlace) => boolean {
  const isBasemap = isExactGlobeFold(getFrame(frameId));
  return (place) =>
    place.framePositionSource === 'manual' || (isBasemap && place.frameId !== null && isPositioned(place));
}

export function* planImportedPlaces(
  frameId: string,
  candidates: readonly RegisteredPlace[],
  replacedKinds: ReadonlySet<PlaceKind> | undefined,
  alignments: readonly AlignmentProposal[],
): Steps<PlacePlan> {
  const warnings: string[] = [];
  const summary = { placesCreated: 0, placesLinked: 0, placesPreserved: 0, warnings };
  const bibleNames = bibleNamesOf(alignments, warnings);
  const storedPlaces = listPlaces(frameId);
  const byId = new Map<string, PlaceInput>(storedPlaces.map((place) => [place.id, place]));
  const byName = new Map<string, PlaceInput>(storedPlaces.map((place) => [place.name, place]));
  const onOtherMaps = new Set(storedPlaces.filter(standsElsewhere).map(({ id }) => id));
  const placedByAuthor = new Set(storedPlaces.filter(stayingTest(frameId)).map(({ id }) => id));
  const takenOff = new Set(listPlacesTakenOff(frameId).map(({ id }) => id));
  const offeredNames = new Set(candidates.map(({ name }) => name));
  const emitted = new Set<string>();
  const toWrite: PlaceInput[] = [];
  const positions = new Map<string, Point>();

  function alignedPlace(name: string): PlaceInput | undefined {
    const bibleName = bibleNames.get(name);
    if (bibleName === undefined) return undefined;
    const place = byName.get(bibleName);
    if (place && !isImportOwned(place)) {
      // One place can't stand for two names, and an imported name that is its own has the better claim.
      if (!emitted.has(place.id) && !offeredNames.has(bibleName)) return place;
      warnings.push(`"${name}" became a place of its own, since another imported name stands for "${bibleName}"`);
      return undefined;
    }
    const match = place ? 'an import-owned place' : 'no bible place';
    warnings.push(`alignment for "${name}" names ${match} ("${bibleName}") — ignored, falling back to exact match`);
    return undefined;
  }

  /** Its position on the globe, its kind and its terrain are the author's, and stay. So does a name that she gave it. */
  function describeAs(
    id: string,
    { name: offeredName, placeKind: offeredKind, description = '' }: RegisteredPlace,
  ): void {
    const placeBefore = byId.get(id);
    const placeKind = placeBefore?.placeKind ?? offeredKind;
    const name = placeBefore && isRenamed(id, placeBefore.name) ? placeBefore.name : offeredName;
    if (placeBefore?.name === name && placeBefore.description === description) return;
    const place: PlaceInput = { positionSource: 'imported', ...placeBefore, id, name, placeKind, description };
    if (placeBefore) byName.delete(placeBefore.name);
    byId.set(id, place);
    byName.set(name, place);
    toWrite.push(place);
  }

  for (const candidate of candidates) {
    yield;
    const { name, at } = candidate;
    const id = (alignedPlace(name) ?? byName.get(name))?.id ?? importIdFor(name, byId, offeredNames);
    emitted.add(id);
    if (takenOff.has(id)) {
      warnings.push(`"${name}" stays off this map, since you took it off. “Add to map” brings it back.`);
      continue;
    }
    const isAuthorPlaced = placedByAuthor.has(id);
    const conflict = !isAuthorPlaced && onOtherMaps.has(id) && membershipConflict(id, frameId);
    if (conflict) {
      warnings.push(`"${name}" was not put on this map. ${conflict}`);
      continue;
    }
    if (isImportOwned({ id })) describeAs(id, candidate);
    if (!isAuthorPlaced) positions.set(id, at);
    summary[isAuthorPlaced ? 'placesPreserved' : isImportOwned({ id }) ? 'placesCreated' : 'placesLinked'] += 1;
  }

  const toRemove = yield* listUnusedImports(
    frameId,
    ({ id, placeKind }) => !emitted.has(id) && (replacedKinds?.has(placeKind) ?? true),
  );
  return { toWrite, positions, ids: emitted, toRemove, summary: { ...summary, placesPruned: toRemove.length } };
}
