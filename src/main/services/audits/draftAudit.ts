import { auditDraft, type DraftAuditSources } from '../../../shared/audits/draftAudit';
import type { DraftAudit } from '../../../shared/types/audits/audit';
import { currentDatabasePath, runInSeriesContext } from '../../db/database';
import { loadScopeIndex } from '../../db/queries/audits/scopeIndex';
import { getRun } from '../../db/queries/ingestion/ingestionRuns';
import { readBook } from '../map/movement/movementGraph';
import { letOthersWork } from '../tasks/inSlices';
import { getGraphAudit } from './graphAudit';
import { auditAllMaps } from './movementAudits';
import { assembleTemporalAudit } from './temporalAudit';

function readDraft(runId: string) {
  const run = getRun(runId);
  return { runId, run, index: loadScopeIndex(run?.documentId ?? null) };
}

export const buildDraftAudit = (runId: string, sources: DraftAuditSources): DraftAudit =>
  auditDraft({ ...readDraft(runId), series: readBook() }, sources);

/** What the material of one reading collided with. */
export const assembleDraftAudit = (runId: string): Promise<DraftAudit> =>
  // On a connection of its own: the author may open another series between two steps.
  runInSeriesContext(currentDatabasePath(), async () => {
    const structural = await getGraphAudit();
    await letOthersWork();
    const book = readBook();
    const maps = await auditAllMaps(book);
    await letOthersWork();
    const temporal = assembleTemporalAudit(book.events);
    await letOthersWork();
    const draft = readDraft(runId);
    await letOthersWork();
    return auditDraft({ ...draft, series: book }, { structural, temporal, ...maps });
  });
