/*
 * Takes locations through create, read, update and delete on a graph, and checks that their nested
 * rooms survive or disappear as they should. The main run works on a hall with two rooms and a
 * forest without any, then counts what a deletion leaves. Only after that does a second pass edit
 * the rooms of another location, comparing graph and stored row after each edit. Room counts cover
 * the whole graph, so that order must be kept.
 */
import { getLocationProfile } from '../../db/queries/records/locationProfiles';
import type { GraphClient } from '../../services/graph/GraphClient';
import {
  createLocation,
  deleteLocation,
  getLocation,
  getLocations,
  updateLocation,
} from '../../services/records/locationGraph';
import { CLOSINGS } from '../kit/closings';
import { withGraph } from '../kit/graph';
import { must, selfCheck } from '../kit/selfCheck';
import { withEmptySeries } from '../kit/series';

/**
 * The shared fields only: each caller adds its own name, key features and rooms.
 */
const fixture = {
  shortForm: 'Hall',
  sceneHeadingFormat: 'INT. HALL',
  description: 'A great hall',
  atmosphere: 'tense',
  lighting: 'dim',
  sound: 'echoing',
  mood: 'foreboding',
  storySignificance: 'pivotal',
  locationType: 'primary',
};

/**
 * Matches rooms whether or not a location still points at them, which is what exposes orphans. If
 * no row came back the result would be NaN, which equals no expected count.
 */
async function countSubLocations(graph: GraphClient): Promise<number> {
  const [counted] = await graph.query('MATCH (room:SubLocation) RETURN count(room) AS rooms');
  return Number(counted?.rooms);
}

/**
 * Sorting makes the comparison independent of the order in which rooms are returned, and a missing
 * list reads as ''.
 */
const named = (rooms: { name: string }[] = []): string =>
  rooms
    .map(({ name }) => name)
    .sort()
    .join('|');

/** The rooms of a location after each kind of edit, in the graph and in its row. */
async function editRooms(graph: GraphClient): Promise<void> {
  // Reads both stores afresh, so an edit that reaches only one of them fails at its own step.
  async function mustHold(step: string, expected: string): Promise<void> {
    const held = named((await getLocation(graph, 'Loc L'))?.subLocations);
    const stored = named(getLocationProfile('Loc L')?.subLocations);
    const isRight = held === expected && stored === expected;
    must(isRight, `71-02: ${step} — want ${expected}, graph ${held}, row ${stored}`);
  }
  const [cellar, attic] = [
    { name: 'Cellar', description: '' },
    { name: 'Attic', description: '' },
  ];
  await createLocation(graph, { ...fixture, name: 'Loc L', keyFeatures: [], subLocations: [cellar] });

  // The payload carries the full new list, Cellar included, along with a changed description, to
  // show that both land in one call.
  await updateLocation(graph, 'Loc L', { description: 'd2', subLocations: [cellar, attic] }, 'human');
  await mustHold('an edit that ADDS a sub-location kept it', 'Attic|Cellar');
  const { description } = getLocationProfile('Loc L') ?? {};
  must(description === 'd2', '71-02: the description edit in the same Save was lost');
  // A list that is sent replaces the old one, so leaving Cellar out removes it.
  await updateLocation(graph, 'Loc L', { subLocations: [attic] }, 'human');
  await mustHold('an edit that REMOVES a sub-location kept exactly the new list', 'Attic');
  // Leaving the key out means no change, unlike sending a list.
  await updateLocation(graph, 'Loc L', { mood: 'still' }, 'human');
  await mustHold('a payload with no list left the list alone', 'Attic');

  // Cellar's node has to be gone, not merely detached, which leaves Attic alone. Had the hall's
  // two rooms survived their deletion, this would read 3.
  const left = await countSubLocations(graph);
  must(left === 1, `71-02: sub-location nodes left behind by the edits: ${left}, want 1`);
}

export const runLocationSmoke = (): Promise<0 | 1> =>
  selfCheck({ name: 'LOC_SMOKE', lines: 'none', closing: CLOSINGS.summaryEitherWay }, ({ ok }) =>
    withGraph(async (graph) => {
      const rooms = [
        { name: 'Throne Room', description: 'where the king sits' },
        { name: 'Antechamber', description: 'the waiting room' },
      ];
      // The apostrophe in the name tests that values reach the queries without breaking them.
      const hall = { ...fixture, name: "King's Hall", keyFeatures: ['throne', 'banners'], subLocations: rooms };
      await createLocation(graph, hall);
      // Stays after the hall is deleted, so one remaining location is expected rather than none.
      await createLocation(graph, { ...fixture, name: 'Forest', keyFeatures: [], subLocations: [] });

      const created = (await getLocations(graph)).find(({ name }) => name === hall.name);
      must(created !== undefined, 'getLocations missing created location (param-binding/escaping)');
      must(created?.keyFeatures[0] === 'throne', 'STRING[] round-trip failed for keyFeatures');
      const hasRooms = named(created?.subLocations) === 'Antechamber|Throne Room';
      must(hasRooms, 'nested subLocations round-trip failed');

      // Sends only a mood, so the two rooms checked below must come through untouched.
      await updateLocation(graph, hall.name, { mood: 'triumphant' }, 'human');
      const updated = await getLocation(graph, hall.name);
      must(updated?.mood === 'triumphant', 'updateLocation/getLocation mismatch');
      must(updated?.subLocations.length === 2, 'update dropped subLocations');

      await deleteLocation(graph, hall.name);
      const remaining = (await getLocations(graph)).length;
      const orphans = await countSubLocations(graph);
      // Runs after both counts are taken, since it leaves a location and a room of its own in the
      // graph.
      await withEmptySeries(() => editRooms(graph));
      ok('the counts are right', remaining === 1 && orphans === 0);
      return `remaining→${remaining}, orphanSubs→${orphans}`;
    }),
  );
