/*
 * Checks what a character can be said to know as of a given episode. Two linked characters and one
 * chapter state are written to a graph, then read back through getChapterState and
 * queryCharacterKnowledge. The state is stored under a chapter number but comes back with an
 * episode number, and the query may only return states up to the episode asked for.
 */
import { getChapterState, queryCharacterKnowledge } from '../../services/records/chapterKnowledge';
import { addCharacterRelationship, createCharacter } from '../../services/records/characters/characterGraph';
import { CLOSINGS } from '../kit/closings';
import { withGraph } from '../kit/graph';
import { must, selfCheck } from '../kit/selfCheck';

export const runChapterKnowledgeSmoke = (): Promise<0 | 1> =>
  selfCheck({ name: 'CKNOW_SMOKE', closing: CLOSINGS.summary }, () =>
    withGraph(async (graph) => {
      const known = { secrets: 'knows the cipher', runningThreads: 'the audit' };
      await createCharacter(graph, { name: 'Ada', currentStatus: 'active', ...known });
      await createCharacter(graph, { name: 'Grace', currentStatus: 'active' });
      await addCharacterRelationship(graph, 'Ada', 'Grace', 'KNOWS', 'tool', { relation: 'mentor' });
      // Written as a raw node, which fixes the stored form: the map of character states is JSON
      // text, while the two others are lists of strings. The reader has to treat them differently.
      await graph.writeTransaction(
        'CREATE (:ChapterState {chapterNumber: 1, characterStates: $states, openQuestions: $questions, immediateConsequences: $consequences})',
        {
          states: JSON.stringify({ Ada: 'suspicious' }),
          questions: ['who tipped them off?'],
          consequences: ['the vault is locked'],
        },
      );

      const state = await getChapterState(graph, 1);
      const isFirst = state?.episodeNumber === 1 && state.characterStates.Ada === 'suspicious';
      must(isFirst, 'getChapterState JSON-map / chapter→episode round-trip failed');
      const hasLists =
        state?.openQuestions[0] === 'who tipped them off?' && state.immediateConsequences[0] === 'the vault is locked';
      must(hasLists, 'getChapterState STRING[] round-trip failed');

      // Asked as of episode 3, so the state of chapter 1 is included.
      const ada = await queryCharacterKnowledge(graph, 'Ada', 3);
      must(ada?.name === 'Ada' && ada.secrets === 'knows the cipher', 'queryCharacterKnowledge core mismatch');
      const [tie] = ada?.relationships ?? [];
      must(tie?.target === 'Grace' && tie.rel === 'KNOWS', 'queryCharacterKnowledge relationship reuse failed');
      // The rest pattern also catches surplus entries, so exactly one state may come back.
      const [past, ...more] = ada?.episodeStates ?? [];
      const isPast = past?.episodeNumber === 1 && past.characterStates.Ada === 'suspicious' && more.length === 0;
      must(isPast, 'queryCharacterKnowledge episodeStates (≤asOf) failed');
      // As of episode 0 the state of chapter 1 still lies ahead. The character must be found all
      // the same, with an empty list and not null.
      const grace = await queryCharacterKnowledge(graph, 'Grace', 0);
      must(grace?.episodeStates.length === 0, 'queryCharacterKnowledge graceful-empty (asOf<chapter) failed');
      return `rels→${ada?.relationships.length}, states→${ada?.episodeStates.length}`;
    }),
  );
