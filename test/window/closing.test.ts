/*
 * Kills the application during a billed reading and starts it again on the same data folder, to
 * show that the reading is finished without being sent twice. The provider belongs to the test and
 * outlives both starts, so its lists of questions and batches count what the two processes asked
 * together.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { STAND_IN_KEYS } from '../../src/main/runs/kit/standIn';
import { madeUpBook, readPassage } from '../main/ipc-handlers/passageReader';
import { TIERS } from '../main/services/lanes/standInProviders';
import { Dialogs, startApplication, until } from './kit';
import { startProviders } from './providers';

test('what Claude reads after the application was killed is there at the next start, and paid for once', async () => {
  const providers = await startProviders({ answer: readPassage, pollsWhileRunning: 1 });
  const { standIn, stop } = providers;
  onTestFinished(stop);
  const environment = {
    ...providers.environment,
    ANTHROPIC_API_KEY: STAND_IN_KEYS.anthropic,
    KELMO_INGEST_PROVIDER: 'anthropic',
    KELMO_MODEL_TIERS: Object.values(TIERS.anthropic).join(),
  };
  const killed = await startApplication({ environment });
  const { page, userDataFolder } = killed;
  await page.getByRole('button', { name: 'Create your first story' }).click();
  await page.keyboard.type('The Salt Road\n');
  await page.getByRole('heading', { name: 'The Salt Road' }).waitFor();
  const file = join(userDataFolder, 'salt.md');
  writeFileSync(file, madeUpBook());
  // Not awaited, since the run cannot go on before the dialog below is answered. The kill also
  // breaks this call, so its failure is swallowed.
  await page.evaluate((path) => void taleweft.ingestion.runFunnel(path, {}).catch(() => undefined), file);
  const dialogs = await Dialogs.of(page);
  await dialogs.press('Send it');
  // A poll of the second batch proves that it was handed in, so the kill falls after both batches
  // were sent.
  await until(() => standIn.batches[1]?.polls);
  process.kill(killed.pid, 'SIGKILL');
  await killed.ended;
  // Counted after the process has ended, or a question sent between the signal and the end would
  // be missed.
  const asked = standIn.questions.length;

  const next = await startApplication({ userDataFolder, environment });
  await until(async () => (await next.page.evaluate(() => taleweft.task.list()))[0]?.state === 'done');
  const { rows } = await next.page.evaluate(() => taleweft.ingestion.listCandidates());
  expect([rows.length, standIn.questions.length, standIn.batches.length]).toEqual([8, asked, 2]);
  await next.close();
}, 180_000);
