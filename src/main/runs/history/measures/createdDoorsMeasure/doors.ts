/*
 * Yields, one at a time, the ways of making or removing a record from the map and timeline, each
 * as a label, a description of its input and an act to run. These are generators because choices
 * are made on resuming: code after a yield runs when the next door is asked for, which must be
 * after the previous act has finished. Local variables carry ids from one act to a later door. An
 * act with nothing to work on answers in words instead of failing, so a sparse series still gives
 * a full list.
 */
import type { UnplacedMover } from '../../../../../shared/types/map/movement';
import { listPlaces } from '../../../../db/queries/map/mapPlaces';
import { mintOnTimeline } from '../../../../services/audits/convergenceMint';
import type { GraphClient } from '../../../../services/graph/GraphClient';
import { assembleMovement } from '../../../../services/map/movement/movementGraph';
import { listMapOnlyPlaces } from '../../../../services/map/places/mapGraph';
import { promoteMapPlaces } from '../../../../services/map/places/mapMadeLocations';
import { createPlaceAtPoint, removeNewPlace } from '../../../../services/map/places/placeAtPoint';
import { createPlaceFromRef } from '../../../../services/map/places/placeFromRef';
import { commitPlaceDrop } from '../../../../services/timeline/placeDrop';
import { mintMissingCharacters } from '../../../../services/timeline/placeDrop/mints';
import { knownEntityNames } from '../../../../services/timeline/timelineGraph';
import type { Transcript } from '../../../kit/realSeries';
import { busiestScene, undoAndRebuild } from '../timelineDoors';
import type { Door } from './recordCensus';

const AT_POINT = 'Measure Open Ground 94';
const FROM_REF = 'Measure From Ref 94';
const MADE_UP_MOVER = 'Measure Mover 94';

function* placeAtPointDoors(graph: GraphClient): Generator<Door> {
  // Set by the first door's act and read by the second door, both for its description and its
  // removal. It stays null if the create is refused.
  let placeId: string | null = null;
  yield {
    door: 'map:createPlaceAtPoint',
    input: `name "${AT_POINT}", Globe 10°N 10°E`,
    async act() {
      const made = await createPlaceAtPoint(graph, { name: AT_POINT, lat: 10, lon: 10 });
      if (!made.ok) return `refused: ${made.reason}`;
      placeId = made.placeId;
      // A reason can accompany a successful create, so it is shown as a note here and not taken
      // for a refusal.
      return `ok, place ${placeId}${made.reason ? ` (${made.reason})` : ''}`;
    },
  };
  // The input text is built when the generator resumes. Asking for this door before the create has
  // run would print null as the place.
  yield {
    door: 'map:removeNewPlace',
    input: `the place just made (${placeId})`,
    async act() {
      if (!placeId) return 'nothing to remove (the create was refused)';
      const { ok, reason } = await removeNewPlace(graph, placeId);
      return ok ? 'ok' : `refused: ${reason}`;
    },
  };
}

function placeFromRefDoor(graph: GraphClient, unplaced: UnplacedMover[]): Door {
  // A row with a blank setting is passed over, since its text becomes the ref given to
  // createPlaceFromRef. For example, a no-place-row whose settingRef is two spaces trims to
  // nothing and the search goes on.
  const row = unplaced.find(({ reason, settingRef }) => reason === 'no-place-row' && settingRef.trim() !== '');
  return {
    door: 'map:createPlaceFromRef',
    input: row
      ? `ref "${row.settingRef}" (scene seq ${row.seqIndex}) → name "${FROM_REF}"`
      : 'no stranded setting on this corpus',
    async act() {
      if (!row) return 'not run: no `no-place-row` setting in the tray';
      // Both a refusal and a mere note arrive as a reason, and this door doesn't tell them apart.
      const { reason } = await createPlaceFromRef(graph, { ref: row.settingRef, name: FROM_REF });
      return reason ? `refused/note: ${reason}` : 'ok';
    },
  };
}

function promotionDoor(graph: GraphClient, names: string[]): Door {
  return {
    door: 'map:promoteToBible',
    input: names.length > 0 ? `"${names[0]}" (first of ${names.length} map-only places)` : 'no map-only place',
    async act() {
      if (names.length === 0) return 'not run: the map-only list is empty';
      // The slice keeps promotion to the first name, so the census shows the effect of one place
      // however long the list is.
      const { promoted, skipped } = await promoteMapPlaces(graph, names.slice(0, 1));
      return `promoted ${JSON.stringify(promoted)} · skipped ${JSON.stringify(skipped)}`;
    },
  };
}

