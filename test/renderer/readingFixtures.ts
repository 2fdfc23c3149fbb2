import type { IngestPreflight } from '../../src/shared/types/ingestion/preflight';
import type { ReadHistory, ReadHistoryLine } from '../../src/shared/types/ingestion/readHistory';

export const NEVER_READ: ReadHistory = {
  lines: [],
  repeats: [],
  unread: [],
  contentHash: 'abc',
  chosen: [],
  shelvesFollowed: 0,
};

export const readBy = (model: string, more: Partial<ReadHistoryLine> = {}): ReadHistoryLine => ({
  series: 'The Salt Road',
  thisSeries: true,
  route: 'key',
  model,
  reads: 1,
  lastAt: '2031-03-04T12:00:00Z',
  passages: 120,
  ...more,
});

/** The price of a text that nobody has read. */
export const FIRST_READING: IngestPreflight = {
  provider: 'anthropic',
  providerLabel: 'Claude (Anthropic)',
  providerOverride: null,
  providerChoices: [
    { provider: 'anthropic', label: 'Claude (Anthropic)' },
    { provider: 'ollama', label: 'Ollama (on this computer)' },
  ],
  book: { title: 'The Salt Road', source: 'bible-title', concern: null, note: null },
  lastMeasuredRun: null,
  timeExpectation: {
    basis: 'none',
    note: 'No run has been timed.',
    overrunLikely: false,
    nearestRun: null,
  },
  readHistory: NEVER_READ,
  sourceTitle: 'salt-road.md',
  known: false,
  chunks: 1200,
  chapters: { found: 37, isSure: true, unusuallyLong: [], leaving: [] },
  triageRequests: 1100,
  triageReused: 0,
  triageReusedLegacy: 0,
  triageBookChanged: 0,
  triageModel: 'small',
  worthyChunks: null,
  extractRequests: null,
  extractReused: 0,
  extractKeptForNow: 0,
  extractReplayed: 0,
  extractAnotherModel: 0,
  extractUnknownModel: 0,
  extractOutdated: 0,
  extractionModel: 'middle',
  escalationSkipped: null,
  readerModels: [],
  priorKey: '',
  priorChanged: false,
  decidedCandidates: 0,
  force: false,
  steers: ['the lexicon (3 marked words)'],
  unknowable: ['How many tokens the models will WRITE back.'],
};
