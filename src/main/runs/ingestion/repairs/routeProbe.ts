/*
 * Flags one document as non-canonical, approves its pending candidates, promotes the queue and
 * prints where the subjects ended up. The document is looked up in a copy of the series first, so
 * a name that matches nothing ends the run before the repair begins. Its id then carries over to
 * the series itself. The promotion takes in the whole queue, so the outcome can also include
 * candidates of other documents.
 */
import type { PromotionSummary } from '../../../../shared/types/ingestion/promotion';
import { listDocuments, setDocumentNonCanonical } from '../../../db/queries/facts/documents';
import {
  countApprovedUnpromoted,
  listCandidatesByDocument,
  updateCandidateStatusBulk,
} from '../../../db/queries/ingestion/candidates';
import { assembleVariantRollUp } from '../../../services/audits/variantRollUp';
import { printLines, repairSeries, withCopyOfSeries } from '../../kit/realSeries';
import { errorLines, idsOf, promoteQueue } from './promotionSteps';

/** By its id, else by a part of its title. Without a match it lists what there is. */
function chooseDocument(wanted: string) {
  const documents = listDocuments();
  // An exact id wins over any title. The test for an empty string is needed because every title
  // includes one, and an unset variable would otherwise pick the first document.
  const found =
    documents.find(({ id }) => id === wanted) ??
    documents.find(({ title }) => wanted !== '' && title.toLowerCase().includes(wanted.toLowerCase()));
  if (found) return found;
  console.error(`ROUTE_PROBE_FAIL: no document matching "${wanted}". Available:`);
  for (const { id, title } of documents.slice(0, 20)) console.error(`  ${id}  ${title}`);
  return null;
}

function approvePendingOf(documentId: string): string {
  const pending = listCandidatesByDocument(documentId).filter(({ status }) => status === 'pending');
  const approved = updateCandidateStatusBulk(idsOf(pending), 'approved');
  // Listed again, because the first list holds the statuses from before the update. With 5 pending
  // and 2 approved earlier but not promoted, this finds 7 once the update has gone through.
  const own = listCandidatesByDocument(documentId).filter((one) => one.status === 'approved' && !one.promotedAt);
  return `  approved ${approved} pending candidate(s); queue=${countApprovedUnpromoted()} (${own.length} from this document)`;
}

function outcomeLines(summary: PromotionSummary): string[] {
  const { promoted, skipped, factsWritten, errors, routed, declined, inheritedCanon } = summary;
  // Assembled when this function is called, so it must be called after the promotion for the new
  // variants to be in the roll-up.
  const { figures } = assembleVariantRollUp();
  return [
    `  promoted=${promoted} skipped=${skipped} facts=${factsWritten} errors=${errors.length}`,
    `  ROUTED (${routed.length}) — the variant each non-canonical subject was re-homed onto:`,
    ...routed.map(
      (one) =>
        `    "${one.base}"  →  "${one.variantKey}"   [label: ${one.label}, ${one.reused ? 'reused' : 'created'}]`,
    ),
    `  DECLINED (${declined.length}):`,
    ...declined.map(
      ({ subjectKind, label, reason, detail }) => `    ${subjectKind} "${label}" — ${reason}: ${detail ?? ''}`,
    ),
    `  INHERITED CANON (${inheritedCanon.length}) — kinds with NO variant axis to route to:`,
    ...inheritedCanon.map(({ subjectKind, subjectRef, field }) => `    ${subjectKind} "${subjectRef}".${field}`),
    `  roll-up: ${figures.length} figure(s) with more than one variant`,
    ...figures
      .slice(0, 12)
      .map(({ title, members }) => `    ${title}: ${members.map(({ ref }) => `"${ref}"`).join(' · ')}`),
    ...errorLines('  first errors', summary, 5),
  ];
}

/** Flags a document as not canon, promotes, and tells where its subjects went. */
export async function runRouteProbe(dbPath: string): Promise<0 | 1> {
  const document = await withCopyOfSeries(dbPath, () => chooseDocument(process.env.KELMO_ROUTE_DOC ?? ''));
  if (!document) return 1;
  await repairSeries(dbPath, {}, async () => {
    // The flag has to be set before the promotion, which routes the subjects of non-canonical
    // documents to variants.
    setDocumentNonCanonical(document.id, true);
    // Building this list does part of the work: approvePendingOf changes the statuses, and that
    // has to happen before the queue is promoted below.
    printLines([
      `ROUTE_PROBE db=${dbPath}`,
      `  document: "${document.title}" (${document.id}) — flagged non_canonical`,
      approvePendingOf(document.id),
    ]);
    printLines(outcomeLines(await promoteQueue()));
  });
  // Promotion errors are printed but do not change the outcome; only a document that was not found
  // gives 1.
  return 0;
}
