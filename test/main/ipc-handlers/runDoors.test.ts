import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { MessageQuestion } from '../../../desktop';
import { setSetting } from '../../../src/main/db/queries/app/settings';
import { setFactCanonical, upsertFact } from '../../../src/main/db/queries/facts/bibleFacts';
import { upsertSeriesBible } from '../../../src/main/db/queries/records/seriesBible';
import { admitSource, authorisationInput, windowAsks } from '../../../src/main/ipc-handlers/runDoors';
import { tiersOf } from '../../../src/main/runs/kit/providerState';
import { createStandIn, STAND_IN_KEYS } from '../../../src/main/runs/kit/standIn';
import { setModelTiers } from '../../../src/main/services/ai/apiKey';
import { authoriseRun, spendFor } from '../../../src/main/services/ai/runAuthorisation';
import { resolveBookIdentity } from '../../../src/main/services/ingestion/bookIdentity';
import { type AiProvider, INGEST_PROVIDER_META_KEY } from '../../../src/shared/ai/constants';
import { ask, openHandlerContext } from './handlerContext';
import { standInForEachTest } from './providerContext';

/**
 * Ollama already holds a model that no test here chooses, and the runs on ollama below meet the
 * question "Start anyway".
 */
const standIn = standInForEachTest(createStandIn({ residentModels: { 'stranger:70b': 4e10 } }));
let main: Awaited<ReturnType<typeof openHandlerContext>>;

beforeEach(async () => {
  main = await openHandlerContext();
});
afterEach(() => main.close());

/** An author who presses these buttons, and then closes every question. */
function authorPressing(...buttons: number[]) {
  const shown: MessageQuestion[] = [];
  return {
    shown,
    async ask(question: MessageQuestion): Promise<number> {
      shown.push(question);
      // A press of 0 counts as a press, since ?? passes over only a missing value. A question that
      // names no cancel button is closed with 0.
      return buttons.shift() ?? question.cancelButton ?? 0;
    },
  };
}

// The first three files are refused although the author presses 1, so their message offers no way
// on. Only the HTML notes depend on the answer. Endings count in capitals too, and says is null
// where no question may appear.
test.each([
  { file: 'Novel.PDF', holds: '\0', presses: [1], admitted: false, says: 'Novel.txt"' },
  { file: 'Saga.KelmoBundle', holds: 'text', presses: [1], admitted: false, says: 'is a Taleweft series bundle' },
  { file: 'wide.html', holds: 'a\0b\0', presses: [1], admitted: false, says: 'such as UTF-16' },
  { file: 'notes.HTM', holds: 'text', presses: [], admitted: false, says: 'nothing in it has been redacted' },
  { file: 'notes.html', holds: 'text', presses: [1], admitted: true, says: 'nothing in it has been redacted' },
  { file: 'novel.md', holds: 'text', presses: [], admitted: true, says: null },
])('the doors of a picked file: $file', async ({ file, holds, presses, admitted, says }) => {
  const author = authorPressing(...presses);
  writeFileSync(join(main.folder, file), holds);
  expect(await admitSource(author, join(main.folder, file))).toBe(admitted);
  expect(author.shown.map(({ detail }) => detail)).toEqual(says ? [expect.stringContaining(says)] : []);
});

const OVERRIDE = 'Run it on Claude (Anthropic) anyway';

