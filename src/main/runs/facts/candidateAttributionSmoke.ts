/*
 * Checks how the run id of a candidate becomes an attribution: whether the run is known, which AI
 * it used and which reading of the series it was. Made-up runs go through buildRunIndex and
 * resolveCandidateAttribution, and judge compares each result with the expected value by deep
 * equality. The two case builders compute their whole list before judge reports any of it. The
 * last two checks read source text instead: that the page imports and calls the resolver, and that
 * the resolver imports only shared code.
 */
import { isDeepStrictEqual } from 'node:util';
import { AI_PROVIDER_LABELS } from '../../../shared/ai/constants';
import {
  attributionLabel,
  buildRunIndex,
  resolveCandidateAttribution,
} from '../../../shared/facts/candidateAttribution';
import type { IngestionRun } from '../../../shared/types/ingestion/ingestionRun';
import { CLOSINGS } from '../kit/closings';
import { importedPath } from '../kit/codeText';
import { type Recorder, selfCheck } from '../kit/selfCheck';
import { findModule, standsOnlyInComments } from '../kit/sourceText';

/**
 * Not in alphabetical order, where opus would stand before sonnet, so a resolver that sorted the
 * models would fail 1f.
 */
const MODELS = ['claude-haiku-4-5', 'claude-sonnet-4-6', 'claude-opus-4-8'];

const run = (id: string, given: Partial<IngestionRun> = {}): IngestionRun => ({
  id,
  documentId: 'doc-1',
  kind: 'ingest',
  hand: '',
  materialKind: '',
  disposition: '',
  provider: 'anthropic',
  modelsUsed: [],
  state: 'done',
  startedAt: '2026-08-01T15:02:12.000Z',
  finishedAt: null,
  error: null,
  logPath: '',
  chunks: 0,
  candidatesCreated: 0,
  chunksSubmitted: null,
  chunksFailed: null,
  inputTokens: 0,
  outputTokens: 0,
  cacheReadTokens: 0,
  cacheWriteTokens: 0,
  ...given,
});

// The middle one's id sorts first, so a numbering by id fails as one by place in the list does.
const THREE = [
  run('07fd2716', { modelsUsed: [...MODELS], startedAt: '2026-08-01T15:02:12.000Z' }),
  run('040cd1c2', { modelsUsed: [...MODELS], startedAt: '2026-08-01T15:32:07.000Z' }),
  run('a7484f52', { modelsUsed: [...MODELS], startedAt: '2026-08-01T17:55:18.000Z' }),
];

const among = (runs: IngestionRun[], id: string | null) => resolveCandidateAttribution(id, buildRunIndex(runs));
/**
 * Copies before reversing, because reverse works in place and would turn THREE round for the
 * callers after it. Newest first is the order that a numbering by place gets wrong.
 */
const amongThree = (id: string | null) => among([...THREE].reverse(), id);
const alone = (only: IngestionRun) => among([only], only.id);
/**
 * Ordinals stand in the order of the list handed in, not of the numbering: [2, 1] means that the
 * first run listed was the second reading.
 */
const ordinalsOf = (runs: IngestionRun[]) => runs.map(({ id }) => among(runs, id).ordinal);

type Case = [label: string, found: unknown, expected: unknown];

/**
 * Strict comparison keeps null, undefined and '' apart, which the cases on unknown runs and blank
 * providers depend on.
 */
function judge({ ok }: Recorder, cases: Case[]): void {
  for (const [label, found, expected] of cases) ok(label, isDeepStrictEqual(found, expected), found);
}

