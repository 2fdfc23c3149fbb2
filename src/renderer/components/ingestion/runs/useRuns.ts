import { useState } from 'react';
import { promoteSummarySentence } from '../../../../shared/ingestion/promoteSummary';
import { identityDelta } from '../../../../shared/ingestion/reviewWords';
import {
  chaptersSentence,
  consolidationSentence,
  inferenceSentence,
  readingSentence,
} from '../../../../shared/ingestion/runSentences';
import type { TriageCounts } from '../../../../shared/types/identity/nameTriage';
import type { ReadingOptions } from '../../../../shared/types/ingestion/reading';
import { useRequest } from '../../../hooks/useRequest';
import { reloadBooks } from '../../../stores/productionStore';
import { recountBadge } from '../../layout/useNavCounts';
import type { Banner } from '../useBanner';
import { useWatchedTasks, type Work } from './useWatchedTasks';

const TAKES_A_WHILE = '(Batch jobs can take a while).';

const loadIdentityCounts = () => taleweft.writing.countTriage().catch(() => null);

const countMergeGroups = (): Promise<number> =>
  taleweft.identity.assembleQueue().then(
    ({ pending }) => pending.length,
    () => 0,
  );

/** Where no run of the author's own is compared, having nothing to sort out isn't worth a line. */
const standingLine = (counts: TriageCounts | null): string | null =>
  counts?.character === 0 && counts.location === 0 ? null : identityDelta(null, counts);

export type Runs = ReturnType<typeof useRuns>;

/** The work that fills the review list and empties it. `refresh` reads the list again. */
export function useRuns(banner: Banner, list: { refresh(): void; clearTicks(): void; showWaiting(): Promise<void> }) {
  const { say } = banner;
  const { refresh } = list;
  const [begunWork, setBegunWork] = useState<readonly Work[]>([]);
  const sortOut = useRequest(async () => standingLine(await loadIdentityCounts()), []);
  /** What the last promotion did to the names. It speaks of "this run", so the next run ends it. */
  const [promotionLine, setPromotionLine] = useState<string | null>(null);

  const tasks = useWatchedTasks(banner, begunWork, ({ kind, state }) => {
    // A run that was cut short keeps what it had written by then.
    refresh();
    if (kind === 'consolidate') list.clearTicks();
    if (kind === 'ingest') void list.showWaiting();
    for (const badge of ['pendingIdentity', 'citationCount', 'retconCount'] as const) recountBadge(badge);
    if (state === 'done') sortOut.reload();
  });

  async function run(work: Work, verb: string, opening: string, job: () => Promise<void>): Promise<void> {
    setBegunWork((others) => [...others, work]);
    setPromotionLine(null);
    banner.begin(opening);
    await job().catch((problem) => banner.sayFailure(verb, problem));
    setBegunWork((all) => all.filter((other) => other !== work));
  }

  function conclude(sentence: string, isWhole = true): void {
    say(sentence, isWhole ? 'success' : 'warning');
    refresh();
  }

  function runFunnelWith(label: string, filePath: string, options: ReadingOptions): Promise<void> {
    const picking = options.documentId ? '' : 'picking a file, then ';
    return run('ingest', label, `${label}… ${picking}triage + extraction ${TAKES_A_WHILE}`, async () => {
      const answer = await taleweft.ingestion.runFunnel(filePath, options);
      if (!answer || 'cancelled' in answer) return say(answer?.why || `${label} cancelled.`);
      conclude(readingSentence(answer), answer.extraction.chunksFailed === 0);
    });
  }

  const doConsolidate = () =>
    run(
      'consolidate',
      'Consolidation',
      `Consolidating… clustering duplicate entities, then LLM-merging ${TAKES_A_WHILE}`,
      async () => {
        const answer = await taleweft.ingestion.consolidate();
        if ('cancelled' in answer) return say(answer.why ?? 'Consolidation cancelled.');
        conclude(consolidationSentence(answer), answer.unresolved === 0);
      },
    );

  const doInfer = (asksEverybody: boolean) =>
    run(
      'infer',
      'Inference',
      `Inferring character depth… reasoning across the whole corpus ${TAKES_A_WHILE}`,
      async () => {
        const answer = await taleweft.ingestion.infer(asksEverybody);
        if ('cancelled' in answer) say(answer.why ?? 'Inference cancelled.');
        else conclude(inferenceSentence(answer), answer.errors.length === 0);
      },
    );

  const doDetectChapters = () =>
    run(
      'detectChapters',
      'Chapter detection',
      "Detecting chapters… reading each document's structure (deterministic — no model call).",
      async () => {
        const summary = await taleweft.ingestion.detectChapters();
        const isCertain = summary.results.every(({ confidence }) => confidence === 'high');
        conclude(chaptersSentence(summary), isCertain);
        await reloadBooks();
      },
    );

  const doPromote = () =>
    run(
      'promote',
      'Promotion',
      'Promoting… writing approved candidates into the bible (deterministic — no model call).',
      async () => {
        const countsBefore = await loadIdentityCounts();
        const summary = await taleweft.ingestion.promote().finally(tasks.promotionAnswered);
        list.clearTicks();
        conclude(promoteSummarySentence(summary), summary.promoted === summary.batchSize);
        const [countsAfter, groups] = await Promise.all([loadIdentityCounts(), countMergeGroups()]);
        const change = identityDelta(countsBefore, countsAfter);
        // After "Promoted all 3.", "changed nothing here" has to say where: look-alike names are counted apart.
        const names = countsBefore ? `Names to sort out: ${change}` : change;
        setPromotionLine(groups > 0 ? `${names} Merge queue: ${groups} awaiting a decision.` : names);
        sortOut.reload();
      },
    );

  return {
    isUnderWay: (work: Work): boolean => begunWork.includes(work) || tasks.isUnderWay(work),
    promotionLine,
    standingLine: sortOut.data,
    runFunnelWith,
    async packetsRead(): Promise<void> {
      const { matching } = await taleweft.ingestion.listCandidates({ status: 'pending' });
      void list.showWaiting();
      conclude(matching > 0 ? 'What your AI found waits below.' : 'Your AI found nothing that waits for you.');
      await reloadBooks();
    },
    doConsolidate,
    doInfer,
    doDetectChapters,
    doPromote,
  };
}
