import { INGEST_PROVIDER_ENV_VAR, MODEL_TIERS_ENV_VAR, type ModelTiers } from '../../../shared/ai/constants';
import { type StandIn, withStandIn } from './standIn';

/** What the self-checks of keys, choice and door have in common. */

/** For `withVariables`: the environment chooses nothing, and no local server answers. */
export const NOTHING_FORCED = {
  [INGEST_PROVIDER_ENV_VAR]: undefined,
  [MODEL_TIERS_ENV_VAR]: undefined,
  OLLAMA_HOST: 'http://127.0.0.1:9',
};

export const tiersOf = (triage: string, extraction = triage, escalation = extraction): ModelTiers => ({
  triage,
  extraction,
  escalation,
});

/** Runs `job` with every request failing; the stand-in has seen them all. */
export const withoutNetwork = <T>(job: (standIn: StandIn) => T | Promise<T>): Promise<T> =>
  withStandIn({ fault: () => ({ connection: 'dropped' }) }, job);

export const addressesAsked = ({ seen }: StandIn): string[] => seen.map(({ url }) => url);
