/*
 * Builds the setting for tests of the writing conversation and gathers it in one room object.
 * roomForEachTest returns that object at once, but its hooks fill main, first, other and chapter
 * only before each test, so these must be read through room when needed and not unpacked early. A
 * test scripts the replies of the model, sends a message, and then follows the result through the
 * history, the pushes and the questions to the author.
 */
import { afterEach, beforeEach, expect, vi } from 'vitest';
import { type DesktopWindow, secretStoreOf } from '../../../desktop';
import { getHandlerContext } from '../../../src/main/ipc-handlers/frame';
import { type Reply, STAND_IN_KEYS } from '../../../src/main/runs/kit/standIn';
import { setIngestProvider, setModelTiers } from '../../../src/main/services/ai/apiKey';
import { setInstallation } from '../../../src/main/services/app/installation';
import { AI_PROVIDERS } from '../../../src/shared/ai/constants';
import { EMPTY_CHARACTER } from '../../../src/shared/records/blankRecords';
import type { SeriesRecord } from '../../../src/shared/types/app/series';
import type { PushArgs, PushName } from '../../../src/shared/types/ipc';
import type { ChapterRecord } from '../../../src/shared/types/sections/book';
import type { ApprovalRequest, ConversationMessage } from '../../../src/shared/types/writing/chat';
import { TIERS } from '../services/lanes/standInProviders';
import { ask, openHandlerContext } from './handlerContext';
import { standInForEachTest } from './providerContext';

/** Beyond every switch: the request goes to the open series. */
export const NOW = 99;

/**
 * The number matches the chapter that the hook makes. Mara has a record in the open series, while
 * the setup makes none for Tom.
 */
export const PLAN = {
  chapterNumber: 3,
  workingTitle: 'The Ford',
  logline: 'Mara crosses.',
  sections: [
    { title: 'Dawn', scenes: [{ location: 'Bank', characters: ['Mara', 'Tom'], keyBeats: ['She wades in'] }] },
  ],
  characterArcs: [],
  characterRoles: { Mara: 'main' },
};

/**
 * Puts all the calls into a single reply. For calls in successive turns, pass several such replies
 * to script.
 */
export const calling = (...calls: [name: string, input: object][]): Reply => ({
  toolCalls: calls.map(([name, input]) => ({ name, input })),
});

/** Gives each test two series with a Mara in each, chapter 3 of the open one in planning, and all three providers. */
export function roomForEachTest() {
  // Has to come before the hook below, which sets again two of the keys that this one unsets.
  const standIn = standInForEachTest();
  const room = {
    standIn,
    dialog: vi.fn<DesktopWindow['ask']>(),
    main: {} as Awaited<ReturnType<typeof openHandlerContext>>,
    first: {} as SeriesRecord,
    other: {} as SeriesRecord,
    chapter: {} as ChapterRecord,

    /** The model gives these replies in turn, and then answers in words. */
    script(...replies: (Reply | Promise<Reply>)[]): void {
      // Replies are taken off the front of this call's own list, so a new call of script drops
      // what was left of the old one. A reply may be a promise, which lets a test keep the model
      // waiting.
      standIn.script.answer = () => replies.shift() ?? { text: 'Done.' };
    },
    send: (text = 'Plan it.', chapterId?: string): Promise<true | undefined> =>
      ask(NOW, 'writing:send', chapterId ?? room.chapter.id, text),
    history: (): Promise<ConversationMessage[]> => ask(NOW, 'writing:getHistory', room.chapter.id),
    pushed: <N extends PushName>(name: N): PushArgs<N>[0][] =>
      room.main.pushes.flatMap(([event, about]) => (event === name ? [about as PushArgs<N>[0]] : [])),
    /** Waits for the nth question to the author, counted from 1. */
    async question(nth: number): Promise<ApprovalRequest> {
      // Wants exactly nth questions since the start of the test. Asking for the first when two
      // have already come waits out the 20 seconds and fails.
      await expect.poll(() => room.pushed('writing:approval').length, { timeout: 20_000 }).toBe(nth);
      return room.pushed('writing:approval').at(-1) as ApprovalRequest;
    },
  };

  // The status names the series, "in Other" or "in First", so a test can tell which Mara was used.
  async function seriesWithMara(name: string): Promise<SeriesRecord> {
    const series = await ask(NOW, 'series:create', { name });
    await ask(NOW, 'writing:createCharacter', { ...EMPTY_CHARACTER, name: 'Mara', currentStatus: `in ${name}` });
    return series;
  }

  beforeEach(async () => {
    room.main = await openHandlerContext();
    setInstallation({ userDataFolder: room.main.folder, isPackaged: false, secrets: secretStoreOf(null) });
    getHandlerContext().window.ask = room.dialog.mockReset().mockResolvedValue(1);
    vi.stubEnv('ANTHROPIC_API_KEY', STAND_IN_KEYS.anthropic);
    vi.stubEnv('GEMINI_API_KEY', STAND_IN_KEYS.google);
    for (const provider of AI_PROVIDERS) setModelTiers(provider, TIERS[provider]);
    setIngestProvider('ollama');
    room.other = await seriesWithMara('Other');
    // Made last, so that the book and chapter below land in this series.
    room.first = await seriesWithMara('First');
    const { id: bookId } = await ask(NOW, 'book:ensure');
    room.chapter = await ask(NOW, 'chapter:create', { bookId, number: 3, title: 'Three', writingStatus: 'planning' });
    // Drops what the setup pushed, so that question counts from the start of the test.
    room.main.pushes.length = 0;
    room.script();
  });
  afterEach(() => room.main.close());
  return room;
}
