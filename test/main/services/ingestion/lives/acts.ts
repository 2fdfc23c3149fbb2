import { expect } from 'vitest';
import { listFactsForSubject, setFactCanonical } from '../../../../../src/main/db/queries/facts/bibleFacts';
import {
  listAllCandidates,
  listCandidatesByStatus,
  updateCandidate,
  updateCandidateStatusBulk,
} from '../../../../../src/main/db/queries/ingestion/candidates';
import { listCharacterProfiles } from '../../../../../src/main/db/queries/records/characters/characterProfiles';
import { listBooks } from '../../../../../src/main/db/queries/sections/books';
import { listChapters } from '../../../../../src/main/db/queries/sections/chapters';
import { getSectionTexts, updateSectionBody } from '../../../../../src/main/db/queries/sections/sections';
import { deletedWrite } from '../../../../../src/main/services/history/savedWrites';
import { listIdentityDecisions } from '../../../../../src/main/services/identity/identityMerge';
import { mergeSubject } from '../../../../../src/main/services/identity/mergeSubject';
import { renameSubject } from '../../../../../src/main/services/identity/rename';
import { runChapterSpineDetection } from '../../../../../src/main/services/ingestion/chapterSpineRun';
import { runConsolidation } from '../../../../../src/main/services/ingestion/consolidation';
import { settleWaiting } from '../../../../../src/main/services/ingestion/earlierFindings/settleWaiting';
import { undoIdentityRun } from '../../../../../src/main/services/ingestion/parting/undoneRenames';
import { runPromotion } from '../../../../../src/main/services/ingestion/promotion';
import { toResolution } from '../../../../../src/main/services/lanes/consolidationResolver';
import { updateStoryArc } from '../../../../../src/main/services/records/arcGraph';
import {
  createCharacter,
  deleteCharacterRows,
  updateCharacter,
} from '../../../../../src/main/services/records/characters/characters';
import { type Act, expectCited, listWaiting } from './kit';
import { readAll, type Told } from './sentences';

/** What an author may do on an evening beside handing in a text, and what she may look up. */

/** Somebody changes the bible itself: the ghostwriter, or she. */
const changeBible =
  (actor: 'tool' | 'human') =>
  (sentence: string): Act =>
  async ({ graph }) => {
    const [{ candidateType, title, payload }] = readAll(sentence) as [Told];
    const { name, ...changes } = payload;
    await (candidateType === 'story_arc' ? updateStoryArc : updateCharacter)(graph, title, changes, actor);
  };
export const ghostwriter = changeBible('tool');
export const author = changeBible('human');

/** She takes a sentence out of its chapter here, or writes another in its place. */
export const strike =
  (sentence: string, instead = 'It rained.'): Act =>
  () => {
    for (const { id, body } of listBooks().flatMap((one) => getSectionTexts(listChapters(one.id).map(({ id }) => id))))
      if (body.includes(sentence)) updateSectionBody(id, body.replace(sentence, instead));
  };

/** She types into a card that waits for her. */
export const correct =
  (title: string, payload: Record<string, unknown>, newTitle?: string): Act =>
  () => {
    for (const one of listCandidatesByStatus('pending').filter((each) => each.title === title))
      updateCandidate(one.id, { payload: { ...one.payload, ...payload }, ...(newTitle && { title: newTitle }) });
  };

/** Two names of one person in the bible. */
export const merge =
  (from: string, into: string): Act =>
  () =>
    mergeSubject('character', from, into);

/** She takes back the last merge. */
export const undoMerge: Act = async ({ graph }) => {
  const [last] = listIdentityDecisions();
  const { unsaid } = await undoIdentityRun(last?.runId ?? '');
  await runPromotion(graph, undefined, undefined, unsaid);
};

/** She answers the last card of this name that waits, or puts the last one that she has answered back among them. */
export const rule =
  (title: string, status: 'approved' | 'rejected' | 'pending'): Act =>
  () => {
    const isPutBack = status === 'pending';
    const cards = listAllCandidates().filter((one) => one.title === title && (one.status !== 'pending') === isPutBack);
    updateCandidateStatusBulk(
      cards.slice(-1).map(({ id }) => id),
      status,
    );
  };

/** She has the chapters of her texts detected. */
export const detect: Act = async (series) => {
  await runChapterSpineDetection();
  series.asked = listWaiting();
};

/** She promotes only what she has said yes to so far. */
export const promoteApproved: Act = async (series) => {
  await runPromotion(series.graph);
  await settleWaiting();
  series.asked = listWaiting();
};

/** She gives somebody another name in the bible, and what waits is settled by it. */
export const rename =
  (from: string, to: string): Act =>
  async (series) => {
    renameSubject('character', from, to);
    const renewed = await settleWaiting();
    if (renewed.length > 0) await runPromotion(series.graph, undefined, undefined, renewed);
    series.asked = listWaiting();
  };

/** Consolidate makes one card of the first two that wait, and may word it anew. */
export const consolidate =
  (name: string, payload = {}): Act =>
  () =>
    runConsolidation({
      resolver: {
        resolve: async () => [
          toResolution('cluster-0', { groups: [{ canonical_title: name, member_indexes: [0, 1], payload }] }),
        ],
      },
      book: { title: 'Salt', logline: '' },
    });

/** Those who only stand in the bible, as ties need them. */
export const enter =
  (...names: string[]): Act =>
  async ({ graph }) => {
    for (const name of names) await createCharacter(graph, { name });
  };

/** Who stands in the bible by now, and nobody else. */
export const cast =
  (...names: string[]): Act =>
  () =>
    expect(new Set(listCharacterProfiles().map(({ name }) => name))).toEqual(new Set(names));

/** She leaves what the bible says of somebody out of the canon. */
export const outOfCanon =
  (name: string): Act =>
  () => {
    for (const { id } of listFactsForSubject('character', name)) setFactCanonical(id, false, 'human');
  };

/** She deletes somebody from the bible. */
export const remove =
  (name: string): Act =>
  ({ graph }) =>
    deletedWrite('character', name, () => deleteCharacterRows(graph, name));

/** What the bible says of this cites these words by now, and no others. */
export const cites =
  (...sentences: [string, ...string[]]): Act =>
  () =>
    expectCited(sentences[0], sentences.join(' '));
