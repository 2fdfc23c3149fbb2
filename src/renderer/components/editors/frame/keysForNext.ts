import { controlsOf } from '../../shared/lists/focusables';

/** Waits until the focus rests in such a place, for two seconds at most. */
async function focusIn(places: string, not?: Element): Promise<HTMLElement | null> {
  let [lastFocus, frames]: [Element | null, number] = [null, 0];
  for (const end = performance.now() + 2000; performance.now() < end; ) {
    const at = document.activeElement;
    frames = at === lastFocus ? frames + 1 : 0;
    lastFocus = at;
    // A choice that closes takes the focus away from the editor for a moment, and then all of the field is selected.
    if (frames > 2 && at !== not && at?.matches(places)) return at as HTMLElement;
    await new Promise(requestAnimationFrame);
  }
  return null;
}

const FIELD = '[role=dialog] :is(input, textarea)';
const isChord = ({ ctrlKey, metaKey }: KeyboardEvent): boolean => ctrlKey || metaKey;

/** Whether the new record is stored for which her keys wait; null while none do. */
let saving: Promise<boolean> | null = null;
/** The keys for the next records, from the one on that opens an editor. */
let ahead: KeyboardEvent[] = [];
let hasOpened = false;

function holdKey(press: KeyboardEvent): void {
  if (!press.isTrusted) return;
  hasOpened ||= press.key === (isChord(press) ? 'n' : 'Enter');
  if (!hasOpened || (isChord(press) && !/^[ns]$/.test(press.key))) return;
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
  } else if (!at.matches(FIELD)) return false;
  else if (key === 'Backspace') document.execCommand('delete');
  else if (key === 'Enter' && at.matches('textarea')) document.execCommand('insertText', false, '\n');
  else if (key.length === 1) document.execCommand('insertText', false, key);
  return isPress;
}

/** Where the focus is once the editor of a new record has closed; null where that stays open. */
const placeAfter = async (save: Promise<boolean>): Promise<HTMLElement | null> =>
  (await save.catch(() => false)) ? focusIn(':not(body, [role=dialog], [role=dialog] *)') : null;

/** Answers where the next key goes; null where nobody can say. */
async function repeat(press: KeyboardEvent, at: HTMLElement): Promise<Element | null> {
  const savingBefore = saving;
  const isWriting = at.matches(FIELD);
  const isTaken = !at.dispatchEvent(new KeyboardEvent('keydown', press));
  if (saving && saving !== savingBefore) return placeAfter(saving);
  // It has saved a record that exists already.
  if (isTaken && isWriting && isChord(press)) return null;
  if (isTaken && press.key === 'Escape') return focusIn(':not(body)', at);
  const opens = isTaken ? !isWriting : !isChord(press) && follow(press, at);
  return opens ? focusIn(`${FIELD}, [role=dialog] [data-focus-first]`, at) : document.activeElement;
}

/**
 * Whoever makes one record after the other may open the next editor by key and type on while a busy machine still stores
 * the last one. From that key on, they wait until the page is ready for them.
 */
export async function keepKeysForNext(save: Promise<boolean>): Promise<void> {
  const isRepeating = saving !== null;
  saving = save;
  if (isRepeating) return;
  addEventListener('keydown', holdKey, true);
  let at: Element | null = await placeAfter(save);
  for (let press = ahead.shift(); press && at; press = ahead.shift()) at = await repeat(press, at as HTMLElement);
  removeEventListener('keydown', holdKey, true);
  saving = null;
  ahead = [];
  hasOpened = false;
}
