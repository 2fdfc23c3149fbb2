/*
 * Runs the frame checks in two separate series and reports their counts through loggedCheck. The
 * first series starts empty and passes through all stages of a world that grows from one to the
 * next. The second is a file whose tables are turned back into an older layout, then closed and
 * opened again to see the migration at work.
 */
import { FRAME_KINDS } from '../../../../shared/types/map/map';
import { VESSEL_POSITION_STATES } from '../../../../shared/types/map/movement';
import { closeDatabase, getRawDatabase, initDatabase } from '../../../db/database';
import { listAllVesselWaypoints, listFrames, listPlacesInFrame } from '../../../db/queries/map/mapFrames';
import { loggedCheck } from '../../kit/loggedCheck';
import { withEmptySeries, withSeriesFile } from '../../kit/series';
import { fieldsOf, same } from './fixtures';
import { checkAssembly, checkMembership, checkPositions, checkVoyage } from './localMap';
import {
  checkBlockedAnchors,
  checkChildAnchor,
  checkChildFrames,
  checkGlobeRegistration,
  checkSolver,
} from './registration';

/** Each stage goes on with what those before it have left. Answers what the last line counts. */
function checkOneWorld(): number[] {
  // The order matters: membership needs the town planted here and the camp from checkPositions,
  // and expects no other frameless place than that camp and its own. The child checks need the
  // anchor that the globe registration leaves on its region.
  const terrainFeatures = checkAssembly();
  checkPositions();
  checkSolver();
  checkGlobeRegistration();
  checkChildFrames();
  checkChildAnchor();
  checkBlockedAnchors();
  checkMembership();
  checkVoyage();
  const voyages = listAllVesselWaypoints().size;
  return [listFrames().length, terrainFeatures, FRAME_KINDS.length, voyages, VESSEL_POSITION_STATES.length];
}

/** A series from the time when a place could stand on one map only, and had its point in its own row. */
const ONE_FRAME_A_PLACE = `
  DROP TABLE map_place_frames;
  ALTER TABLE map_places ADD COLUMN frame_id TEXT;
  ALTER TABLE map_places ADD COLUMN frame_x REAL;
  ALTER TABLE map_places ADD COLUMN frame_y REAL;
  ALTER TABLE map_places ADD COLUMN frame_position_source TEXT;
  INSERT INTO map_frames (id, name, frame_kind) VALUES ('mf', 'Legacy Map', 'region');
  INSERT INTO map_places (id, name, place_kind, position_source, frame_id, frame_x, frame_y, frame_position_source)
    VALUES ('mp', 'Old Mill', 'landmark', 'manual', 'mf', 7, 8, 'manual'),
      ('mq', 'Loose Stone', 'feature', 'manual', NULL, NULL, NULL, NULL);`;

function checkMigration(dbPath: string): void {
  // Asks for the handle at each call, because the loop closes and reopens the database between
  // queries. Pluck reduces a row to its first column.
  const column = (query: string) => getRawDatabase().prepare(query).pluck().all();
  getRawDatabase().exec(ONE_FRAME_A_PLACE);
  // The first opening has to move the old columns into memberships, the second finds that done and
  // must leave the same result.
  for (const opening of ['first', 'second']) {
    closeDatabase();
    initDatabase(dbPath);
    // The mill alone had a frame in the old layout, so its point 7, 8 must reappear in a
    // membership while the loose stone gets none.
    const members = listPlacesInFrame('mf').map((place) =>
      fieldsOf(place, 'name', 'frameX', 'frameY', 'framePositionSource'),
    );
    same(`the ${opening} opening finds the mill at its point`, members, [['Old Mill', 7, 8, 'manual']]);
    same('a place on no frame gets no membership', column('SELECT place_id FROM map_place_frames'), ['mp']);
    same(
      'the old columns are gone',
      column("SELECT name FROM pragma_table_info('map_places') WHERE name GLOB 'frame_*'"),
      [],
    );
  }
}

export const runFrameSmoke = (): Promise<0 | 1> =>
  loggedCheck('FRAME_SMOKE', 'FrameSmoke', async () => {
    const counts = await withEmptySeries(checkOneWorld);
    // This check gets a series with a path, as it has to open the same file again.
    await withSeriesFile(checkMigration);
    return counts;
  });
