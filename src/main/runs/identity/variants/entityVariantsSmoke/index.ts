/*
 * Runs the self-check for links between versions of a record, inside an empty series, and resolves
 * to 0 or 1. The three groups of checks share one database state and run in a fixed order. The
 * first is awaited because it links characters asynchronously, and the persona links that follow
 * expect a merge refusal caused by links it left behind.
 */
import { type Outcome, stackOf } from '../../../kit/closings';
import { type SelfCheckOptions, selfCheck } from '../../../kit/selfCheck';
import { withEmptySeries } from '../../../kit/series';
import { checkPersonaLinks, checkVariantLinks } from './links';
import { checkPersonaCandidates } from './personaCandidates';

const counts = ({ passed, failed }: Outcome): string => `\n  ${passed} passed, ${failed} failed`;

const OPTIONS: SelfCheckOptions = {
  name: 'ENTITY_VARIANTS',
  banner: '\nENTITY_VARIANTS — one grouping mechanism, every kind (24-01)\n',
  closing: {
    passed: (outcome) => `${counts(outcome)}\n${outcome.name}_OK: all assertions passed`,
    failed: (outcome) => `${counts(outcome)}\n${outcome.name}_FAIL: ${outcome.labels.join(' | ')}`,
    escaped: { line: (failure, { name }) => `${name}_FAIL ${stackOf(failure)}` },
  },
};

/** Proves that one table links the versions of every kind of record. Each step counts what those before it wrote. */
export const runEntityVariantsSmoke = (): Promise<0 | 1> =>
  selfCheck(OPTIONS, (recorder) =>
    withEmptySeries(async () => {
      await checkVariantLinks(recorder);
      checkPersonaLinks(recorder);
      checkPersonaCandidates(recorder);
    }),
  );
