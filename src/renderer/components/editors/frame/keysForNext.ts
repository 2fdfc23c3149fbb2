/** Waits until the focus is in such a place, for two seconds at most. */
async function focusIn(places: string): Promise<HTMLElement | null> {
  for (const end = performance.now() + 2000; performance.now() < end; ) {
    if (document.activeElement?.matches(places)) return document.activeElement as HTMLElement;
    await new Promise(requestAnimationFrame);
  }
  return null;
}

/** The keys for the next records, from an Enter on. */
let ahead = '';
const SAVE = '\u0013';
const FIELD = '[role=dialog] :is(input, textarea)';

function holdKey(event: KeyboardEvent): void {
  const { key, ctrlKey, metaKey, isTrusted } = event;
  const isChord = ctrlKey || metaKey;
  if (!isTrusted || (isChord && key !== 's') || (ahead === '' && key !== 'Enter')) return;
  event.preventDefault();
  event.stopPropagation();
  if (key === 'Backspace') ahead = ahead.slice(0, -1);
  else if (isChord) ahead += SAVE;
  else if (key === 'Enter') ahead += '\n';
  else if (key.length === 1) ahead += key;
}

/**
 * Whoever makes one record after the other may press Enter and type the next name while a busy machine still stores the
 * last one. From that Enter on, her keys wait for the next editor.
 */
export async function keepKeysForNext(stored: Promise<boolean>): Promise<void> {
  addEventListener('keydown', holdKey, true);
  const opener = (await stored.catch(() => false)) && (await focusIn(':not(body, [role=dialog], [role=dialog] *)'));
  if (opener && ahead !== '') {
    opener.click();
    let field = await focusIn(`${FIELD}, [role=dialog] [data-focus-first]`);
    const [letter, ...rest] = ahead.trimStart();
    // "New record" asks for the letter of a kind first.
    if (letter && field?.matches('button')) {
      field.dispatchEvent(new KeyboardEvent('keydown', { key: letter, bubbles: true, cancelable: true }));
      ahead = `\n${rest.join('')}`;
      // The choice still takes the focus away for a moment, and what stood in the field then would be selected.
      await new Promise((resolve) => setTimeout(resolve, 50));
      field = await focusIn(FIELD);
    }
    const [name = '', ...others] = ahead.trimStart().split(SAVE);
    document.execCommand('insertText', false, name);
    ahead = others.join(SAVE);
    const save = new KeyboardEvent('keydown', { key: 's', ctrlKey: true, bubbles: true, cancelable: true });
    // That save goes on from here with the rest.
    if (others.length > 0 && field?.dispatchEvent(save) === false) return;
  }
  ahead = '';
  removeEventListener('keydown', holdKey, true);
}
