import { AI_PROVIDER_ACCESS, type AiProvider, isAiProvider } from '../../../../shared/ai/constants';

/** The environment is read at each call: a headless run changes it. A blank value counts as unset. */
export const fromEnvironment = (name: string): string | null => process.env[name]?.trim() || null;

export function assertProvider(provider: unknown): asserts provider is AiProvider {
  if (!isAiProvider(provider)) throw new Error(`Unknown AI provider: ${String(provider)}`);
}

/** The base address of a provider's server on this computer; empty for a provider that has none. */
export function resolveProviderHost(provider: AiProvider): string {
  const { defaultHost, hostEnvVar } = AI_PROVIDER_ACCESS[provider];
  const host = (hostEnvVar && fromEnvironment(hostEnvVar))?.replace(/\/+$/, '');
  if (!host || !defaultHost) return defaultHost ?? '';
  if (/^https?:\/\//i.test(host)) return host;
  // The server reads the same variable, and a bare "0.0.0.0" there leaves it on its own port.
  const isBare = /^(\[[^\]]*\]|[^:/]+)$/.test(host);
  return `http://${host}${isBare ? `:${new URL(defaultHost).port}` : ''}`;
}
