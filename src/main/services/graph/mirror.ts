import { currentSeriesRunContext, openDatabasePath } from '../../db/database';

/**
 * Whether the graph holds the series that a write goes to. The rows decide what exists; the graph receives every write
 * but one: that of a run which stayed with its series while the author opened another.
 */
export function graphMirrorsThisSeries(): boolean {
  const pinned = currentSeriesRunContext();
  return !pinned || pinned.dbPath === openDatabasePath();
}
