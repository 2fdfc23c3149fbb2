/*
 * Holds the settings wording for what each AI provider is used for, with an optional caveat about
 * its limits.
 */
import type { AiProvider } from '../../../../shared/ai/constants';

/**
 * Shared by the three entries below, so a change to this list of jobs reaches each provider's text
 * at once.
 */
const EVERY_JOB =
  'Reading your notes and pulling out characters, places and props · merging duplicate names · filling gaps in the bible · placing your world on the map · the Writer’s Room.';

/**
 * The Record type makes a provider without an entry a type error.
 */
export const WHAT_IT_FUNDS: Record<AiProvider, { funds: string; caveat?: string }> = {
  anthropic: { funds: EVERY_JOB },
  google: {
    funds: EVERY_JOB,
    caveat:
      'Writing a new chapter from an exported brief needs no key at all: you paste the brief into Gemini yourself.',
  },
  ollama: {
    funds: `${EVERY_JOB} Runs on this computer instead of a paid service — no key, no bill, and your notes never leave the machine.`,
    caveat:
      'How well a local model does these jobs depends on the model you pulled and the machine you run it on — Taleweft checks each job will fit before it starts, and stops rather than reading half a page.',
  },
};
