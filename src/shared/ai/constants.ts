/** The AI providers an author can choose between, in the order of every list that shows them. */
export const AI_PROVIDERS = ['anthropic', 'google', 'ollama'] as const;
export type AiProvider = (typeof AI_PROVIDERS)[number];

export const AI_PROVIDER_LABELS: Record<AiProvider, string> = {
  anthropic: 'Claude (Anthropic)',
  google: 'Gemini (Google)',
  ollama: 'Ollama (on this computer)',
};

/** How a provider is reached: with the author's key, or as a server on this computer. */
export const AI_PROVIDER_KIND: Record<AiProvider, 'api-key' | 'local-daemon'> = {
  anthropic: 'api-key',
  google: 'api-key',
  ollama: 'local-daemon',
};
export const providerNeedsApiKey = (provider: AiProvider): boolean => AI_PROVIDER_KIND[provider] === 'api-key';

/** Pieces of the two sentences that refuse a run; they are how a refusal is told from a failure. */
export const PROVIDER_REFUSAL_MARK = 'is set to read your notes, but it cannot run right now';
export const UNCHOSEN_REFUSAL_MARK = 'has not been told which AI may read your notes';

/** The three jobs of a reading, each done by a model of its own. */
export const MODEL_TIER_ROLES = [
  {
    role: 'triage',
    label: 'First pass (cheap)',
    hint: 'Runs on every chunk, so it decides most of the bill. Pick a fast, cheap model.',
  },
  {
    role: 'extraction',
    label: 'Main reading',
    hint: 'Does the real work of pulling out characters, places and props. Pick a balanced model.',
  },
  {
    role: 'escalation',
    label: 'Second look (only when unsure)',
    hint: 'Re-reads only the chunks the main pass was unsure about. Pick your most capable model.',
  },
] as const;
export type ModelTierRole = (typeof MODEL_TIER_ROLES)[number]['role'];

/** Pieces of the ids of models that don't write text. */
export const NON_TEXT_MARKERS = [
  '-image',
  '-tts',
  'robotics',
  'lyria',
  'computer-use',
  'deep-research',
  'antigravity',
  'nano-banana',
  'omni',
  'embedding',
];
/** How the ids of open models begin. */
export const OPEN_MODEL_MARKERS = ['gemma'];
export const MODEL_PICKER_LIMIT = 12;

function isOffered(id: string): boolean {
  const name = id.toLowerCase();
  return (
    !NON_TEXT_MARKERS.some((marker) => name.includes(marker)) &&
    !OPEN_MODEL_MARKERS.some((marker) => name.startsWith(marker))
  );
}

function releaseKind(id: string): number {
  if (id.includes('-latest')) return 2;
  return id.includes('preview') || id.includes('-exp') ? 1 : 0;
}

const releaseNumber = (id: string): number => Number(/\d+(?:\.\d+)?/.exec(id)?.[0] ?? 0);

/** The models worth offering, finished ones before previews and newer ones first. */
export function rankModelChoices(ids: readonly string[]): string[] {
  return ids
    .filter(isOffered)
    .sort(
      (a, b) => releaseKind(a) - releaseKind(b) || releaseNumber(b) - releaseNumber(a) || (a < b ? -1 : Number(a > b)),
    );
}
