import type { CompanyPage } from './types';

/** The window opens only https addresses outside the application. */
const page = (label: string, url: `https://${string}`): CompanyPage => ({ label, url });

export const ANTHROPIC_COMMERCIAL = page(
  'Anthropic Commercial Terms',
  'https://www.anthropic.com/legal/commercial-terms',
);
export const ANTHROPIC_RETENTION_ORG = page(
  'How long Anthropic stores data',
  'https://privacy.claude.com/en/articles/7996866-how-long-do-you-store-my-organization-s-data',
);
export const ANTHROPIC_TRAINING_COMMERCIAL = page(
  'Anthropic on training',
  'https://privacy.claude.com/en/articles/7996868-is-my-data-used-for-model-training',
);
export const ANTHROPIC_CONSUMER_TERMS = page(
  'Anthropic on its consumer terms',
  'https://www.anthropic.com/news/updates-to-our-consumer-terms',
);
export const ANTHROPIC_PRIVACY = page('Anthropic Privacy Policy', 'https://www.anthropic.com/legal/privacy');
export const ANTHROPIC_SETTING = page(
  'How to change the setting',
  'https://privacy.claude.com/en/articles/12109829-how-do-i-change-my-model-improvement-privacy-settings',
);
export const ANTHROPIC_INCOGNITO = page(
  'Anthropic on training with chats',
  'https://privacy.claude.com/en/articles/10023580-is-my-data-used-for-model-training',
);
export const GEMINI_API_TERMS = page('Gemini API Additional Terms', 'https://ai.google.dev/gemini-api/terms');
export const GEMINI_USAGE = page('Gemini API usage policies', 'https://ai.google.dev/gemini-api/docs/usage-policies');
export const GEMINI_APPS = page('Gemini Apps privacy help', 'https://support.google.com/gemini/answer/13594961');
export const GEMINI_WORKSPACE = page('Google Workspace privacy hub', 'https://support.google.com/a/answer/15706919');
export const OLLAMA_PRIVACY = page('Ollama Privacy Policy', 'https://ollama.com/privacy');
export const OLLAMA_FAQ = page('Ollama FAQ', 'https://docs.ollama.com/faq');
export const OLLAMA_TERMS = page('Ollama Terms', 'https://ollama.com/terms');
export const OLLAMA_FAQ_SOURCE = page('Ollama FAQ (source)', 'https://github.com/ollama/ollama/blob/main/docs/faq.mdx');
export const OLLAMA_CLOUD_DOC = page(
  'Ollama Cloud documentation',
  'https://raw.githubusercontent.com/ollama/ollama/main/docs/cloud.mdx',
);
