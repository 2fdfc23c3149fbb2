import type { AiProvider } from '../constants';
import * as pages from './pages';
import type { DataUseExtra, DataUseSource, ProviderDataUse } from './types';

const ASKED_OF_GOOGLE = 'Taleweft asks Google to keep your text out of the logs of your key’s project.';

/** What becomes of the text that Taleweft itself sends. */
export const AI_PROVIDER_DATA_USE: Record<AiProvider, ProviderDataUse> = {
  anthropic: {
    title: 'Claude (Anthropic)',
    short: 'Claude: Anthropic says it does not train on text sent with an API key.',
    verdict: 'not-trained',
    cases: [
      {
        account: 'An API key',
        verdict: 'not-trained',
        explain:
          'Anthropic’s commercial terms forbid it to train on what you send or get back, unless you send it as feedback or give permission. It deletes both within 30 days as a rule; text flagged as breaking its usage policy is kept for up to 2 years.',
        sources: [],
        pages: [pages.ANTHROPIC_COMMERCIAL, pages.ANTHROPIC_TRAINING_COMMERCIAL, pages.ANTHROPIC_RETENTION_ORG],
      },
    ],
  },
  google: {
    title: 'Gemini (Google)',
    short: 'Gemini: Google may train on text sent with a free key, and says it does not with a paid one.',
    verdict: 'depends',
    cases: [
      {
        account: 'A free key (its project has no billing)',
        verdict: 'trained',
        explain: `Google uses what you send and get back to improve its products and models. People may read it, after it has been separated from your account and key. Google tells you not to send anything confidential. ${ASKED_OF_GOOGLE}`,
        sources: [],
        pages: [pages.GEMINI_API_TERMS],
      },
      {
        account: 'A paid key (its project has active billing)',
        verdict: 'not-trained',
        explain: `Google does not use your text to improve its products. It keeps the text for 55 days to detect misuse, and its staff may read what is flagged. ${ASKED_OF_GOOGLE}`,
        sources: [],
        pages: [pages.GEMINI_API_TERMS, pages.GEMINI_USAGE],
      },
      {
        account: 'Any key, in the European Economic Area, Switzerland or the United Kingdom',
        verdict: 'not-trained',
        explain: 'There, Google’s terms apply the data rules of a paid key to free use as well.',
        sources: [],
        pages: [pages.GEMINI_API_TERMS],
      },
    ],
  },
  ollama: {
    title: 'Ollama (on this computer)',
    short: 'Ollama: a model on this computer sends your text nowhere, so nobody trains on it.',
    verdict: 'not-trained',
    cases: [
      {
        account: 'A model downloaded to this computer',
        verdict: 'not-trained',
        explain: 'The model runs on your own machine. Ollama says it sees nothing of such a run.',
        sources: [],
        pages: [pages.OLLAMA_FAQ_SOURCE],
      },
    ],
  },
};

export const OLLAMA_CLOUD_DATA_USE: ProviderDataUse = {
  title: 'Ollama cloud model',
  short: 'Ollama cloud model: runs on Ollama’s servers; not stored or used for training.',
  verdict: 'not-trained',
  cases: [
    {
      account: 'A model whose name ends in “:cloud” (or “-cloud”)',
      verdict: 'not-trained',
      explain:
        'This model is not on your computer: your text goes to Ollama’s servers. Ollama says it processes it to answer, does not store or log it, and never trains on it. Ollama’s documentation names cloud models this way in the app; Taleweft also treats a name ending in “-cloud” as cloud, so it never tells you a remote model is local.',
      sources: [
        {
          ...pages.OLLAMA_CLOUD_DOC,
          quote: 'In the Ollama app or CLI, use `gemma4:cloud`. Cloud models do not need to be downloaded.',
        },
        {
          ...pages.OLLAMA_FAQ,
          quote:
            'we process your prompts and responses to provide the service but do not store or log that content and never train on it.',
        },
        { ...pages.OLLAMA_TERMS, quote: 'We do not use your inputs or outputs to train AI models.' },
      ],
    },
  ],
};

export const GEMINI_BILLING_SOURCE: DataUseSource = {
  ...pages.GEMINI_API_TERMS,
  quote: 'when accessing the API through a Cloud Project associated with an active billing account',
};
export const GEMINI_BILLING_CHECK = `Taleweft cannot see whether your Gemini key’s project has billing. Every Gemini key belongs to a Google Cloud project: check in your Google Cloud account whether that project has an active billing account. Google’s terms count your use as paid “${GEMINI_BILLING_SOURCE.quote}”.`;

export const OLLAMA_EXTRAS: DataUseExtra[] = [
  {
    explain:
      'The Ollama app may collect basic information about your device and how much it is used, but not your text.',
    sources: [
      { ...pages.OLLAMA_PRIVACY, quote: 'We may collect limited device and usage metadata' },
      { ...pages.OLLAMA_PRIVACY, quote: 'that does not include your prompt or response content.' },
    ],
  },
  {
    explain:
      'The Ollama app downloads its own updates on Windows and macOS. To make sure nothing can use Ollama’s cloud models, Ollama documents a setting that turns cloud features off.',
    sources: [
      { ...pages.OLLAMA_FAQ_SOURCE, quote: 'disable_ollama_cloud' },
      { ...pages.OLLAMA_FAQ_SOURCE, quote: 'lose the ability to use Ollama’s cloud models and web search.' },
    ],
  },
];