function firstUnknownCharacter(rows: UnplacedMover[]): UnplacedMover | undefined {
  // Known names are read again on each call, so a character minted by an earlier door no longer
  // counts as unknown. With A known and B not, rows for A then B give B.
  const known = knownEntityNames().character;
  return rows.find(({ entityKind, entityRef }) => entityKind === 'character' && !known.has(entityRef));
}

function characterDoor(graph: GraphClient, unplaced: UnplacedMover[]): Door {
  // Picked when the door is built, and the act uses the same name. If every mover is known, the
  // made-up one is minted so that the door still runs.
  const name = firstUnknownCharacter(unplaced)?.entityRef;
  return {
    door: 'timeline:mintCharacters',
    input: name ? `"${name}" (a mover the bible does not have)` : `"${MADE_UP_MOVER}" (no real one)`,
    act: async () => `minted ${JSON.stringify(await mintMissingCharacters(graph, [name ?? MADE_UP_MOVER]))}`,
  };
}

function dropDoor(graph: GraphClient, unplaced: UnplacedMover[]): Door {
  // The character door may already have minted the first unknown mover. Filtering first and then
  // looking for an unknown one finds a mover this drop can still mint.
  const nowhere = unplaced.filter(({ reason }) => reason === 'no-location');
  const row = firstUnknownCharacter(nowhere);
  const known = knownEntityNames().location;
  // The target must have a latitude and already be a known Location, so that a mover is the record
  // this drop is expected to add, not the place.
  const placeName = listPlaces().find(({ name, lat }) => lat !== null && known.has(name))?.name;
  return {
    door: 'map:commitDrop (add-to-source)',
    input:
      row && placeName
        ? `"${row.entityRef}" at scene seq ${row.seqIndex} → "${placeName}"`
        : `no no-location row with an unknown mover (rows ${nowhere.length})`,
    async act() {
      if (!row || !placeName) return 'not run';
      // The mover's own row supplies the event and entity fields; the spread must come first so
      // that the arm, title and place name set here win over any the row has.
      const drop = { ...row, placeName, arm: 'add-to-source', title: '' } as const;
      const { ok, minted, reason } = await commitPlaceDrop(graph, { ...drop, placeCandidates: [placeName] });
      return ok ? `ok · minted ${JSON.stringify(minted)}` : `refused: ${reason}`;
    },
  };
}

function* convergenceDoors(graph: GraphClient): Generator<Door> {
  const scene = busiestScene();
  // Filled by the first mint and used by the undo door. The second mint doesn't replace it, so the
  // undo is aimed at the first run.
  let mintId: string | null = null;
  yield {
    door: 'mint:convergence',
    input: scene ? `"${scene.title}" (${scene.participants.length} participants)` : 'no scene',
    async act() {
      if (!scene) return 'not run';
      const mint = await mintOnTimeline(graph, scene.id, {});
      mintId = mint.mintId;
      const { minted, reused, skipped, declined } = mint;
      return `minted ${minted.length} · reused ${reused.length} · skipped ${skipped.length} · declined ${declined.length}`;
    },
  };
  // Repeats the mint on the same scene so that the minted and reused counts can be set beside
  // those of the first run.
  yield {
    door: 'mint:convergence (again)',
    input: 'the same scene',
    async act() {
      if (!scene) return 'not run';
      const { minted, reused } = await mintOnTimeline(graph, scene.id, {});
      return `minted ${minted.length} · reused ${reused.length}`;
    },
  };
  yield {
    door: 'mint:undo',
    input: `mint ${mintId}`,
    async act() {
      if (!mintId) return 'not run';
      const { rowsRemoved, factsRemoved, retained } = await undoAndRebuild(graph, mintId);
      return `rows removed ${rowsRemoved} · facts removed ${factsRemoved} · retained ${retained.length}`;
    },
  };
}

/** One at a time: each door picks its input from what the doors before it have left. */
export function* doorsInTurn(graph: GraphClient, say: Transcript['say']): Generator<Door> {
  // The tray is read once, before any door runs, and the same rows serve the later doors. What
  // changes between doors is the set of known names, which is looked up afresh.
  const { unplaced } = assembleMovement();
  yield* placeAtPointDoors(graph);
  yield placeFromRefDoor(graph, unplaced);
  // Runs after the two earlier groups of doors have acted, so the list shows the map-only places
  // as those doors left them.
  const mapOnly = listMapOnlyPlaces().map(({ name }) => name);
  say(`\n   (map-only places on this corpus: ${mapOnly.length})`);
  yield promotionDoor(graph, mapOnly);
  yield characterDoor(graph, unplaced);
  yield dropDoor(graph, unplaced);
  yield* convergenceDoors(graph);
}
