import { useLayoutEffect, useState } from 'react';

const HEAD_START_MS = 100;

/** The page, and the dialogs over it, by their names: a dialog that goes on in another one keeps its name. */
function placesShown(): string[] {
  const dialogs = [...document.querySelectorAll('[role=dialog]')].map((dialog) => dialog.querySelector('h2'));
  return [document.querySelector('h1'), ...dialogs].flatMap((name) => name?.textContent ?? []);
}

let placesAtLastPress: string[] = [];
for (const press of ['click', 'keydown', 'input']) {
  // Some of what imports this is also loaded where there is no page.
  globalThis.addEventListener?.(press, () => (placesAtLastPress = placesShown()), true);
}

/** What comes along with the page or dialog that a press opened stands there anyway, and answers nothing. */
const isAnswer = (): boolean => placesAtLastPress.includes(placesShown().at(-1) ?? '');

/**
 * Some screen readers pass over a region that arrives together with its words, so for them an answer's words come a
 * moment later: this is their `aria-hidden`. Whoever sees has both at once. An alert is heard however it arrives.
 */
export function useArriving(role: 'status' | 'alert' | undefined): true | undefined {
  const [isThere, setThere] = useState(false);
  // Before anyone looks: words that come to light later would be read out.
  useLayoutEffect(() => {
    if (role !== 'status') return;
    if (!isAnswer()) return setThere(true);
    const timer = setTimeout(() => setThere(true), HEAD_START_MS);
    return () => {
      clearTimeout(timer);
      setThere(false);
    };
  }, [role]);
  return (role === 'status' && !isThere) || undefined;
}
