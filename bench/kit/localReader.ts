import { copyFileSync } from 'node:fs';
import { secretStoreOf } from '../../desktop';
import { getHandlerContext } from '../../src/main/ipc-handlers/frame';
import { withNeutralProviderEnv } from '../../src/main/runs/kit/gateEnvNeutral';
import { type StandIn, withStandIn } from '../../src/main/runs/kit/standIn';
import { setIngestProvider, setModelTiers } from '../../src/main/services/ai/apiKey';
import { setInstallation } from '../../src/main/services/app/installation';
import { ask, openHandlerContext } from '../../test/main/ipc-handlers/handlerContext';
import { madeUpBook, readPassage } from '../../test/main/ipc-handlers/passageReader';
import { longSeries } from './longSeries';

/** Beyond every switch: the request goes to the open series. */
export const NOW = 99;

const TIERS = { triage: 'qwen2.5:3b', extraction: 'qwen2.5:7b', escalation: 'qwen3:8b' };

export const makeNovel = (): string => madeUpBook({ chapters: 50, peopleAChapter: 100, wordsAParagraph: 30 });

/**
 * What a job works with. The long series is not there until the job calls `openLongSeries`; before
 * that, 'Long' is as empty as it was created.
 */
interface Desk {
  folder: string;
  standIn: StandIn;
  openLongSeries(): Promise<void>;
}

/** Opens a new series behind the channels, with a local model that answers at once. */
export async function withLocalReader(job: (desk: Desk) => Promise<void>): Promise<void> {
  const main = await openHandlerContext();
  const { folder } = main;
  setInstallation({ userDataFolder: folder, isPackaged: false, secrets: secretStoreOf(null) });
  // A handler that asks through the window gets 1 at once, so no measurement waits for a person.
  Object.assign(getHandlerContext().window, { ask: async () => 1 });
  setModelTiers('ollama', TIERS);
  setIngestProvider('ollama');
  const localModels = Object.fromEntries(Object.values(TIERS).map((model) => [model, { context: 131_072 }]));
  // A model's answer comes over the network, so the main loop turns before each.
  const script = { answer: readPassage, localModels, fault: () => ({ delayMs: 1 }) };

  await withNeutralProviderEnv([], () =>
    withStandIn(script, async (standIn) => {
      const long = await ask(NOW, 'series:create', { name: 'Long' });
      await ask(NOW, 'series:create', { name: 'New' });
      async function openLongSeries(): Promise<void> {
        // The file is replaced before the switch, so that the switch opens the long data.
        copyFileSync(longSeries(), long.dbPath);
        await ask(NOW, 'series:switch', long.id);
      }
      await job({ folder, standIn, openLongSeries });
    }),
  ).finally(main.close);
}
