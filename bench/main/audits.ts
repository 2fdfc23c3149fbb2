/*
 * Times the continuity audits on a long world, each for its usual time and for its longest hold of
 * the main loop. The timeline, the local maps and the passages are put in place first, since the
 * audits run on that shared database. showAudit does the measuring for all of them and writes to a
 * place before each run.
 */
import { getRawDatabase, inTransaction } from '../../src/main/db/database';
import { openRun } from '../../src/main/db/queries/ingestion/ingestionRuns';
import { listPlaces, touchPlace } from '../../src/main/db/queries/map/mapPlaces';
import { assembleDraftAudit } from '../../src/main/services/audits/draftAudit';
import { getGraphAudit } from '../../src/main/services/audits/graphAudit';
import {
  assembleFrameContinuityAuditInSlices,
  assembleSpatialAuditInSlices,
  auditAllMaps,
} from '../../src/main/services/audits/movementAudits';
import { assembleTemporalAuditInSlices } from '../../src/main/services/audits/temporalAudit';
import { assembleTraversalAuditInSlices } from '../../src/main/services/audits/traversalAudit';
import { assembleFrameMovementInSlices } from '../../src/main/services/map/movement/frameMovement';
import { connect } from '../../src/main/services/map/places/traversalGraph';
import { deriveTimeline } from '../../src/main/services/timeline/deriveTimeline';
import { show, showHold, within } from '../kit/figures';
import { addLocalMaps, MAPS } from '../kit/localMaps';
import { withLongWorld } from '../kit/longWorld';
import { longestHoldMs, medianMs } from '../kit/timing';

/** Roads that fork from one place on, so that hardly any move is along a single one. */
function addPassages(): void {
  // Every place but the first is joined to an earlier one, at a third of its index. Places 1, 2
  // and 3 hang on place 0, and places 4, 5 and 6 on place 1, so the roads form one tree that
  // reaches every place.
  const names = listPlaces().map(({ name }) => name);
  for (const [at, refA] of names.slice(1).entries()) {
    connect({ subjectKind: 'location', refA, refB: names[Math.floor(at / 3)] ?? '' });
  }
}

async function showAudit(what: string, audit: () => unknown, goalMs = 1000): Promise<void> {
  // The movement is kept until something is written.
  const placeId = listPlaces()[0]?.id ?? '';
  // The audit's own answer is handed on, so the timers wait for it when it is a promise. It runs
  // only if touchPlace answers with something truthy.
  const afterWrite = () => touchPlace(placeId) && audit();
  // Three runs give the time, and a fourth, with a write of its own, gives the hold.
  show(within(goalMs, what), await medianMs(3, afterWrite));
  showHold(await longestHoldMs(afterWrite));
}

async function showMaps(): Promise<void> {
  await showAudit('the globe', assembleSpatialAuditInSlices);
  await showAudit('one local map', () => assembleFrameContinuityAuditInSlices('map-1'));
  await showAudit(`the globe and ${MAPS} local maps`, () => auditAllMaps());
}

function showDraft(): Promise<void> {
  // Plucked to the bare id. The query sets no order, so the audit can't count on a particular
  // book.
  const documentId = getRawDatabase().prepare<[], string>('SELECT id FROM documents').pluck().get();
  // Opened once, outside the measured time: the repeated audits all look at this same run.
  const runId = openRun({ id: 'reading', kind: 'ingest', documentId });
  return showAudit(`a draft, over ${MAPS} local maps`, () => assembleDraftAudit(runId), 3000);
}

/** The continuity audits of a long series. */
export const measure = (): Promise<void> =>
  withLongWorld(async () => {
    deriveTimeline();
    // The maps have to be there before the audits below that ask for map-1 by its id.
    inTransaction(addLocalMaps);
    inTransaction(addPassages);
    await showAudit('the graph', getGraphAudit);
    await showAudit('the timeline', assembleTemporalAuditInSlices);
    await showAudit('the passages', assembleTraversalAuditInSlices);
    await showAudit('movement on a local map', () => assembleFrameMovementInSlices('map-1'));
    await showMaps();
    await showDraft();
  });
