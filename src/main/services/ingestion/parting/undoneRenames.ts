import { groupBy } from '../../../../shared/common/groupBy';
import { finishAtOnce } from '../../../../shared/common/steps';
import { asText, isOneOf } from '../../../../shared/common/unknownValues';
import { branchesOf, findNames } from '../../../../shared/disclosure/namesInText';
import { skeletonWords } from '../../../../shared/facts/quotes/wordSkeleton';
import {
  MERGE_SUBJECT_KINDS,
  type MergeSubjectKind,
  type RollbackResult,
} from '../../../../shared/types/identity/identity';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import { inTransaction } from '../../../db/database';
import { isStillShown, listEarlierDrafts, listRevisedTexts } from '../../../db/queries/facts/documents';
import { listCitedCandidates, listFieldsQuoting } from '../../../db/queries/facts/factEvidence';
import { listLedgerEntries } from '../../../db/queries/identity/ledger';
import {
  listApprovedUnpromotedCandidates,
  listCandidatesByDocument,
  listDecided,
  settleCandidate,
  unstampPromotions,
} from '../../../db/queries/ingestion/candidates';
import { notedWrite } from '../../history/notedWrites';
import { rollbackMerges } from '../../identity/identityMerge';
import { finishInSlices } from '../../tasks/inSlices';
import { underNames } from '../chapters/changedNames';
import { identityKey } from '../findings/itemMerge';
import { storedRowOf } from '../findings/recordFields';
import { currentName, latestName } from '../names/currentNames';
import { loadDraftNames, namesBefore } from '../names/earlierNames';
import { prepareParting } from '.';
import type { Joined } from './names';
import { restoreNames } from './records';

/** Who a name of a draft means, once the author has undone the rename that said so. */

/** The name, and those of its words by which a draft calls somebody whom the bible doesn't call so any more. */
function listUnborne(name: string, documentId: string): string[] {
  const { names, inBible } = finishAtOnce(loadDraftNames(documentId));
  const words = skeletonWords(name);
  return [name, ...[...names.keys()].filter((word) => !inBible.has(word) && words.includes(word.toLowerCase()))];
}

const listTextsNaming = (kind: MergeSubjectKind, name: string): Set<string> =>
  new Set(listDecided(kind, name).flatMap(({ documentId }) => documentId ?? []));

/** Gives a test of whether some words name whoever has this name in a text, also by the part of it that is new there. */
function namingTest(name: string, documentId: string): (words: string) => boolean {
  const sought = branchesOf(listUnborne(name, documentId));
  return (words) => finishAtOnce(findNames(words, sought)).size > 0;
}

/** What she has approved of a text that names somebody. */
const listApprovedNaming = (isNamedIn: (words: string) => boolean, documentId: string): IngestionCandidate[] =>
  listCandidatesByDocument(documentId).filter(
    ({ status, title, payload }) =>
      status === 'approved' && isNamedIn([title, ...Object.values(payload).flat().map(asText)].join('\n')),
  );

/**
 * Where a rename is undone, who bore the name is a question again, and so is what she approved by that name alone, without a fact that
 * quotes it. Where several drafts tell the same, the last one asks, and a passage that the book has no longer asks nothing.
 */
function reopenUnnamed(kind: MergeSubjectKind, name: string): void {
  // Where an earlier rename or merge still says who bore the name, nothing is a question.
  if (storedRowOf(kind, name) || latestName(kind, name) !== name) return;
  const cited = listCitedCandidates();
  const revisedTexts = listRevisedTexts();
  const texts = [...listTextsNaming(kind, name)].map((text) => ({ text, drafts: listEarlierDrafts(text) }));
  const askedIn = new Set<string>();
  for (const { text, drafts } of texts.sort((one, other) => other.drafts.length - one.drafts.length)) {
    const isNamedIn = namingTest(name, text);
    for (const candidate of listApprovedNaming(isNamedIn, text)) {
      const { id, rationale, candidateType, title, sourceChunkId, fieldProvenance } = candidate;
      const asksWho = candidateType === kind && isNamedIn(title);
      if (cited.has(id) && !asksWho) continue;
      const finding = identityKey(candidate);
      const passages = [sourceChunkId, ...fieldProvenance.map((entry) => entry.sourceChunkId ?? null)];
      const isTold = passages.some((passage) => isStillShown(revisedTexts, text, passage));
      const asks = isTold && !askedIn.has(`${text} ${finding}`);
      settleCandidate(id, { status: asks ? 'pending' : 'superseded', promotedAt: null, rationale });
      if (asks) for (const draft of drafts) askedIn.add(`${draft} ${finding}`);
    }
  }
}

/**
 * As long as a draft's "Ruth" passes for a renamed Beth, what it tells of her is written of Beth. Once the author has approved Ruth as
 * somebody new, the records name Ruth there, and what was told of her later is promoted once more.
 */
export async function tellOfNewcomers(): Promise<void> {
  for (const [documentId, approved] of groupBy(listApprovedUnpromotedCandidates(), (one) => one.documentId)) {
    const { names, toldNow } = await finishInSlices(loadDraftNames(documentId));
    for (const { candidateType: kind, title } of names.size > 0 ? approved : []) {
      const former = underNames(names, title);
      if (former === title || !isOneOf(MERGE_SUBJECT_KINDS, kind)) continue;
      if (storedRowOf(kind, toldNow({ candidateType: kind, title, payload: {} }).title)) continue;
      const texts = [documentId ?? '', ...listEarlierDrafts(documentId)];
      const findings = texts.flatMap((text) => listApprovedNaming(namingTest(title, text), text));
      const standing = currentName([kind], former);
      inTransaction(() => giveBackToNewcomer(findings, { kind, standing, names: [standing, title] }));
    }
  }
}

/** Has the records name whom these findings mean, and has later findings about the same subjects promoted once more. */
function giveBackToNewcomer(findings: readonly IngestionCandidate[], joined: Joined): void {
  const findingsById = new Map(findings.filter(({ promotedAt }) => promotedAt).map((one) => [one.id, one]));
  for (const place of listFieldsQuoting([...findingsById.keys()])) {
    const finding = findingsById.get(place.candidateId);
    if (finding) restoreNames(place, joined, [{ finding, names: [] }]);
  }
  const laterFindings = [...findingsById.values()].flatMap(({ candidateType, title, promotedAt: since }) =>
    listDecided(candidateType, title).filter(({ promotedAt }) => promotedAt && since && promotedAt >= since),
  );
  unstampPromotions(laterFindings.map(({ id }) => id));
}

/**
 * Undoes merges and renames, and gives each subject what was told of it meanwhile. Where a draft goes on with a name that nobody bears
 * any longer, who that is becomes a question again. `settleWaiting` has to follow, and the promotion of what found no room in the bible
 * during a merge (`unsaid`).
 */
export async function undoIdentityRun(
  runId: string,
  losingRef?: string | null,
): Promise<RollbackResult & { unsaid: string[] }> {
  const merges = listLedgerEntries(runId, losingRef).filter(({ verdict }) => verdict === 'merge');
  // Each two drafts are compared once, which would take too long within the act.
  for (const { subjectKind, canonicalRef } of merges) {
    for (const text of listTextsNaming(subjectKind, canonicalRef)) await finishInSlices(namesBefore(text));
  }
  return notedWrite('undo', () => {
    const finishParting = prepareParting(merges);
    const result = rollbackMerges(runId, losingRef);
    const unsaid = finishParting();
    for (const { subjectKind, canonicalRef } of merges) reopenUnnamed(subjectKind, canonicalRef);
    return { ...result, unsaid };
  });
}
