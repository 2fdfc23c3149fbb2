import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect } from 'vitest';
import { listDocuments } from '../../../../src/main/db/queries/facts/documents';
import { createBook } from '../../../../src/main/db/queries/sections/books';
import { createAuthoredSection } from '../../../../src/main/db/queries/sections/sections';
import { upsertSceneProfile } from '../../../../src/main/db/queries/timeline/sceneProfiles';
import { AUTHORS_SERIES, withOpenedSeries } from '../../../../src/main/runs/kit/realSeries';
import { STAND_IN_KEYS } from '../../../../src/main/runs/kit/standIn';
import type { AiProvider } from '../../../../src/shared/ai/constants';
import { madeUpBook, readPassage } from '../../ipc-handlers/passageReader';
import { TIERS } from '../../services/lanes/standInProviders';
import { citeMaraOften } from './fixtures';
import { rowsOf, type Scratch, testRuns } from './harness';
import { QUOTES } from './installation';

const chosen = (at: Scratch, provider: AiProvider) => ({
  ANTHROPIC_BASE_URL: at.modelHost,
  GOOGLE_GEMINI_BASE_URL: at.modelHost,
  ANTHROPIC_API_KEY: STAND_IN_KEYS.anthropic,
  GEMINI_API_KEY: STAND_IN_KEYS.google,
  KELMO_INGEST_PROVIDER: provider,
  KELMO_MODEL_TIERS: Object.values(TIERS[provider]).join(),
});
const asking = (provider: AiProvider, variables: object) => ({
  variables: (at: Scratch) => ({ ...chosen(at, provider), ...variables }),
});
const SPEND = { KELMO_ALLOW_SPEND: '1' };

/** For these runs start-up opens the registry and the last series, as it does for the window. */
const AFTER_START_UP = { writes: true as const, restores: ['chapters', 'character_profiles', 'bible_facts'] };

const inferMara = (more = {}) => ({
  variables: (at: Scratch) => ({
    ...chosen(at, 'anthropic'),
    KELMO_INFER_LIVE: at.main,
    KELMO_INFER_LIVE_SUBJECTS: 'Mara Voss',
    ...more,
  }),
});
const readPresence = (more = {}) => ({
  variables: (at: Scratch) => ({
    KELMO_PRESENCE_READ: '1',
    KELMO_PRESENCE_READ_DB: at.second,
    KELMO_PRESENCE_READ_MODEL: TIERS.ollama.extraction,
    ...more,
  }),
});

