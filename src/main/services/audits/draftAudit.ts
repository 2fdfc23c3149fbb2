import { auditDraft, type DraftAuditSources } from '../../../shared/audits/draftAudit';
import type { DraftAudit } from '../../../shared/types/audits/audit';
import { currentDatabasePath, runInSeriesContext } from '../../db/database';
import { loadScopeIndex, loadScopeIndexAside } from '../../db/queries/audits/scopeIndex';
import { getRun } from '../../db/queries/ingestion/ingestionRuns';
import { readBook } from '../map/movement/movementGraph';
import { letOthersWork } from '../tasks/inSlices';
import { getGraphAudit } from './graphAudit';
import { auditAllMaps } from './movementAudits';
import { assembleTemporalAudit } from './temporalAudit';

export function buildDraftAudit(runId: string, sources: DraftAuditSources): DraftAudit {
  const run = getRun(runId);
  return auditDraft({ runId, run, index: loadScopeIndex(run?.documentId ?? null), series: readBook() }, sources);
}

/** What the material of one reading collided with. */
export const assembleDraftAudit = (runId: string): Promise<DraftAudit> =>
  // On a connection of its own: the author may open another series between two steps.
  runInSeriesContext(currentDatabasePath(), async () => {
    const structural = await getGraphAudit();
    await letOthersWork();
    const { book, ...maps } = await auditAllMaps();
    await letOthersWork();
    const temporal = assembleTemporalAudit(book.events);
    await letOthersWork();
    const run = getRun(runId);
    const index = await loadScopeIndexAside(run?.documentId ?? null);
    return auditDraft({ runId, run, index, series: book }, { structural, temporal, ...maps });
  });
