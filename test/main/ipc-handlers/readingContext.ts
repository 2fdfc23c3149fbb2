import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, vi } from 'vitest';
import { type DesktopWindow, secretStoreOf } from '../../../desktop';
import { getHandlerContext } from '../../../src/main/ipc-handlers/frame';
import { createStandIn, STAND_IN_KEYS } from '../../../src/main/runs/kit/standIn';
import { setIngestProvider, setModelTiers } from '../../../src/main/services/ai/apiKey';
import { setPollIntervalForGates } from '../../../src/main/services/ai/batchPolling';
import { setInstallation } from '../../../src/main/services/app/installation';
import { __resetTaskRegistryForTest } from '../../../src/main/services/tasks/taskRegistry';
import { AI_PROVIDERS } from '../../../src/shared/ai/constants';
import type { SeriesRecord } from '../../../src/shared/types/app/series';
import { TIERS } from '../services/lanes/standInProviders';
import { ask, openHandlerContext } from './handlerContext';
import { isTriage, madeUpBook, readPassage } from './passageReader';
import { standInForEachTest } from './providerContext';

/** Beyond every switch: the request goes to the open series. */
export const NOW = 99;
export const PEOPLE = 8;

export const standIn = createStandIn({ answer: readPassage });
/**
 * These mocks live as long as the file. The hook copies them onto the window of each new context
 * and resets them, so no answer carries over from one test to the next.
 */
export const window = { ask: vi.fn<DesktopWindow['ask']>(), chooseFile: vi.fn<DesktopWindow['chooseFile']>() };
export let main: Awaited<ReturnType<typeof openHandlerContext>>;
/** The open one. */
export let first: SeriesRecord;
export let other: SeriesRecord;
export let book: string;

/**
 * Works only after the hook has opened main, as the file goes into its folder. A second call with
 * the same name overwrites the first file.
 */
export function fileWith(name: string, text: string | Buffer): string {
  writeFileSync(join(main.folder, name), text);
  return join(main.folder, name);
}

/** Gives each test of the file two series, a book, and three providers that read it. */
export function readingForEachTest(): void {
  standInForEachTest(standIn);
  beforeEach(async () => {
    main = await openHandlerContext();
    setInstallation({ userDataFolder: main.folder, isPackaged: false, secrets: secretStoreOf(null) });
    Object.assign(getHandlerContext().window, window);
    window.ask.mockReset().mockResolvedValue(1);
    window.chooseFile.mockReset();
    vi.stubEnv('ANTHROPIC_API_KEY', STAND_IN_KEYS.anthropic);
    vi.stubEnv('GEMINI_API_KEY', STAND_IN_KEYS.google);
    setPollIntervalForGates(1);
    for (const provider of AI_PROVIDERS) setModelTiers(provider, TIERS[provider]);
    setIngestProvider('ollama');
    // The series made last is the open one, so First has to follow Other.
    other = await ask(NOW, 'series:create', { name: 'Other' });
    first = await ask(NOW, 'series:create', { name: 'First' });
    book = fileWith('book.md', `by Ada Quill\n\n${madeUpBook()}`);
  });
  afterEach(async () => {
    __resetTaskRegistryForTest();
    await main.close();
  });
}

export const candidates = async () => (await ask(NOW, 'ingestion:listCandidates')).rows;
export const candidateIds = async () => (await candidates()).map(({ id }) => id);
export const approveAll = async () => ask(NOW, 'ingestion:updateStatusBulk', await candidateIds(), 'approved');
export const extractions = () => standIn.questions.filter((question) => !isTriage(question));

/** Does something while the model has the nth passage to read. */
export function duringExtraction(nth: number, job: () => Promise<unknown>): void {
  standIn.script.answer = async (question) => {
    if (!isTriage(question) && extractions().length === nth) await job();
    return readPassage(question);
  };
}