testRuns([
  {
    name: 'what this computer has',
    model: {},
    variables: () => ({ KELMO_INSTALL_PROBE: '1' }),
    says: /^INSTALL_PROBE \{.*"database":\{"loads":true\}/m,
    next: [
      // Without a PATH it starts none of this computer's own programs.
      {
        variables: () => ({ KELMO_AI_APPS_CENSUS: '1', PATH: '' }),
        says: /^AI_APPS_CENSUS .*"reachable":true,"models":3/m,
      },
      {
        ...asking('google', { KELMO_MODEL_LINKS_CENSUS: '1' }),
        says: [/gemini-2\.5-pro +listed/, /^MODEL_LINKS_CENSUS (.*"listOk":true){3}/m],
      },
    ],
  },
  {
    name: 'Gemini is asked only with leave to spend',
    model: { answer: () => ({ json: { payload: { occupation: 'pilot' } } }) },
    ...asking('google', { KELMO_GEMINI_PAYLOAD_PROBE: '1' }),
    writes: true,
    code: 1,
    says: 'Nothing has been sent',
    next: [
      {
        ...asking('google', { KELMO_GEMINI_PAYLOAD_PROBE: '1', ...SPEND }),
        writes: true,
        code: 1,
        // Its second variant is the schema that the stand-in refuses.
        says: ['VERDICT: POPULATED', 'PAYLOAD_PROBE_FAIL Gemini 400'],
      },
    ],
  },
  {
    name: 'the ghostwriter passes only when it has called a tool',
    model: {
      answer: (_, number) => (number === 1 ? { toolCalls: [{ name: 'list_drafts', input: {} }] } : { text: 'One.' }),
    },
    ...asking('ollama', { KELMO_WRITERS_ROOM_LOCAL_PROOF: 'run' }),
    ...AFTER_START_UP,
    says: 'WRITERS_ROOM_LOCAL_PROOF_OK',
    next: [
      {
        ...asking('ollama', { KELMO_WRITERS_ROOM_LOCAL_PROOF: 'run' }),
        writes: true,
        code: 1,
        says: 'PROOF_FAIL: no tool',
      },
    ],
  },
  {
    name: 'a wording that moves the verdicts is told from noise',
    model: {
      answer: (question) =>
        question.system.includes('fiction story-bible')
          ? { json: { type: 'book_prose', worth: 'low', book_relevance: 'low' } }
          : readPassage(question),
    },
    prepare: (at) => writeFileSync(join(at.cwd, 'book.md'), madeUpBook({ chapters: 2, peopleAChapter: 1 })),
    ...asking('ollama', { KELMO_TRIAGE_WORDING_PROOF: 'run', KELMO_TRIAGE_WORDING_SOURCE: 'book.md' }),
    ...AFTER_START_UP,
    says: [/WORDING\): +0\/2 identical/, /NOISE\): +2\/2 identical/, 'TRIAGE_WORDING_PROOF_DONE'],
  },
  {
    name: 'a local model writes from the briefs of a book',
    model: { answer: () => ({ text: 'The tide came in.' }) },
    prepare: (at) =>
      withOpenedSeries(at.third, () => createAuthoredSection(createBook({ title: 'Salt', number: 1 }).id, 'The end')),
    ...asking('ollama', {
      KELMO_WRITING_RUN: '1',
      KELMO_WRITING_RUN_BOOK: 'Salt',
      KELMO_WRITING_RUN_MODEL: 'qwen2.5:7b',
    }),
    ...AFTER_START_UP,
    says: ['▸ third-series / Salt', '4. WALL-CLOCK', /scene +5 untruncated: 4–4 words/],
  },
  {
    name: 'a character is inferred only with leave to spend, and as one of this book',
    model: {
      answer: ({ system }) => ({
        json: {
          fields: [
            {
              field: 'coreMotivation',
              value: system.includes(AUTHORS_SERIES.main) ? 'duty' : 'a wager',
              confidence: 'high',
              reasoning: 'She stays.',
              passage_indices: [1],
            },
          ],
        },
      }),
    },
    prepare: citeMaraOften,
    ...inferMara(),
    ...AFTER_START_UP,
    code: 1,
    says: 'INFER_LIVE ABORT',
    next: [
      {
        ...inferMara(SPEND),
        writes: true,
        says: ['backup   :', 'INFER_LIVE_RESULT'],
        check: async (at) =>
          expect(await rowsOf(at.main, "SELECT origin FROM bible_facts WHERE asserted_value = 'duty'")).toEqual([
            { origin: 'inferred' },
          ]),
      },
    ],
  },
  {
    name: 'who is only named in a scene is read into a live series only when that is asked for',
    model: {
      answer: () => ({
        json: {
          answers: [
            { name: 'Tomas Voss', presence: 'named-only', elsewhere: 'at his desk', quote: QUOTES.clerk, reason: '' },
          ],
        },
      }),
    },
    prepare: (at) =>
      withOpenedSeries(at.second, () =>
        upsertSceneProfile(
          { name: 'The harbour', participants: ['Mara Voss', 'Tomas Voss'] },
          { chapterId: null, documentId: listDocuments()[0]?.id ?? null, charStart: 0, charEnd: 200 },
        ),
      ),
    ...readPresence(),
    code: 1,
    says: 'is a LIVE corpus',
    next: [
      {
        ...readPresence({ KELMO_PRESENCE_READ_LIVE: '1' }),
        writes: true,
        says: ['backup   :', 'The harbour — named only: Tomas Voss', 'PRESENCE_READ_OK read'],
      },
    ],
  },
]);
