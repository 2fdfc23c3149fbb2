import { JOINED_SHAPES, type JoinedShape, rewriteParts } from '../../../../shared/identity/nameRewrites';
import { type MergeSite, SITES } from '../../../../shared/identity/nameSites';
import type { FactOp, TableRow } from '../../../../shared/types/identity/identityLedger';
import { makeClaimKey } from '../../../db/queries/facts/citationReviewQueue';
import { EVIDENCE, FACTS } from '../../../db/queries/identity/namedFacts';
import { findSiteRows, keyAfter, readingPicker, type SiteRow } from '../../../db/queries/identity/siteRows';
import {
  countRowsOf,
  deleteRows,
  hasRow,
  rowOf,
  rowsOf,
  tableExists,
  updateRows,
  valuesOf,
} from '../../../db/queries/identity/tableRows';
import type { Merge } from './merge';
import { archiveValue, citeNoLonger, isHerWord, keepOutOfCanon, keepRulings } from './restatedFacts';
import { applySite, dropRows, rewriteRow } from './rowMoves';

const DISCLOSURES = 'fact_disclosures';

/** Who knows a fact hangs on its id, and would be deleted with it. It moves as a name does, from one id to the other. */
const DISCLOSED_FACTS: MergeSite = {
  table: DISCLOSURES,
  column: 'fact_id',
  shape: 'scalar',
  kinds: ['character', 'location', 'prop'],
  uniqueWith: ['knower_kind', 'knower_ref', 'event_kind', 'reader_profile'],
  note: 'the fact that somebody knows',
};

const FINDING_ID_SITES = SITES.filter(({ shape }) => shape === 'pipe-segments');

/** A finding about who knows a fact has the fact's id in its own, so its dismissal goes along. */
function moveDisclosures(id: string, winningFactId: string, merge: Merge): void {
  const ofFact: Merge = { ...merge, kind: 'character', losing: id, canonical: winningFactId };
  if (applySite(DISCLOSED_FACTS, ofFact)) for (const site of FINDING_ID_SITES) applySite(site, ofFact);
}

/** Passages overlap, so one place may have been read for both names. An undo has the row from the ledger. */
function dropCitedTwice(rows: readonly TableRow[], winningFactId: string): void {
  for (const { id = null, quote = null, document_id = null, char_start = null } of rows) {
    const isCited = char_start !== null && hasRow(EVIDENCE, { fact_id: winningFactId, quote, document_id, char_start });
    if (isCited) deleteRows(EVIDENCE, { id });
  }
}

/** What became of a fact, as far as that depends on whether it was moved, folded or dropped. */
type Outcome = Pick<FactOp, 'winningFactId' | 'movedEvidenceIds' | 'deletedEvidence' | 'movedEvidence'>;

function foldFact({ id: losingId, asserted_value = null }: TableRow, winningFactId: string, merge: Merge): Outcome {
  const id = String(losingId);
  const movedEvidence = rowsOf(EVIDENCE, { fact_id: id });
  if (!hasRow(FACTS, { id: winningFactId, asserted_value })) merge.payload.rowOps.push(...citeNoLonger(movedEvidence));
  dropCitedTwice(movedEvidence, winningFactId);
  updateRows(EVIDENCE, { fact_id: id }, { fact_id: winningFactId });
  const citationsLeft = countRowsOf(EVIDENCE, { fact_id: id });
  if (citationsLeft > 0) {
    throw new Error(
      `refusing to delete fact ${id}: ${citationsLeft} citations still point at it — deleting it now would CASCADE them away (the 19-08 trap)`,
    );
  }
  moveDisclosures(id, winningFactId, merge);
  deleteRows(FACTS, { id });
  return { winningFactId, movedEvidenceIds: movedEvidence.map((row) => String(row.id)), movedEvidence };
}

function dropFact(id: string, merge: Merge): Outcome {
  const deletedEvidence = rowsOf(EVIDENCE, { fact_id: id });
  if (tableExists(DISCLOSURES)) dropRows(merge, DISCLOSURES, { fact_id: id });
  merge.result.citationsLost += deleteRows(EVIDENCE, { fact_id: id });
  deleteRows(FACTS, { id });
  return { winningFactId: null, movedEvidenceIds: [], deletedEvidence };
}

