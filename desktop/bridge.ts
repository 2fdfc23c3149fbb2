/**
 * What the window offers to the one script that runs before the page, in a world of its own. That script imports it
 * as `desktop-bridge`; the window puts the real functions behind it.
 */

/** Plain data, functions and records of them. A function's callbacks may be called any number of times. */
export type Exposed = { [name: string]: Exposed | ((...args: never[]) => unknown) };

/** Makes `api` the global `name` of the page's own scripts, frozen, before any of them runs. */
export declare function expose(name: string, api: Exposed): void;

/**
 * Asks the main process. Absent arguments stay absent, null stays null; a failure rejects with its sentence. The answer
 * is for the page alone: it passes through here unread.
 */
export declare function ask(channel: string, args: readonly unknown[], mark?: number): Promise<unknown>;

/** Hears what the main process sends on `channel` until the returned function is called. */
export declare function hear(channel: string, listener: (...args: unknown[]) => void): () => void;