// offered holds the second button of each question in turn. Google has no key here, so the first
// question offers Anthropic instead; accepting it leads to the spend question, and with the one
// press used up that is closed, which ends in "cancelled".
test.each<{ chosen: AiProvider; presses: number[]; offered: string[]; ends: string }>([
  { chosen: 'anthropic', presses: [], offered: ['Send to it'], ends: 'cancelled' },
  { chosen: 'anthropic', presses: [1], offered: ['Send to it'], ends: 'anthropic' },
  { chosen: 'google', presses: [], offered: [OVERRIDE], ends: 'Gemini (Google) is set to read your notes' },
  { chosen: 'google', presses: [1], offered: [OVERRIDE, 'Send to it'], ends: 'cancelled' },
  { chosen: 'ollama', presses: [], offered: ['Start anyway'], ends: 'cancelled' },
  { chosen: 'ollama', presses: [1], offered: ['Start anyway'], ends: 'ollama' },
])('the questions before a run on $chosen, pressing $presses', async ({ chosen, presses, offered, ends }) => {
  vi.stubEnv('ANTHROPIC_API_KEY', STAND_IN_KEYS.anthropic);
  // What lets a run without a window go on answers nothing for an author who is there.
  vi.stubEnv('KELMO_ALLOW_SPEND', '1');
  vi.stubEnv('KELMO_ALLOW_COTENANCY', '1');
  setModelTiers('anthropic', tiersOf('claude-sonnet-4-6'));
  setModelTiers('ollama', tiersOf('qwen2.5:7b'));
  setSetting(INGEST_PROVIDER_META_KEY, chosen);
  const author = authorPressing(...presses);

  const input = { ...authorisationInput(), spend: spendFor('Read', { model: 'it' }) };
  // Turns three endings into one text: the provider of an accepted run, "cancelled" for a refused
  // one, or the message of an error.
  const outcome = await authoriseRun(input, windowAsks(author)).then(
    (answer) => (answer.ok ? answer.provider : 'cancelled'),
    (failure) => failure.message,
  );
  // Only the opening is compared, so a long error message can be given in the table by its first
  // words.
  expect(outcome.slice(0, ends.length)).toBe(ends);
  expect(author.shown.map(({ buttons }) => buttons[1])).toEqual(offered);
  const askedOfTheCloud = standIn.seen.filter(({ provider }) => provider !== 'ollama').map(({ path }) => path);
  // A cloud provider may be contacted only after the author has agreed, and then with a single
  // request. Calls to ollama are left out of the count.
  expect(askedOfTheCloud).toEqual(ends === 'anthropic' ? ['/v1/models'] : []);
});

test('the spend question names Settings only when the models come from there', async () => {
  vi.stubEnv('ANTHROPIC_API_KEY', STAND_IN_KEYS.anthropic);
  setModelTiers('anthropic', tiersOf('claude-sonnet-4-6'));
  setSetting(INGEST_PROVIDER_META_KEY, 'anthropic');
  const author = authorPressing();
  // Without a run of its own, the input falls back on the stored provider and tiers. The same
  // author closes both questions, which are then compared in order.
  for (const run of [undefined, { provider: 'anthropic', tiers: tiersOf('claude-opus-4-8') } as const]) {
    await authoriseRun({ ...authorisationInput(), run, spend: spendFor('Read') }, windowAsks(author));
  }
  expect(author.shown.map(({ detail }) => detail)).toEqual([
    expect.stringContaining('already chosen in Settings'),
    expect.stringContaining('that you chose for it just now'),
  ]);
});

test('a run is graded against the open story, and a title in canon that differs is noted', async () => {
  await ask(0, 'series:create', { name: 'Harbour Lights' });
  upsertSeriesBible({ title: '[TITLE]', logline: 'A pitch' });
  // The bracketed title does not count as one, so the name of the series takes its place, while
  // the logline is used as it stands.
  expect(authorisationInput()).toEqual({ book: { title: 'Harbour Lights', logline: 'A pitch' } });

  upsertSeriesBible({ title: 'The Salt Road' });
  const subject = { subjectKind: 'series_bible', subjectRef: 'singleton', field: 'title' } as const;
  const { id } = upsertFact({ ...subject, assertedValue: 'Salt Road', origin: 'authored', confidence: 'high' });
  // The fact says "Salt Road" and the record "The Salt Road". While the fact is out of canon the
  // difference gives no note; once it is in canon, the note quotes it.
  setFactCanonical(id, false, 'human');
  expect(resolveBookIdentity().note).toBeNull();
  setFactCanonical(id, true, 'human');
  expect(resolveBookIdentity().note).toContain('calls itself "Salt Road"');
});
