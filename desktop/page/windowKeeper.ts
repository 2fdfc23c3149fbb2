import type { AskMain, Commands } from './bridgeWorld';

/** Keeps the window on its page: keys, links and navigations that would lead away are put to the main process. */
export function windowKeeper(askMain: AskMain): Commands {
  const isMac = navigator.platform.startsWith('Mac');

  /** What a key press does to typing that isn't saved. */
  function discardingKey({ key, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent): 'reload' | 'close' | null {
    if (!(ctrlKey || metaKey) || altKey) return null;
    if (key.toLowerCase() === 'r') return 'reload';
    return key.toLowerCase() === 'w' && !shiftKey ? 'close' : null;
  }
  addEventListener(
    'keydown',
    (event) => {
      const leaving = discardingKey(event);
      if (!leaving) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      if (!event.repeat) void askMain('leave', leaving);
    },
    true,
  );

  // New tabs, bookmarks, history, printing, "Save page as" …: a browser's keys that mean nothing in this window. Finding
  // a word on the page isn't among them.
  const BROWSER_KEYS =
    /^(command (shift )?[dhjnopstu]|command shift (b|delete)|shift escape|(command )?(shift )?f5|f7)$/;
  function holdBrowserKey(event: KeyboardEvent): void {
    const command = (isMac ? event.metaKey : event.ctrlKey) && !event.altKey;
    const chord = `${command ? 'command ' : ''}${event.shiftKey ? 'shift ' : ''}${event.key.toLowerCase()}`;
    if (BROWSER_KEYS.test(chord)) event.preventDefault();
  }
  // The listener added last is heard last, when the page has had its chance to take the key.
  const hearLast = (): void => {
    removeEventListener('keydown', holdBrowserKey);
    addEventListener('keydown', holdBrowserKey);
  };
  addEventListener('keydown', hearLast, true);

  // Beside a text, the browser's menu offers to save, translate or take apart the page. Within one it helps to spell.
  const TEXT = 'textarea, input:not([type]), [type=text], [type=search], [type=password], [contenteditable]';
  addEventListener('contextmenu', (event) => {
    const isInText = event.target instanceof Element && event.target.closest(TEXT) !== null;
    if (!isInText && getSelection()?.isCollapsed !== false) event.preventDefault();
  });

  // Only the page's own steps can be cancelled; those of the main process pass.
  navigation.addEventListener('navigate', (event) => {
    if (!event.cancelable || event.destination.sameDocument || event.navigationType === 'reload') return;
    event.preventDefault();
    void askMain('go', event.destination.url, false);
  });

  function holdNewWindow(event: MouseEvent): void {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement);
    if (!link?.href || event.defaultPrevented || event.button === 2) return;
    const asksForOne = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey;
    if (!asksForOne && ['', '_self'].includes(link.target)) return;
    event.preventDefault();
    void askMain('go', link.href, true);
  }
  addEventListener('click', holdNewWindow);
  addEventListener('auxclick', holdNewWindow);

  // The main process knows whether anything would be lost, and lets the page go when nothing is.
  addEventListener('beforeunload', (event) => event.preventDefault());

  return {
    showTitle(text: string) {
      document.title = text;
    },
    notify(id: number, title: string, body: string) {
      const notification = new Notification(title, { body });
      notification.onclick = () => askMain('notificationClicked', id);
    },
  };
}
