/*
 * Stores setups with their payoffs and the states of chapters, and gathers what is known of a
 * character up to an episode. Each kind has a pair of translations between record and node, and a
 * small description that ties its rows to its nodes for the shared upsert. The query reads only
 * through the graph client: first the character, then the ties, then the chapter states, with
 * refused values taken out of the first two.
 */
import { parseCharacterStates, toChapter, toSafeInteger, toStringArray } from '../../../shared/common/storedValues';
import type { CharacterKnowledge } from '../../../shared/types/records/characterKnowledge';
import type { ChapterState, SetupPayoffRecord } from '../../../shared/types/records/records';
import { getStoredChapterState, storeChapterState } from '../../db/queries/records/chapterStates';
import type { Given } from '../../db/queries/records/recordStore';
import { getSetupPayoff, storeSetupPayoff } from '../../db/queries/records/setupPayoffs';
import { tiesWithoutRefused, withoutRefused } from '../facts/refusedValues';
import type { GraphClient } from '../graph/GraphClient';
import { getCharacter } from './characters/characters';
import { getCharacterRelationships, tieTypeTeller } from './characters/characterTies';
import { putRecord, putRecordRows } from './mirroredRecords';
import { recordNodes } from './recordNodes';

// Records say episode where the stores say chapter.

/** The nodes alone, for whoever writes many at once. */
export const setupNodes = recordNodes<SetupPayoffRecord>(
  'SetupPayoff',
  (setup) => ({ ...setup, payoffChapter: toChapter(setup.payoffEpisode) }),
  ({ payoffChapter, ...setup }) => ({ ...setup, payoffEpisode: String(payoffChapter) }) as SetupPayoffRecord,
);

/**
 * A record without character states is written with an empty object. On the way back each field is
 * parsed anew, and fields not named here are left behind.
 */
export const chapterStateNodes = recordNodes<ChapterState>(
  'ChapterState',
  ({ episodeNumber, characterStates = {}, ...lists }) => ({ chapterNumber: episodeNumber, characterStates, ...lists }),
  ({ chapterNumber, characterStates, openQuestions, immediateConsequences }) => ({
    episodeNumber: Number(chapterNumber),
    characterStates: parseCharacterStates(characterStates),
    openQuestions: toStringArray(openQuestions),
    immediateConsequences: toStringArray(immediateConsequences),
  }),
);

const setups = {
  kind: 'setup_payoff' as const,
  rows: { get: getSetupPayoff, upsert: storeSetupPayoff },
  nodes: setupNodes,
};
/**
 * The shared upsert knows records by a text key, while these rows are found by number, so `"7"` is
 * turned back into 7 here.
 */
const states = {
  kind: 'chapter_state' as const,
  rows: { get: (chapter: string) => getStoredChapterState(Number(chapter)), upsert: storeChapterState },
  nodes: chapterStateNodes,
};

/**
 * The setup's text is its key, so it must be given even when other fields are left out.
 */
type GivenSetup = Given<SetupPayoffRecord> & { setup: string };

export const upsertSetupPayoffRows = (graph: GraphClient, setupPayoff: GivenSetup): void =>
  putRecordRows(setups, graph, setupPayoff.setup, setupPayoff);
export const upsertSetupPayoff = (graph: GraphClient, setupPayoff: GivenSetup): Promise<void> =>
  putRecord(setups, graph, setupPayoff.setup, setupPayoff);

export const getSetupPayoffs = (graph: GraphClient): Promise<SetupPayoffRecord[]> => setupNodes.list(graph);

/**
 * The episode is made a whole number before it becomes the key, which the row lookup turns into a
 * number again.
 */
export const upsertChapterState = (graph: GraphClient, chapterState: ChapterState): Promise<void> =>
  putRecord(states, graph, String(toSafeInteger(chapterState.episodeNumber)), chapterState);

export const getChapterState = (graph: GraphClient, episodeNumber: number): Promise<ChapterState | null> =>
  chapterStateNodes.get(graph, episodeNumber);

/**
 * Null when there is no such character or when the record is refused.
 */
export async function queryCharacterKnowledge(
  graph: GraphClient,
  characterName: string,
  asOfEpisode: number,
): Promise<CharacterKnowledge | null> {
  const record = await getCharacter(graph, characterName);
  // The filter takes a list, so a missing character goes in as an empty one and comes out
  // undefined.
  const [character] = withoutRefused('character', record ? [record] : []);
  if (!character) return null;
  const { name, currentStatus, secrets, runningThreads } = character;
  // Asks by the name in the record, which the ends of the ties are compared with below.
  const ties = tiesWithoutRefused(await getCharacterRelationships(graph, name));
  const toldType = tieTypeTeller();
  // The episode itself counts: as of 5, states of 3 and 5 stay and 6 goes. Nothing else in the
  // answer is limited by episode.
  const past = (await chapterStateNodes.list(graph)).filter((state) => state.episodeNumber <= Number(asOfEpisode));
  return {
    name,
    currentStatus,
    secrets,
    runningThreads,
    relationships: ties.map((tie) => {
      // The type is left out of `props` because `rel` tells it, as seen from this character.
      const { from, to, type: _, ...props } = tie;
      // The target is the other end, whichever way the tie points: for Ada, both Ada to Bo and Bo
      // to Ada give Bo.
      return { target: from === name ? to : from, rel: toldType(tie, name), props };
    }),
    episodeStates: past.map(({ episodeNumber, characterStates, openQuestions }) => ({
      episodeNumber,
      characterStates,
      openQuestions,
    })),
  };
}
