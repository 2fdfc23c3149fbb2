import * as pages from './pages';
import type { OwnAiAppDataUse } from './types';

export const OWN_AI_APPS_SHORT =
  'Your own AI app’s settings decide: the Gemini app trains by default; claude.ai if a setting is on.';

/** What becomes of the text that the author pastes into an app herself. */
export const OWN_AI_APPS: OwnAiAppDataUse[] = [
  {
    app: 'Claude (claude.ai)',
    verdict: 'depends',
    explain:
      'With the model-improvement setting on (under Settings, Privacy), your chats may be used for training and are kept for 5 years. With it off, only chats that are flagged for a safety review or that you send as feedback are used. Incognito chats are not used for training.',
    sources: [],
    pages: [
      pages.ANTHROPIC_PRIVACY,
      pages.ANTHROPIC_CONSUMER_TERMS,
      pages.ANTHROPIC_SETTING,
      pages.ANTHROPIC_INCOGNITO,
    ],
  },
  {
    app: 'Gemini app, personal account',
    verdict: 'trained',
    explain:
      'While Keep Activity is on, your chats are used for training and people read some of them; those stay for up to 3 years, even if you delete them. With it off, or in a temporary chat, they are kept for 72 hours and not trained on, unless you send feedback.',
    sources: [],
    pages: [pages.GEMINI_APPS],
  },
  {
    app: 'Gemini app, work or school account',
    verdict: 'not-trained',
    explain:
      'On a qualifying Google Workspace edition, your text is neither read by people nor used for training outside your organisation without permission.',
    sources: [],
    pages: [pages.GEMINI_WORKSPACE],
  },
  {
    app: 'ChatGPT',
    verdict: 'unknown',
    explain:
      'OpenAI’s consumer pages could not be read, so we cannot say. Assume that your chats may be used for training, and look in its settings for a way to turn that off.',
    sources: [],
  },
];