/** Whether the fact would tie the kept name to itself, or put it inside itself. */
function isSelfReferring({ shape }: MergeSite, { cell }: SiteRow, merge: Merge): boolean {
  if (JOINED_SHAPES[shape as JoinedShape]?.names !== 2) return false;
  const [nameA, nameB] = rewriteParts(shape as JoinedShape, cell, merge, readingPicker(merge)) ?? [];
  return nameA === nameB;
}

/** The kept record says something else: what the author typed or confirmed of the other one goes to the archive. */
export function archiveHerWord(losingFact: TableRow, subjectRef: string, { payload, decidedBy }: Merge): void {
  if (!isHerWord(losingFact)) return;
  payload.archivedIds = [...(payload.archivedIds ?? []), ...archiveValue(String(losingFact.id), subjectRef, decidedBy)];
}

function moveFact(site: MergeSite, row: SiteRow, losingFact: TableRow, merge: Merge): Outcome {
  const id = String(losingFact.id);
  if (isSelfReferring(site, row, merge)) {
    archiveHerWord(losingFact, row.cell, merge);
    return dropFact(id, merge);
  }
  const { result } = merge;
  const isDeclined = merge.declines?.(String(losingFact.field));
  // Asked now: an earlier name of the same group may have brought the field along since the plan was made.
  const [winner] = valuesOf(FACTS, 'id', keyAfter(site, row));
  const countsAsRow = site.shape === 'relationship-triple' || site.shape === 'skill-pipe';
  if (winner) {
    const saysTheSame = hasRow(FACTS, { id: winner, asserted_value: losingFact.asserted_value ?? null });
    if (!saysTheSame) archiveHerWord(losingFact, row.rewritten, merge);
    if (!isDeclined) merge.payload.rowOps.push(...keepRulings(losingFact, String(winner)));
    const outcome = foldFact(losingFact, String(winner), merge);
    result[countsAsRow ? 'rowsRewritten' : 'factsMergedEvidence'] += 1;
    if (!countsAsRow) result.citationsReparented += outcome.movedEvidenceIds.length;
    return outcome;
  }
  updateRows(FACTS, { id }, { subject_ref: row.rewritten });
  if (isDeclined && site.shape === 'scalar') merge.payload.rowOps.push(...keepOutOfCanon(losingFact));
  result[countsAsRow ? 'rowsRewritten' : 'factsRenamed'] += 1;
  const evidenceIds = site.shape === 'scalar' ? valuesOf(EVIDENCE, 'id', { fact_id: id }) : [];
  return { winningFactId: null, movedEvidenceIds: evidenceIds.map(String) };
}

/** Files the facts of a site under the kept name. Where it has the field already, only the citations go over. */
export function applyFactSite(site: MergeSite, merge: Merge): void {
  for (const row of findSiteRows(site, merge) ?? []) {
    const losingFactRow = rowOf(FACTS, row.key) as TableRow;
    const losingFactId = String(losingFactRow.id);
    merge.payload.factOps.push({
      losingFactId,
      field: String(losingFactRow.field),
      ...moveFact(site, row, losingFactRow, merge),
      losingFactRow,
      subjectRefBefore: row.cell,
    });
  }
}

const CLAIMS = 'citation_review_queue';

/** Claims that wait for review are filed as facts are. */
export const claimSiteOf = (factSite: MergeSite): MergeSite => ({ ...factSite, table: CLAIMS, uniqueWith: undefined });

/** A claim's key holds its subject's name: under the old key, a claim that was judged would be queued once more. */
export function applyClaimSite(site: MergeSite, merge: Merge): void {
  const winners = new Map<unknown, string | null>(
    merge.payload.factOps.map((op) => [op.losingFactId, op.winningFactId]),
  );
  for (const { key, rewritten } of findSiteRows(site, merge) ?? []) {
    const claim = rowOf(CLAIMS, key) as Record<string, string>;
    const { document_id = null, subject_kind = '', field = '' } = claim;
    const claimKey = makeClaimKey(document_id, subject_kind, rewritten, field, claim.claim ?? '');
    const values = {
      subject_ref: rewritten,
      claim_key: hasRow(CLAIMS, { claim_key: claimKey }) ? null : claimKey,
      fact_id: winners.get(claim.fact_id),
    };
    for (const [column, newValue] of Object.entries(values)) {
      const oldValue = String(claim[column]);
      if (newValue) rewriteRow(merge, { table: CLAIMS, keyBefore: key, keyAfter: key, column, oldValue, newValue });
    }
  }
}
