import { deleteFactsByIds } from '../../../db/queries/facts/bibleFacts';
import { BY_ROLLBACK, listFactsWithEvidenceRows } from '../../../db/queries/facts/evidenceRepairs';
import { clearPromotionStamps, listApprovedUnpromotedCandidates } from '../../../db/queries/ingestion/candidates';
import {
  deleteAllLocationContainments,
  listLocationContainments,
} from '../../../db/queries/records/locationContainments';
import { printLines, repairSeries } from '../../kit/realSeries';
import { idsOf, promoteAllBut } from './promotionSteps';

const readContainments = () => ({ edges: listLocationContainments(), facts: listFactsWithEvidenceRows('containment') });

/** Throws away every "lies in" between locations and promotes them again, so that each one left is cited. */
export const runContainmentRepromote = (dbPath: string): Promise<0 | 1> =>
  repairSeries(dbPath, {}, async () => {
    const before = readContainments();
    const parked = listApprovedUnpromotedCandidates().filter(({ candidateType }) => candidateType !== 'containment');
    deleteFactsByIds(idsOf(before.facts), BY_ROLLBACK);
    deleteAllLocationContainments();
    const reset = clearPromotionStamps('containment');
    printLines([
      `CONTAINMENT_REPROMOTE db=${dbPath}`,
      `before: rows=${before.edges.length} facts=${before.facts.length} · reset ${reset} containment candidates · parked ${parked.length} unrelated approved candidates`,
    ]);

    const { promoted, errors, declined } = await promoteAllBut(parked);
    const { edges, facts } = readContainments();
    const cited = new Set(facts.map(({ subjectRef }) => subjectRef));
    const uncited = edges.filter((edge) => !cited.has(`${edge.childRef}|${edge.parentRef}`));
    const children = uncited.map(({ childRef }) => childRef).join(', ');
    printLines([
      `after:  rows=${edges.length} facts=${facts.length} · promoted=${promoted} errors=${errors.length}`,
      `DECLINED (${declined.length}) — no row, no fact, said out loud:`,
      ...declined.map(({ label, reason, detail }) => `  ✗ "${label}"  [${reason}]${detail ? ` — ${detail}` : ''}`),
      `LEFT-ONLY (uncited rows, MUST be 0): ${uncited.length}${children && ` — ${children}`}`,
    ]);
    return uncited.length === 0 ? 0 : 1;
  });