function resolverCases(): Case[] {
  // '07fd2716' starts first, at 15:02, and must be 1 of 3. By id it would come second, after
  // '040cd1c2'; by place in the reversed list, third.
  const [oldest, newest] = [amongThree('07fd2716'), amongThree('a7484f52')];
  // Two kinds of unknown: no id recorded at all, and an id that no run has. Both leave models,
  // provider and ordinal empty but differ in reason, and only the second hands its id back.
  const [unrecorded, dangling] = [amongThree(null), amongThree('run-that-never-existed')];
  const [blank, unmapped] = [alone(run('r-empty', { provider: '' })), alone(run('r-x', { provider: 'mistral' }))];
  const otherProviders = [
    run('r-g', { provider: 'google', modelsUsed: ['gemini-3.5-flash'] }),
    run('r-o', { provider: 'ollama', modelsUsed: ['qwen3.5:latest'] }),
  ];
  // Out of order, or a sort in place would go unseen.
  const handedIn = [...THREE].reverse();
  // The result is dropped, as case 1s looks only at the list itself: a sort in place by start
  // would bring '07fd2716' to the front.
  buildRunIndex(handedIn);
  // Shared by the tie and the empty-start cases. 'bbb' is handed in before 'aaa', so a stable sort
  // without the tie-break would give [1, 2] instead of [2, 1]. An empty start compares below any
  // other text, so plain string order would put 'no-time' first, where the case expects it last.
  const startedAt = '2026-08-01T10:00:00.000Z';
  const only = alone(run('only'));
  return [
    ['1a. a candidate with a known run resolves to "run"', oldest.resolution, 'run'],
    ['1b. and carries no unknownReason', oldest.unknownReason, null],
    [
      `1c. ★ the ordinal comes from startedAt, not the array (oldest run got ${oldest.ordinal}, input was newest-first)`,
      [oldest.ordinal, oldest.ordinalOf],
      [1, 3],
    ],
    [`1d. …and the NEWEST run is reading 3 (got ${newest.ordinal})`, newest.ordinal, 3],
    [
      `1e. the provider label comes from AI_PROVIDER_LABELS ("${oldest.providerLabel}")`,
      oldest.providerLabel,
      AI_PROVIDER_LABELS.anthropic,
    ],
    [
      '1f. the models are returned VERBATIM and in models_used order (never sorted, never de-versioned)',
      oldest.models,
      MODELS,
    ],
    [
      '1g. ★ every model id still carries its version (no friendly-name map crept in)',
      oldest.models.every((model) => /\d/.test(model)) && oldest.models.includes('claude-opus-4-8'),
      true,
    ],
    ['1h. a NULL run_id resolves to unknown', unrecorded.resolution, 'unknown'],
    ['1i. …with reason no-run-recorded', unrecorded.unknownReason, 'no-run-recorded'],
    ['1j. …and echoes back no run id', unrecorded.runId, null],
    ['1k. ★ a dangling run_id resolves to unknown (not a throw, not a blank)', dangling.resolution, 'unknown'],
    [
      '1l. ★ …with a DIFFERENT reason from a NULL — the two admissions are never collapsed',
      dangling.unknownReason,
      'run-not-found',
    ],
    [
      '1m. …and echoes back the id it could not resolve, so the surface can name it',
      dangling.runId,
      'run-that-never-existed',
    ],
    ['1n. control — the same call with a real id resolves to "run"', amongThree('040cd1c2').resolution, 'run'],
    [
      '1o. every unknown carries an empty models list and no provider (it says nothing more)',
      [unrecorded, dangling].map((one) => [one.models, one.provider, one.providerLabel, one.ordinal]),
      Array(2).fill([[], null, null, null]),
    ],
    [
      '1p. provider "" normalises to null — "recorded as nothing" is not a provider named empty-string',
      [blank.resolution, blank.provider, blank.providerLabel],
      ['run', null, null],
    ],
    [
      '1q. ★ an UNMAPPED provider keeps its raw value and gets a null label (never an invented name)',
      [unmapped.provider, unmapped.providerLabel],
      ['mistral', null],
    ],
    [
      '1r. google and ollama resolve to their own labels (fixture-proven — F4: no such run has ever produced a candidate)',
      otherProviders.map((one) => alone(one).providerLabel),
      [AI_PROVIDER_LABELS.google, AI_PROVIDER_LABELS.ollama],
    ],
    [
      '1s. buildRunIndex does NOT mutate its argument (the page keeps that very list in its view state)',
      handedIn.map(({ id }) => id),
      ['a7484f52', '040cd1c2', '07fd2716'],
    ],
    [
      '1t. ties on startedAt break on id, so the numbering is deterministic',
      ordinalsOf([run('bbb', { startedAt }), run('aaa', { startedAt })]),
      [2, 1],
    ],
    [
      '1u. a run with an empty startedAt sorts LAST rather than claiming to be the first reading',
      ordinalsOf([run('has-time', { startedAt }), run('no-time', { startedAt: '' })]),
      [1, 2],
    ],
    ['1v. a one-run series reads "1 of 1" — the ordinal shrinks honestly', [only.ordinal, only.ordinalOf], [1, 1]],
    [
      '1w. an EMPTY index resolves every id to run-not-found (no reading can be claimed)',
      among([], '07fd2716').unknownReason,
      'run-not-found',
    ],
  ];
}

