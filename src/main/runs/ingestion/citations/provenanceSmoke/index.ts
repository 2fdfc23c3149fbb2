/*
 * Runs the provenance checks one after another inside an empty series and has `selfCheck` report
 * the outcome. The first group stores the document, runs and facts; the attribution checks read
 * them back, while the reach checks search source text and need no rows.
 */
import { format } from 'node:util';
import { listRuns } from '../../../../db/queries/ingestion/ingestionRuns';
import { type SelfCheckOptions, selfCheck } from '../../../kit/selfCheck';
import { withEmptySeries } from '../../../kit/series';
import { checkAttribution } from './attribution';
import { checkReach, REACH_TARGETS } from './reach';
import { checkRunsBehindFacts } from './runsBehindFacts';

const OPTIONS: SelfCheckOptions = {
  name: 'PROVENANCE_SMOKE',
  banner: 'PROVENANCE smoke — which run produced this fact, and honest degradation when it cannot say (27-01)',
  closing: {
    passed: ({ name, count, summary }) => `\n${name}_OK ${count} assertions · ${summary}`,
    failed: ({ name, failed, labels }) => `\n${name}_FAILED ${failed}: ${labels.join(' · ')}`,
    escaped: { line: (failure) => format('PROVENANCE smoke threw:', failure), onStderr: true },
  },
};

/** Which reading made a fact, and that every weaker answer can be told from a sure one. */
export const runProvenanceSmoke = (): Promise<number> =>
  selfCheck(OPTIONS, (recorder) =>
    withEmptySeries(async () => {
      // The await matters: this function pauses before it stores `f-5`, so without it
      // `checkAttribution` would start while that fact was still missing.
      await checkRunsBehindFacts(recorder);
      console.log('\n  ── 17. 30-26: the batch, the identity, and the reach ──');
      checkAttribution(recorder);
      checkReach(recorder);
      return `${listRuns().length} runs durable · resolution run/multiple/unknown all exercised · document-level fallback LABELLED · canon axis provably untouched · the answer REACHES ${REACH_TARGETS.length} surfaces`;
    }),
  );
