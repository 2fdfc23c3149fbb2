/** One engine a provider for the writers' room. All read the same transcript, so any of them can carry it on. */
export * from './anthropic';
export * from './chatModel';
export * from './gemini';
export * from './ollama';
