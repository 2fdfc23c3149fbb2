import { providerKeyEnvNames } from '../../src/main/runs/kit/gateEnvNeutral';
import { createStandIn, listenOnLoopback, type Script } from '../../src/main/runs/kit/standIn';

/** Starts the stand-in. A program that is started with `environment` finds all three providers there, and has no key. */
export async function startProviders(script: Partial<Script> = {}) {
  const standIn = createStandIn(script);
  const { host, stop } = await listenOnLoopback(standIn);
  const preload = new URL(`redirectProviders.mjs?to=${host}`, import.meta.url);
  const environment = {
    NODE_OPTIONS: `--import=${preload}`,
    OLLAMA_HOST: host,
    ...Object.fromEntries(providerKeyEnvNames().map((name) => [name, undefined])),
  };
  return { standIn, host, environment, stop };
}
