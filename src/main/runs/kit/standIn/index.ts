/**
 * One stand-in for Claude, Gemini and Ollama, which refuses what they refuse. `withStandIn` puts it in the place of
 * `fetch`; `listenOnLoopback(createStandIn(script))` gives it an address. What a script can do is in `script.ts`.
 */
export * from './listener';
export { downloadLines, libraryPage } from './ollama';
export * from './script';
export * from './server';
