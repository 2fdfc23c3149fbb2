import {
  AI_PROVIDER_ENV_VARS,
  AI_PROVIDERS,
  type AiProvider,
  INGEST_PROVIDER_ENV_VAR,
  MODEL_TIERS_ENV_VAR,
} from '../../../shared/ai/constants';

/** Keeps a self-check apart from the keys and the provider that the machine's environment holds. */

type Restore = () => void;
type Variables = Record<string, string | undefined>;
type EstablishedKey = { provider: AiProvider; key: string };

function assign(variables: Variables): void {
  for (const [name, value] of Object.entries(variables)) {
    if (value === undefined) delete process.env[name];
    else process.env[name] = value;
  }
}

/** Sets the variables, removes those given as undefined, and answers the step that puts all of them back. */
function setVariables(variables: Variables): Restore {
  const before = Object.fromEntries(Object.keys(variables).map((name) => [name, process.env[name]]));
  assign(variables);
  return () => assign(before);
}

export async function withVariables<T>(variables: Variables, body: () => T | Promise<T>): Promise<T> {
  const restore = setVariables(variables);
  try {
    return await body();
  } finally {
    restore();
  }
}

export const providerKeyEnvNames = (provider?: AiProvider): string[] =>
  (provider ? [provider] : AI_PROVIDERS).flatMap((each) => AI_PROVIDER_ENV_VARS[each]);

function keyVariables(establish: readonly EstablishedKey[]): Variables {
  const variables: Variables = Object.fromEntries(providerKeyEnvNames().map((name) => [name, undefined]));
  for (const { provider, key } of establish) {
    const names = providerKeyEnvNames(provider);
    if (names.length === 0) {
      throw new Error(
        `neutraliseProviderEnv: ${provider} has no key variables — it cannot be established this way. A keyless provider is configured by definition; what it needs is model tiers.`,
      );
    }
    for (const name of names) variables[name] = key;
  }
  return variables;
}

/** Clears every key variable, then sets those of the given providers. */
export const neutraliseProviderEnv = (establish: readonly EstablishedKey[] = []): Restore =>
  setVariables(keyVariables(establish));

export async function withNeutralProviderEnv<T>(
  establish: readonly EstablishedKey[] | undefined,
  body: () => T | Promise<T>,
): Promise<T> {
  return withVariables(keyVariables(establish ?? []), body);
}

/** Forces the reading provider and its three models. */
export const establishGateModelTiers = (
  provider: AiProvider,
  tiers = 'gate-tier-triage,gate-tier-extract,gate-tier-escalate',
): Restore => setVariables({ [INGEST_PROVIDER_ENV_VAR]: provider, [MODEL_TIERS_ENV_VAR]: tiers });
