import type { Item, linkWorlds as LinkWorlds } from './linkWorlds';

/** Runs in the page's own world before its scripts: gives it the globals that the bridge script exposes. */
export function pageWorld(name: string, linkWorlds: typeof LinkWorlds): void {
  const bridge = linkWorlds(name, 'page');
  bridge.on('expose', (text) => {
    const [global, api] = JSON.parse(text, (_, value: Item | null) =>
      value?.function === undefined ? Object.freeze(value) : bridge.read(value),
    );
    Object.defineProperty(globalThis, global, { value: api, enumerable: true });
  });
  window.open = (address) => {
    bridge.emit('open', new URL(String(address ?? ''), location.href).href);
    return null;
  };
}
