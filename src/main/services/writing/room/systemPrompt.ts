import { setImmediate as nextTurn } from 'node:timers/promises';
import { CLAUDE_MAX_TOKENS } from '../../../../shared/ai/constants';
import { byName } from '../../../../shared/common/collator';
import { groupBy } from '../../../../shared/common/groupBy';
import { createMultiSearch } from '../../../../shared/common/multiSearch';
import { SINGLETON } from '../../../../shared/types/facts/bible';
import type { ChapterRecord } from '../../../../shared/types/sections/book';
import { getStoredChapterState } from '../../../db/queries/records/chapterStates';
import { listCharacterRelationships } from '../../../db/queries/records/characters/characterRelationships';
import { listLocationProfiles, withRoomsInOrder } from '../../../db/queries/records/locationProfiles';
import { getSeriesBible } from '../../../db/queries/records/seriesBible';
import { listStoryArcs, withPointsInOrder } from '../../../db/queries/records/storyArcs';
import { getSection } from '../../../db/queries/sections/sections';
import { listCastSketches } from '../../../db/queries/writing/castSketches';
import { requiredContext } from '../../ai/ollama/ollamaContext';
import { relationshipSubjectRef } from '../../facts/authoredWrites';
import { withoutRefused } from '../../facts/refusedValues';
import type { ChatModel, ChatRequest } from '../../lanes/writersRoomChatModels';
import { tieTypeTeller } from '../../records/characters/characterTies';
import { listChapterDrafts } from './chapterDrafts';
import { buildWritersRoomPrompt, type PromptCharacter, type WritersRoomPromptData } from './writersRoomPrompt';

async function listCast(): Promise<PromptCharacter[]> {
  const ties = withoutRefused('relationship', listCharacterRelationships(), ({ fromRef, toRef, relType }) =>
    relationshipSubjectRef(fromRef, toRef, relType),
  );
  const toldType = tieTypeTeller();
  const ends = ties.flatMap(({ fromRef: from, toRef: to, relType: type, relation }) => [
    { of: from, other: to, type, relation },
    ...(to === from ? [] : [{ of: to, other: from, type: toldType({ from, to, type }, to), relation }]),
  ]);
  const tiesOf = groupBy(ends, (end) => end.of);
  await nextTurn();
  return withoutRefused('character', listCastSketches())
    .sort(byName)
    .map((character) => Object.assign(character, { relationships: tiesOf.get(character.name) ?? [] }));
}

/** In a long series each of these steps takes tens of milliseconds, so others have their turn between them. */
async function readPromptData(chapter: ChapterRecord): Promise<WritersRoomPromptData> {
  const characters = await listCast();
  await nextTurn();
  const bible = getSeriesBible();
  return {
    bible: withoutRefused('series_bible', bible ? [bible] : [], () => SINGLETON)[0] ?? null,
    characters,
    locations: withoutRefused('location', listLocationProfiles().map(withRoomsInOrder)).sort(byName),
    arcs: withoutRefused('story_arc', listStoryArcs().map(withPointsInOrder)).sort(byName),
    previousState: getStoredChapterState(chapter.number - 1),
    drafts: listChapterDrafts(chapter),
    chapterNumber: chapter.number,
    writingStatus: chapter.writingStatus,
  };
}

/** Letters of the scripts that put blanks between their words. */
const WORD_CHARACTER = /[\p{Cased}\p{N}]/u;

/** Parts the records that a text calls by their name or an alias from the names of the others. */
function splitByMention<Named extends { name: string; aliases?: string[] }>(records: Named[], text: string) {
  const needles = records.flatMap((record) =>
    [record.name, ...(record.aliases ?? [])].filter(Boolean).map((name) => ({ name, record })),
  );
  const mentioned = new Set<Named>();
  createMultiSearch(needles.map(({ name }) => name))(text, (index, end) => {
    const { name, record } = needles[index] as (typeof needles)[number];
    if (!WORD_CHARACTER.test(text.charAt(end - name.length - 1) + text.charAt(end))) mentioned.add(record);
  });
  return {
    own: records.filter((record) => mentioned.has(record)),
    others: records.filter((record) => !mentioned.has(record)).map(({ name }) => name),
  };
}

/**
 * The system text for a chapter. Where the whole cast is more than the model can hold, only those are described whom
 * the chapter, its drafts or its conversation name, and `notice` tells the author so.
 */
export async function buildSystemPrompt(
  chapter: ChapterRecord,
  model: ChatModel,
  { transcript, tools }: Omit<ChatRequest, 'system'>,
): Promise<{ system: string; notice?: string }> {
  const window = await model.trainedContext();
  const demand = {
    schemaChars: JSON.stringify(tools).length,
    inputChars: JSON.stringify(transcript).length,
    outputTokens: CLAUDE_MAX_TOKENS,
  };
  const fits = (system: string) => !window || requiredContext({ ...demand, systemChars: system.length }) <= window;
  const data = await readPromptData(chapter);
  const whole = buildWritersRoomPrompt(data);
  await nextTurn();
  if (fits(whole)) return { system: whole };

  const aboutChapter = [
    chapter.title,
    chapter.synopsis,
    getSection(chapter.id)?.body,
    ...data.drafts.map(({ content }) => content),
    ...transcript.map((entry) => (entry.role === 'tool' ? '' : entry.text)),
  ].join('\n');
  const people = splitByMention(data.characters, aboutChapter);
  const places = splitByMention(data.locations, aboutChapter);
  const shortened = (characters: string[], locations: string[]) =>
    buildWritersRoomPrompt({
      ...data,
      characters: people.own,
      locations: places.own,
      others: { characters, locations },
    });
  const withNames = shortened(people.others, places.others);
  const [system, theRest] = fits(withNames) ? [withNames, 'the rest by name'] : [shortened([], []), 'none of the rest'];
  if (system.length >= whole.length) return { system: whole };
  return {
    system,
    notice: `Your story bible is too long to send all of it to ${model.model}. It is given in full the characters (${people.own.length}) and places (${places.own.length}) named in this chapter or this conversation, and ${theRest}; it can look any of them up.`,
  };
}