function sameProviderCases(): Case[] {
  // Takes strings because a Set compares arrays by identity and would count three equal lists as
  // three.
  const distinct = (texts: string[]): number => new Set(texts).size;
  const attributions = THREE.map(({ id }) => amongThree(id));
  const badges = attributions.map(attributionLabel);
  // Leaves out the ordinal: with provider and models the same in all three, the texts fall
  // together to 1, while the badges must still come to 3.
  const byAiAlone = distinct(attributions.map(({ providerLabel, models }) => `${providerLabel ?? ''}|${models}`));
  return [
    [
      '1x0. the fixture really is degenerate: all three runs share one provider',
      distinct(THREE.map((one) => one.provider)),
      1,
    ],
    [
      '1x1. …and models_used is BYTE-IDENTICAL across all three (this is what makes "which AI" vacuous)',
      distinct(THREE.map(({ modelsUsed }) => JSON.stringify(modelsUsed))),
      1,
    ],
    [`1x2. ★★ the three badge identities are PAIRWISE DISTINCT — ${JSON.stringify(badges)}`, distinct(badges), 3],
    [`1x3. ★ counter-proof: an AI-ONLY identity collapses to ${byAiAlone} of 3 on this same fixture`, byAiAlone, 1],
  ];
}

function checkReviewPage({ ok }: Recorder): void {
  const { files, text } = findModule('IngestionReviewPage');
  const [file = ''] = files;
  // Has to match a comment in the page word for word, so rewording it there means changing it
  // here.
  const inAComment = 'Where readings begin';
  // The opening bracket keeps the import from being counted, and match gives null when nothing is
  // found, hence the 0.
  const calls = text.match(/\bresolveCandidateAttribution\(/g)?.length ?? 0;
  ok('2a. the review page source is readable', file.startsWith('renderer/pages/'), file);
  ok(`2b. …and is non-empty (${text.length} bytes)`, text.length > 1000, `${text.length} bytes`);
  ok(
    '2c. ★ the comment stripper really fired (a comment-only phrase is gone from the scanned text)',
    standsOnlyInComments(files, inAComment),
  );
  // The part between the braces also runs over line breaks, so an import spread over several lines
  // is found.
  ok(
    '2d. the page IMPORTS resolveCandidateAttribution from shared/candidateAttribution',
    /import \{[^}]*\bresolveCandidateAttribution\b[^}]*\} from '[^']*shared\/[^']*candidateAttribution'/.test(text),
  );
  ok(
    `2e. ★ …and CALLS it (${calls} call site(s) in code, not comments)`,
    calls > 0,
    'imported but never called is a mechanism with no route from a human to it — the defect this plan exists to fix',
  );
  ok('2f. the page builds the index too (buildRunIndex is called)', /\bbuildRunIndex\(/.test(text));
}

function checkPurity({ ok }: Recorder): void {
  const { files, text } = findModule('candidateAttribution');
  const [file = ''] = files;
  const sources = [...text.matchAll(/\bfrom '([^']+)'/g)].map(([, source = '']) => source);
  // A package name has no leading dot and fails at once; a relative path is first resolved against
  // the resolver's own file and must then lie under shared/.
  const isShared = (source: string): boolean =>
    source.startsWith('.') && importedPath(file, source).startsWith('shared/') && !/db\/|ipc/.test(source);
  ok('3a. the resolver source is readable', file.startsWith('shared/'), file);
  ok(`3b. …and is non-empty (${text.length} bytes)`, text.length > 500);
  // A test with every is true for an empty list, so the length is tested too, or a pattern that
  // matched nothing would pass.
  ok(`3c. it imports only from shared/ — ${JSON.stringify(sources)}`, sources.length > 0 && sources.every(isShared));
  ok(
    '3d. ★ no import of the desktop layer, so that this run and the page can both call it',
    !sources.some((source) => source.includes('desktop')),
    sources,
  );
  // Searches all the code, not just the imports, for whole words: handle counts, handler does not.
  ok(
    '3e. ★ no database or IPC reach (a DB-free resolver is what makes AC-6 expressible)',
    !/\b(getDatabase|taleweft|handle|drizzle-orm)\b/.test(text),
    'a db/ipc symbol is present',
  );
}

export const runCandidateAttributionSmoke = () =>
  selfCheck(
    {
      name: 'CANDIDATE_ATTRIBUTION',
      banner: 'CANDIDATE_ATTRIBUTION smoke — which AI produced this candidate, and which reading (30-25)',
      closing: {
        ...CLOSINGS.counts,
        escaped: { line: (failure) => `  ✗ FIXTURE FAILURE — ${failure}`, label: 'fixture' },
      },
    },
    (recorder) => {
      console.log('\n  ── 1. the resolver, every arm driven ──');
      judge(recorder, resolverCases());
      console.log('\n  ── 1x. ★ THREE READINGS, ONE PROVIDER, IDENTICAL MODELS ──');
      judge(recorder, sameProviderCases());
      console.log('\n  ── 2. the review page calls the same function ──');
      checkReviewPage(recorder);
      console.log('\n  ── 3. the resolver is pure, and a gate says so ──');
      checkPurity(recorder);
      console.log('');
    },
  );
