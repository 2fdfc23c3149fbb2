/*
 * Runs the whole brief gate and prints its result. Three stages follow each other, each in an
 * empty series of its own: the large seeded corpus, then a small bible, then an empty one, so no
 * stage sees the rows of another. Within the first, four briefs are assembled once and handed to
 * the checks, which compare them with briefs of their own. Only that stage supplies the summary
 * for the closing line.
 */
import { format } from 'node:util';
import { DEFAULT_ARRANGEMENT_NAME } from '../../../../shared/types/sections/arrangement';
import type { BriefInput } from '../../../../shared/types/writing/brief';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../../kit/selfCheck';
import { withEmptySeries } from '../../kit/series';
import { checkCastBound, checkChosenRows, checkTicks, inFull } from './castChecks';
import { BOOK_TITLE, fingerprint, INTENT, seedCorpus, T3 } from './corpus';
import { checkFallbacks, checkReadingOrders } from './orderChecks';
import { briefOf } from './reading';
import { checkAssembler, checkEvents, checkSections } from './textChecks';
import { checkEmptyBible, checkSmallBible } from './tickedOnlyChecks';

const OPTIONS: SelfCheckOptions = {
  name: 'BRIEF_SMOKE',
  banner: 'BRIEF smoke — the package for a chapter that does not exist yet, and the corpus left alone (26-06)',
  numbered: true,
  closing: {
    passed: ({ name, count, summary }) => `\n${name}_OK ${count} assertions · ${summary}`,
    failed: ({ name, failed, labels }) => `\n${name}_FAILED ${failed}: ${labels.join(' · ')}`,
    escaped: { line: (failure) => format('BRIEF smoke threw:', failure), onStderr: true },
  },
};

/**
 * The smallest complete input, with a fixed time and every list empty. Two checks build on it, so
 * they should spread it into a new object, as checkChosenRows does, and not change it.
 */
const PURE: BriefInput = {
  bookTitle: BOOK_TITLE,
  arrangementName: DEFAULT_ARRANGEMENT_NAME,
  orderSource: 'arrangement',
  assembledAt: '2026-07-31T00:00:00.000Z',
  target: { chapterId: 'ch-3', position: 3, title: T3, intent: INTENT, draft: '' },
  frame: null,
  castSource: 'none',
  openThreadsTotal: 0,
  priorChapters: [],
  cast: [],
  events: [],
  chosen: [],
  selectionNotices: [],
  openThreads: [],
  namingRules: [],
  suspectedDuplicates: [],
};

async function checkCorpus(recorder: Recorder): Promise<string> {
  const alt = seedCorpus();
  // Taken after seeding but before the first brief, so that these four and all those the checks
  // assemble fall between the two fingerprints.
  const fpBefore = fingerprint();
  const whole = briefOf('ch-3', { castDepth: 'book' });
  const last = briefOf('ch-3');
  // The crowd's chapter comes just before bd-2, so this brief holds the 16 crowd members and
  // nobody else.
  const crowd = briefOf('bd-2');
  const roster = briefOf('ch-market0', { castDepth: 'book' });

  checkSections(recorder, whole);
  checkEvents(recorder);
  checkAssembler(recorder, PURE, whole);
  // Awaited because it also makes previews; these have to be finished before the later checks
  // count rows and the fingerprint is compared.
  await checkReadingOrders(recorder, whole, last, alt);
  const unarranged = checkFallbacks(recorder, whole, roster);
  checkCastBound(recorder, crowd, roster, whole);
  checkTicks(recorder, crowd, whole);
  checkChosenRows(recorder, PURE);
  recorder.ok('26. the corpus is still byte-identical after every brief in this gate', fingerprint() === fpBefore);

  const { castCount, factCount, notices } = whole.report;
  return [
    `depth last=${last.report.castCount} vs book=${castCount} cast`,
    `unarranged book: ${unarranged}`,
    `cast bound: crowd ${crowd.report.castCount} members → ${inFull(crowd)} full + ${crowd.report.notices.castSummarised} named-only, roster ${roster.report.castCount} → ${inFull(roster)} full (rank arbitrary)`,
    `${factCount} facts`,
    `${notices.inferredFacts} marked as guesses`,
    `${notices.suspectedDuplicates.length} duplicate suspicion`,
    'corpus unmoved',
  ].join(' · ');
}

/** Proves that a brief follows the reading order and the author's ticks, says what it leaves out, and writes nothing. */
export const runBriefSmoke = (): Promise<0 | 1> =>
  selfCheck(OPTIONS, async (recorder) => {
    // The summary is kept while the other two stages run, since it describes the first series,
    // which they do not share.
    const summary = await withEmptySeries(() => checkCorpus(recorder));
    await withEmptySeries(() => checkSmallBible(recorder));
    await withEmptySeries(() => checkEmptyBible(recorder));
    return summary;
  });
