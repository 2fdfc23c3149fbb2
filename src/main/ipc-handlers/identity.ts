import { PROFILE_TABLE } from '../../shared/identity/nameSites';
import { phoneticSettings } from '../../shared/identity/phonetics';
import type { MergeSubjectKind } from '../../shared/types/identity/identity';
import { keptUntilWritten } from '../db/keptUntilWritten';
import { failureMessage } from '../services/app/failureMessage';
import { createLogger } from '../services/app/logger';
import { runAct } from '../services/graph/mirror';
import { notedWrite } from '../services/history/notedWrites';
import { absorbSubjectInApp, previewAbsorb } from '../services/identity/absorb';
import { disownSubjectInApp, previewDisown } from '../services/identity/disown';
import { applyDecision } from '../services/identity/identityDecision';
import { listIdentityDecisions } from '../services/identity/identityMerge';
import { assembleIdentityQueueInSlices } from '../services/identity/identityQueue';
import { mergeSubjectInApp } from '../services/identity/mergeSubject';
import { nameNow } from '../services/identity/nameNow';
import { countTriage, listRecordNames, listTriage, listUnrowedRefs } from '../services/identity/nameTriage';
import { promoteAliasInApp } from '../services/identity/promoteAlias';
import { renameCharacterSaved, renameSaved } from '../services/identity/rename';
import { settleWaiting } from '../services/ingestion/earlierFindings/settleWaiting';
import { undoIdentityRun } from '../services/ingestion/parting/undoneRenames';
import { promoteAgainIn, promoteApproved } from '../services/ingestion/tasks/promotionTask';
import { rebuildGraphReplacingAll } from '../services/series/GraphRebuilder';
import { getHandlerContext, handle, handleSeriesWrite, pageRests, pinToSeries } from './frame';

const log = createLogger('IPC');

const LISTS_ARE_READ_MS = 60;
const LATEST_FOLLOW_MS = 500;

/** The page asks for its lists together with such a write, and would wait for them behind all that follows it. */
const listsAreRead = (): Promise<void> => pageRests(LISTS_ARE_READ_MS, LATEST_FOLLOW_MS);

/** The graph still holds the old names, and a later write would find no node: so the page hears of the act after it. */
export async function withRebuild<Result extends { graphRebuildRequired: boolean }>(
  act: Promise<Result>,
): Promise<Result> {
  const result = await act;
  if (result.graphRebuildRequired) await rebuildGraphReplacingAll(getHandlerContext().graphClient, listsAreRead());
  return result;
}

async function answerOf<Result extends { graphRebuildRequired: boolean }>(act: Promise<Result>) {
  const result = await act;
  if (!result.graphRebuildRequired) return { ...result, graphRebuilt: false };
  // Both to their end, since the connection of this write closes with its answer.
  const [rebuilt, settled] = await Promise.allSettled([withRebuild(act), listsAreRead().then(settleWaiting)]);
  if (rebuilt.status === 'rejected') throw rebuilt.reason;
  if (settled.status === 'rejected') throw settled.reason;
  // The act itself is done by now. What isn't promoted here waits for her next promotion.
  await promoteAgainIn(getHandlerContext().graphClient)(settled.value).catch((failure) =>
    log.warn(`What a name has settled was not promoted: ${failureMessage(failure)}`),
  );
  return { ...result, graphRebuilt: true };
}

/** The kind chooses a table. */
function checked(kind: MergeSubjectKind): MergeSubjectKind {
  if (Object.hasOwn(PROFILE_TABLE, kind)) return kind;
  throw new Error(`Only a character, a location or a prop can be merged or ruled on, and "${kind}" is none of them.`);
}

const merge = (kind: MergeSubjectKind, from: string, into: string) =>
  answerOf(notedWrite('merge', () => mergeSubjectInApp(checked(kind), from, into)));

// The rail asks for these on every page.
const standardQueue = keptUntilWritten(() => assembleIdentityQueueInSlices());
const triageCounts = keptUntilWritten(countTriage);

export function registerIdentityChannels(): void {
  handle('identity:assembleQueue', (reach) =>
    reach === 'wide' ? assembleIdentityQueueInSlices(phoneticSettings(reach)) : standardQueue(),
  );
  handleSeriesWrite('identity:decide', (decision) => {
    if (decision.verdict === 'merge' || decision.verdict === 'reject') checked(decision.subjectKind);
    const apply = () => applyDecision(decision);
    // A rejection changes no record, and looking for those that changed would be most of its time.
    return answerOf(decision.verdict === 'reject' ? runAct(apply) : notedWrite(decision.verdict, apply));
  });
  handle('identity:listDecisions', (limit) => listIdentityDecisions(limit));
  handleSeriesWrite('identity:rollbackRun', async ({ runId, losingRef }) => {
    // Without a run, every decision that was ever made would be undone.
    if (!runId) throw new Error('Nothing was undone: no decision was named.');
    const pinned = pinToSeries();
    const { unsaid, ...outcome } = await answerOf(undoIdentityRun(runId, losingRef));
    if (unsaid.length > 0) await promoteApproved({ graph: getHandlerContext().graphClient, pinned }, unsaid);
    return outcome;
  });

  handle('identity:nameNow', nameNow);

  handle('writing:listRecordNames', (kind) => listRecordNames(checked(kind)));
  handle('writing:listUnrowedRefs', (kind) => listUnrowedRefs(checked(kind)));
  handle('writing:listTriage', (kind) => listTriage(checked(kind)));
  handle('writing:countTriage', triageCounts);

  handleSeriesWrite('writing:renameCharacter', (from, to) => answerOf(renameCharacterSaved(from, to)));
  handleSeriesWrite('writing:renameLocation', (from, to) => answerOf(renameSaved('location', from, to)));
  handleSeriesWrite('writing:renameProp', (from, to) => answerOf(renameSaved('prop', from, to)));
  handleSeriesWrite('writing:mergeProp', (from, into) => merge('prop', from, into));
  handleSeriesWrite('writing:mergeSubject', merge);
  handle('writing:previewAbsorb', (kind, request) => previewAbsorb(checked(kind), request));
  handleSeriesWrite('writing:absorbSubject', (kind, request) =>
    answerOf(notedWrite('absorb', () => absorbSubjectInApp(checked(kind), request))),
  );
  handleSeriesWrite('writing:promoteAlias', (kind, request) =>
    answerOf(notedWrite('promote-alias', () => promoteAliasInApp(checked(kind), request))),
  );
  handle('writing:previewDisown', (kind, request) => previewDisown(checked(kind), request));
  handleSeriesWrite('writing:disownSubject', (kind, request) =>
    answerOf(notedWrite('disown', () => disownSubjectInApp(checked(kind), request))),
  );
}
