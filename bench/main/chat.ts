import { copyFileSync } from 'node:fs';
import { secretStoreOf } from '../../desktop';
import { closeDatabase, getRawDatabase, initDatabase } from '../../src/main/db/database';
import { getHandlerContext } from '../../src/main/ipc-handlers/frame';
import { tiersOf } from '../../src/main/runs/kit/providerState';
import { STAND_IN_KEYS, withStandIn } from '../../src/main/runs/kit/standIn';
import { setIngestProvider, setModelTiers } from '../../src/main/services/ai/apiKey';
import { setInstallation } from '../../src/main/services/app/installation';
import { ask, openHandlerContext } from '../../test/main/ipc-handlers/handlerContext';
import { show, showAmount, showHold, within } from '../kit/figures';
import { longSeries } from '../kit/longSeries';
import { longestHoldMs, median } from '../kit/timing';

const MODELS = [
  ['anthropic', 'claude-opus-4-8'],
  ['google', 'gemini-2.5-pro'],
  ['ollama', 'qwen2.5:7b'],
] as const;
const LOCAL_WINDOW = 32_768;
const BOOKS = [1, 3, 10];
/** The longest system text, with the tools and the message. */
const MOST_CHARS = 210_000;
const RUNS = 5;
/** Beyond every switch: the request goes to the open series. */
const NOW = 99;

/** Leaves of the ten books' cast and places as many as the first `books` would have. Answers the chapters of the last one. */
async function openFirstBooks(dbPath: string, books: number) {
  closeDatabase();
  copyFileSync(longSeries(), dbPath);
  initDatabase(dbPath);
  const raw = getRawDatabase();
  for (const table of ['character_profiles', 'location_profiles']) {
    const count = raw.prepare(`SELECT count(*) FROM ${table}`).pluck().get() as number;
    raw.prepare(`DELETE FROM ${table} WHERE rowid > ?`).run((count * books) / 10);
  }
  const isThere = '(SELECT name FROM character_profiles)';
  raw.exec(`DELETE FROM character_relationships WHERE from_ref NOT IN ${isThere} OR to_ref NOT IN ${isThere}`);
  const { id } = (await ask(NOW, 'book:list')).find(({ number }) => number === books) as { id: string };
  return (await ask(NOW, 'chapter:list', id)).slice(-RUNS);
}

/** What leaves with one message to the ghostwriter, and how long after "Send", in a story of one, three and ten books. */
export async function measure(): Promise<void> {
  const main = await openHandlerContext();
  setInstallation({ userDataFolder: main.folder, isPackaged: false, secrets: secretStoreOf(null) });
  getHandlerContext().window.ask = async () => 1;
  Object.assign(process.env, { ANTHROPIC_API_KEY: STAND_IN_KEYS.anthropic, GEMINI_API_KEY: STAND_IN_KEYS.google });
  const { dbPath } = await ask(NOW, 'series:create', { name: 'Long' });

  await withStandIn({}, async (standIn) => {
    let arrived = 0;
    standIn.script.localModels['qwen2.5:7b'] = { context: LOCAL_WINDOW };
    standIn.script.answer = () => {
      arrived = performance.now();
      return { text: 'Done.' };
    };
    for (const books of BOOKS) {
      const chapters = await openFirstBooks(dbPath, books);
      for (const [provider, model] of MODELS) {
        setModelTiers(provider, tiersOf(model));
        setIngestProvider(provider);
        const [waits, holds] = [[] as number[], [] as number[]];
        for (const { id } of chapters) {
          const hold = await longestHoldMs(async () => {
            const began = performance.now();
            await ask(NOW, 'writing:send', id, 'Outline this chapter.');
            if (arrived < began) throw new Error(`Nothing was sent: ${JSON.stringify(main.pushes.at(-1))}`);
            waits.push(arrived - began);
          });
          holds.push(hold);
        }
        const story = `${books} ${books === 1 ? 'book' : 'books'}, ${provider}`;
        show(within(300, `send to the request, ${story}`), median(waits));
        showHold(median(holds));
        const sent = JSON.stringify(standIn.questions.at(-1)?.body).length;
        showAmount(within(MOST_CHARS, `characters of the request, ${story}`), sent, '');
      }
    }
  });
  await main.close();
}
