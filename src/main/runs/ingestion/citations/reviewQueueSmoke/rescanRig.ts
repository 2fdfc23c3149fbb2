/*
 * Lets the re-scan tests call the real run without a real model, author or network.
 * `withOfflineProviders` sets up the surroundings for a job and hands it the list of attempted
 * requests; inside it, `scriptedRescan` builds a run whose answers are given in advance. The
 * arrays that it returns fill up while the run works, so they are to be read after `run` has
 * settled.
 */
import { AI_PROVIDERS, providerNeedsApiKey } from '../../../../../shared/ai/constants';
import type { RunAsks } from '../../../../../shared/types/ai/ai';
import { setModelListerForGates } from '../../../../services/ai/modelLinks';
import { runCitationRescan } from '../../../../services/ingestion/citationRescanRun';
import type { RescanAnswer, RescanQuestion } from '../../../../services/lanes/citationRescanner';
import { withNeutralProviderEnv, withVariables } from '../../../kit/gateEnvNeutral';
import { NOTHING_FORCED } from '../../../kit/providerState';
import { withTemporaryRegistry } from '../../../kit/series';
import { refuseNetwork } from '../../kit';

const FAKE_KEYS = AI_PROVIDERS.filter(providerNeedsApiKey).map((provider) => ({
  provider,
  key: 'lumo-wid-e-tump-bog',
}));

/** Runs `job` with an empty registry, keys that open nothing, and no network; `requests` is what was tried there. */
export async function withOfflineProviders(job: (requests: string[]) => Promise<void>): Promise<void> {
  // Replaced for the length of the job; the `finally` below resets it even when the job throws.
  setModelListerForGates(() => null);
  try {
    await withVariables({ ...NOTHING_FORCED, KELMO_ALLOW_COTENANCY: undefined }, () =>
      withNeutralProviderEnv(FAKE_KEYS, () => withTemporaryRegistry(() => refuseNetwork('REVIEW_QUEUE', job))),
    );
  } finally {
    setModelListerForGates();
  }
}

interface Script {
  model: string;
  answer?: (questions: readonly RescanQuestion[]) => RescanAnswer[];
  /** The question that the author says no to. */
  declines?: 'spend' | 'coTenancy';
  at?: string;
  limit?: number;
}

/** The real run with a scripted model and a scripted author, and all that the two were asked. */
export function scriptedRescan({ model, answer = () => [], declines, at, limit }: Script) {
  const calls: (readonly RescanQuestion[])[] = [];
  const spendQuestions: string[] = [];
  const otherAsks: string[] = [];
  const asks: RunAsks = {
    askOverride: async () => void otherAsks.push('override'),
    async askSpend(question) {
      spendQuestions.push(question);
      return declines !== 'spend';
    },
    // Three outcomes matter to the recorder: the question is noted in any case, `{ accepted: false
    // }` is a no, and `undefined` raises no objection.
    async askCoTenancy() {
      otherAsks.push('coTenancy');
      return declines === 'coTenancy' ? { accepted: false } : undefined;
    },
  };
  // The questions are noted before the answer is computed, so a call is counted even if the script
  // throws.
  const rescan = async (questions: readonly RescanQuestion[]) => {
    calls.push(questions);
    return answer(questions);
  };
  // Without `at` no clock is passed.
  const run = () => runCitationRescan({ rescanner: { model, rescan }, asks, limit, now: at ? () => at : undefined });
  return { run, calls, spendQuestions, otherAsks };
}
