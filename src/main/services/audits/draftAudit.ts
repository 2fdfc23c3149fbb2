import { setImmediate as letOthersWork } from 'node:timers/promises';
import { auditDraft, type DraftAuditSources } from '../../../shared/audits/draftAudit';
import type { DraftAudit } from '../../../shared/types/audit';
import { currentDatabasePath, runInSeriesContext } from '../../db/database';
import { loadScopeIndex } from '../../db/queries/audits/scopeIndex';
import { getRun } from '../../db/queries/ingestion/ingestionRuns';
import type { GraphClient } from '../graph/GraphClient';
import { type Book, readBook } from '../map/movement/movementGraph';
import { getGraphAudit } from './graphAudit';
import { auditAllMaps } from './movementAudits';
import { assembleTemporalAudit } from './temporalAudit';

/** `series` is what the sources were made from, for whoever still holds it. */
export function buildDraftAudit(runId: string, sources: DraftAuditSources, series: Book = readBook()): DraftAudit {
  const run = getRun(runId);
  return auditDraft({ runId, run, series, index: loadScopeIndex(run?.documentId ?? null) }, sources);
}

/** What the material of one reading collided with. */
export const assembleDraftAudit = (runId: string, graph: GraphClient): Promise<DraftAudit> =>
  // On a connection of its own: the author may open another series between two steps.
  runInSeriesContext(currentDatabasePath(), async () => {
    const structural = await getGraphAudit(graph);
    const book = readBook();
    const maps = await auditAllMaps(book);
    await letOthersWork();
    const temporal = assembleTemporalAudit(book.events);
    await letOthersWork();
    return buildDraftAudit(runId, { structural, temporal, ...maps }, book);
  });
