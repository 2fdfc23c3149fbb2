import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { secretStoreOf } from '../../../../desktop';
import { getScenePresenceRow, markScenePresenceAuthored } from '../../../../src/main/db/queries/timeline/sceneProfiles';
import { setInstallation } from '../../../../src/main/services/app/installation';
import { presenceReaderFor } from '../../../../src/main/services/lanes/ingestEngines';
import { applyPresenceAnswers } from '../../../../src/main/services/lanes/scenePresence';
import { StubScenePresenceReader } from '../../../../src/main/services/lanes/scenePresenceReader';
import { listTasks } from '../../../../src/main/services/tasks/taskRegistry';
import {
  type PresenceReadOptions,
  presenceDigest,
  runPresenceRead,
} from '../../../../src/main/services/timeline/scenePresenceRun';
import { AI_PROVIDERS, type AiProvider } from '../../../../src/shared/ai/constants';
import type { PresenceAnswer } from '../../../../src/shared/types/timeline/scenePresence';
import { emptySeriesForEachTest } from '../../emptySeries';
import { standInProvidersForEachTest, TIERS } from '../lanes/standInProviders';
import { plantScenes } from './scenes';

emptySeriesForEachTest();
const standIn = standInProvidersForEachTest();
beforeAll(() => {
  const userDataFolder = mkdtempSync(join(tmpdir(), 'presence-'));
  setInstallation({ userDataFolder, isPackaged: false, secrets: secretStoreOf(null) });
  return () => rmSync(userDataFolder, { recursive: true, force: true });
});

const TEXT = "Mara read that Otto's cell lay in Paris, far from any sea.";
const AWAY: PresenceAnswer = {
  name: ' otto',
  presence: 'named-only',
  elsewhere: 'Paris',
  quote: 'Otto’s cell lay in Paris',
  reason: '',
};

test.each<[Partial<PresenceAnswer>[], string | null]>([
  [[{}], null],
  [[{ quote: 'Otto’s cell […] far from any sea' }], null],
  [[{ quote: 'far from any sea ... Otto’s cell' }], 'quote-not-in-span'],
  [[{ quote: 'lay in Paris' }], 'quote-too-short'],
  [[{ quote: '' }], 'quote-missing'],
  [[{ elsewhere: ' ' }, { quote: '' }], 'no-elsewhere'],
  [[{}, { presence: 'present' }], 'conflicting-answers'],
  [[{ name: 'Ines' }], 'no-answer'],
])('the answers %j keep Otto in the scene for: %s', (answers, why) => {
  const verdict = applyPresenceAnswers(
    ['Otto', 'OTTO'],
    answers.map((changes) => ({ ...AWAY, ...changes })),
    TEXT,
  );
  expect(verdict).toMatchObject(
    why ? { mentioned: [], kept: [{ name: 'Otto', why }] } : { mentioned: ['Otto'], kept: [] },
  );
});

const QUIET = { seriesTitle: 'Salt Road', emit: () => {} };
const readWith = (provider: AiProvider) =>
  runPresenceRead(presenceReaderFor(provider, TIERS[provider].extraction), QUIET);

test.each(AI_PROVIDERS)('%s: a whole answer is stored, and a cut one is asked for again', async (provider) => {
  plantScenes({ Letter: TEXT, Cut: 'They walked.' }, ['Mara', 'Otto']);
  const asked: string[] = [];
  standIn.script.answer = ({ user, body }) => {
    asked.push(JSON.stringify(body));
    return { json: { answers: [AWAY] }, cutOff: user.includes('Scene: Cut') };
  };
  const summary = await readWith(provider);
  expect(summary).toMatchObject({
    read: 1,
    namesMoved: 1,
    failed: [{ scene: 'Cut', error: 'the answer hit the output budget' }],
  });
  expect(asked[0]).toContain('"temperature":0');
  expect(getScenePresenceRow('Letter')).toMatchObject({ mentioned: ['Otto'], presenceReadKey: summary.readKey });

  await expect(readWith(provider)).rejects.toThrow('output budget');
  expect(asked).toHaveLength(3);
  expect(listTasks().filter(({ title }) => title.endsWith('1 scene'))[0]?.state).toBe('failed');
});

test.each(AI_PROVIDERS)('%s: a scene for which nonsense came is not taken for one that was read', async (provider) => {
  plantScenes({ Letter: TEXT, Walk: 'They walked.' }, ['Mara', 'Otto']);
  standIn.script.answer = ({ user }) => ({ json: { answers: user.includes('Scene: Walk') ? 'none' : [AWAY] } });
  expect(await readWith(provider)).toMatchObject({ read: 1, failed: [{ scene: 'Walk' }] });
  expect(getScenePresenceRow('Walk')?.presenceReadKey).toBeFalsy();
});

test('a scene on which the author rules while it is read stays hers, and the others are read', async () => {
  plantScenes({ Letter: TEXT, Walk: TEXT }, ['Mara', 'Otto']);
  standIn.script.answer = () => {
    markScenePresenceAuthored('Letter');
    return { json: { answers: [AWAY] } };
  };
  expect(await readWith('ollama')).toMatchObject({ read: 1, failed: [], skippedAuthor: 1 });
  expect([getScenePresenceRow('Letter')?.mentioned, getScenePresenceRow('Walk')?.mentioned]).toEqual([[], ['Otto']]);
});

test("a read skips what was read, unless forced, and always the author's scenes", async () => {
  plantScenes({ Letter: TEXT, Walk: 'They walked.', Ruled: 'They sat.', Blank: '   ' }, ['Otto']);
  plantScenes({ Nobody: 'Rain.' });
  markScenePresenceAuthored('Ruled');
  const reader = new StubScenePresenceReader(new Map([['Letter', [AWAY]]]));
  const read = (options: Partial<PresenceReadOptions>) => runPresenceRead(reader, { ...QUIET, ...options });
  const skipped = { scenesTotal: 5, skippedAuthor: 1, skippedNoSpan: 1, skippedNoParticipants: 1 };

  await expect(read({ only: ['Walk', 'Gone'] })).rejects.toThrow('no scene named: Gone');
  const [first, second, forced] = [await read({ limit: 1 }), await read({}), await read({ force: true })];
  expect([first, second, forced]).toMatchObject([
    { ...skipped, read: 1 },
    { ...skipped, read: 1, skippedAlreadyRead: 1 },
    { ...skipped, read: 2 },
  ]);
  expect(presenceDigest({ scenes: [...second.scenes, ...first.scenes] })).toBe(presenceDigest(forced));
});
