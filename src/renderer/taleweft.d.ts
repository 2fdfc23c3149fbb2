import type { Bridge } from '../shared/types/ipc';

declare global {
  /** The page's only way to the main process. */
  const taleweft: Bridge;
  interface Window {
    taleweft: Bridge;
  }
}
