import { controlsOf } from '../../shared/lists/focusables';

/** Waits until the focus rests in such a place, for two seconds at most. */
async function focusIn(places: string, not?: Element): Promise<HTMLElement | null> {
  let [last, frames]: [Element | null, number] = [null, 0];
  for (const end = performance.now() + 2000; performance.now() < end; ) {
    const at = document.activeElement;
    frames = at === last ? frames + 1 : 0;
    last = at;
    // A choice that closes takes the focus away from the editor for a moment, and then all of the field is selected.
    if (frames > 2 && at !== not && at?.matches(places)) return at as HTMLElement;
    await new Promise(requestAnimationFrame);
  }
  return null;
}

const FIELD = '[role=dialog] :is(input, textarea)';
const isChord = ({ ctrlKey, metaKey }: KeyboardEvent): boolean => ctrlKey || metaKey;

/** The keys for the next records, from the one on that opens an editor. */
let ahead: KeyboardEvent[] = [];

function holdKey(press: KeyboardEvent): void {
  const opensNext = press.key === (isChord(press) ? 'n' : 'Enter');
  const isHeld = opensNext || (ahead.length > 0 && (press.key === 's' || !isChord(press)));
  if (!press.isTrusted || !isHeld) return;
  press.preventDefault();
  press.stopPropagation();
  ahead.push(press);
}

/** Does what the browser would do with such a key, and answers whether that has pressed a button. */
function follow({ key, shiftKey }: KeyboardEvent, at: HTMLElement): boolean {
  const isPress = !at.matches(FIELD) && (key === 'Enter' || key === ' ');
  if (isPress) at.click();
  else if (key === 'Tab') {
    const stops = controlsOf(at.closest('[role=dialog]') ?? at);
    stops[stops.indexOf(at) + (shiftKey ? -1 : 1)]?.focus();
  } else if (key === 'Backspace') document.execCommand('delete');
  else if (key.length === 1) document.execCommand('insertText', false, key);
  return isPress;
}

/**
 * Whoever makes one record after the other may open the next editor by key and type on while a busy machine still stores
 * the last one. From that key on, they wait until the page is ready for them.
 */
export async function keepKeysForNext(stored: Promise<boolean>): Promise<void> {
  addEventListener('keydown', holdKey, true);
  let at = (await stored.catch(() => false)) ? await focusIn(':not(body, [role=dialog], [role=dialog] *)') : null;
  for (const [index, press] of ahead.entries()) {
    if (!at) break;
    const isWriting = at.matches(FIELD);
    const isTaken = !at.dispatchEvent(new KeyboardEvent('keydown', press));
    if (isTaken && isWriting && isChord(press)) {
      // That save goes on from here with the rest.
      ahead = ahead.slice(index + 1);
      return;
    }
    const opens = isTaken ? !isWriting : !isChord(press) && follow(press, at);
    at = opens
      ? await focusIn(`${FIELD}, [role=dialog] [data-focus-first]`, at)
      : (document.activeElement as HTMLElement | null);
  }
  ahead = [];
  removeEventListener('keydown', holdKey, true);
}
