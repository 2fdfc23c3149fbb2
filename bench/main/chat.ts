import { copyFileSync } from 'node:fs';
import { secretStoreOf } from '../../desktop';
import { closeDatabase, initDatabase } from '../../src/main/db/database';
import { getHandlerContext } from '../../src/main/ipc-handlers/frame';
import { tiersOf } from '../../src/main/runs/kit/providerState';
import { STAND_IN_KEYS, withStandIn } from '../../src/main/runs/kit/standIn';
import { setIngestProvider, setModelTiers } from '../../src/main/services/ai/apiKey';
import { setInstallation } from '../../src/main/services/app/installation';
import { ask, openHandlerContext } from '../../test/main/ipc-handlers/handlerContext';
import { show, showHold, within } from '../kit/figures';
import { longSeries } from '../kit/longSeries';
import { longestHoldMs, median } from '../kit/timing';

const MODELS = [
  ['anthropic', 'claude-opus-4-8'],
  ['google', 'gemini-2.5-pro'],
  ['ollama', 'qwen2.5:7b'],
] as const;
const RUNS = 5;
/** Beyond every switch: the request goes to the open series. */
const NOW = 99;

/** From "Send" in the writers' room until the provider has the request, on a long series. */
export async function measure(): Promise<void> {
  const main = await openHandlerContext();
  setInstallation({ userDataFolder: main.folder, isPackaged: false, secrets: secretStoreOf(null) });
  getHandlerContext().window.ask = async () => 1;
  Object.assign(process.env, { ANTHROPIC_API_KEY: STAND_IN_KEYS.anthropic, GEMINI_API_KEY: STAND_IN_KEYS.google });
  const { dbPath } = await ask(NOW, 'series:create', { name: 'Long' });
  closeDatabase();
  copyFileSync(longSeries(), dbPath);
  initDatabase(dbPath);
  const chapters = await ask(NOW, 'chapter:list', (await ask(NOW, 'book:ensure')).id);

  await withStandIn({}, async (standIn) => {
    let arrived = 0;
    standIn.script.answer = () => {
      arrived = performance.now();
      return { text: 'Done.' };
    };
    for (const [provider, model] of MODELS) {
      setModelTiers(provider, tiersOf(model));
      setIngestProvider(provider);
      const [waits, holds] = [[] as number[], [] as number[]];
      for (const { id } of chapters.slice(0, RUNS)) {
        const hold = await longestHoldMs(async () => {
          const began = performance.now();
          await ask(NOW, 'writing:send', id, 'Outline this chapter.');
          if (arrived < began) throw new Error(`Nothing was sent: ${JSON.stringify(main.pushes.at(-1))}`);
          waits.push(arrived - began);
        });
        holds.push(hold);
      }
      show(within(300, `send to the request, ${provider}`), median(waits));
      showHold(median(holds));
    }
  });
  await main.close();
}
