import { type KeyboardEvent, type RefObject, useLayoutEffect } from 'react';

/** All but the rows of a closed group. */
const rowsOf = (rail: HTMLElement): HTMLElement[] =>
  [...rail.querySelectorAll('button')].filter((row) => !row.closest('[hidden]'));

/** What Tab reaches: the row of the open page, or the heading of the closed group that hides it. */
function stopOf(rail: HTMLElement): HTMLElement | undefined {
  const rows = rowsOf(rail);
  const focused = rows.find((row) => row === document.activeElement);
  const open = rail.querySelector<HTMLElement>('[aria-current=page]');
  return focused ?? rows.find((row) => row === open) ?? open?.closest('section')?.querySelector('button') ?? rows[0];
}

/** The rows that a letter reaches begin with it, whatever sign or place ("S01") stands before the words. */
function beginsWith(row: HTMLElement, letter: string): boolean {
  const place = row.querySelector('[data-place]')?.textContent ?? '';
  return row.textContent
    .slice(place.length)
    .replace(/^[^\p{L}\p{N}]+/u, '')
    .toLowerCase()
    .startsWith(letter.toLowerCase());
}

function rowAfterKey(rows: HTMLElement[], from: number, key: string): HTMLElement | undefined {
  if (key === 'Home') return rows[0];
  if (key === 'End') return rows.at(-1);
  if (key === 'ArrowDown') return rows[from + 1];
  if (key === 'ArrowUp') return rows[from - 1];
  const isLetter = /^[\p{L}\p{N}]$/u.test(key);
  return isLetter ? [...rows.slice(from + 1), ...rows.slice(0, from)].find((row) => beginsWith(row, key)) : undefined;
}

/** A long list of chapters moves within itself, since it draws only the rows in view. */
function isWithinList(row: HTMLElement, key: string): boolean {
  const { ariaPosInSet, ariaSetSize } = row.closest('li') ?? {};
  if (!ariaPosInSet) return false;
  return (key === 'ArrowDown' && ariaPosInSet !== ariaSetSize) || (key === 'ArrowUp' && ariaPosInSet !== '1');
}

/**
 * Makes the rail one stop of the Tab key. The arrow keys, Home and End move in it, and a letter goes to the next row that
 * begins with it. The answer hears the keys before any list in the rail does.
 */
export function useRailKeys(rail: RefObject<HTMLElement | null>): (event: KeyboardEvent) => void {
  useLayoutEffect(() => {
    const element = rail.current;
    if (!element) return;
    function keepOneStop(): void {
      if (!element) return;
      const stop = stopOf(element);
      for (const row of element.querySelectorAll('button')) {
        const tabIndex = row === stop ? 0 : -1;
        if (row.tabIndex !== tabIndex) row.tabIndex = tabIndex;
        // So that a list still takes it for one of its own controls.
        row.dataset.skippedBy = 'rail';
      }
    }
    keepOneStop();
    const changes = new MutationObserver(keepOneStop);
    const attributeFilter = ['aria-current', 'hidden', 'tabindex'];
    changes.observe(element, { childList: true, subtree: true, attributeFilter });
    element.addEventListener('focusin', keepOneStop);
    element.addEventListener('focusout', keepOneStop);
    return () => {
      changes.disconnect();
      element.removeEventListener('focusin', keepOneStop);
      element.removeEventListener('focusout', keepOneStop);
    };
  });

  return (event) => {
    if (!rail.current || !event.isTrusted || event.ctrlKey || event.metaKey || event.altKey) return;
    const rows = rowsOf(rail.current);
    const from = rows.indexOf(event.target as HTMLElement);
    const row = rows[from];
    if (!row || isWithinList(row, event.key)) return;
    const next = rowAfterKey(rows, from, event.key);
    if (!next) return;
    event.preventDefault();
    event.stopPropagation();
    next.focus();
    // Of a long list that is entered from below, the last row may not be drawn yet: its own End key leads there.
    const isFromBelow = event.key === 'ArrowUp' && isWithinList(next, 'ArrowDown');
    if (isFromBelow) next.dispatchEvent(new KeyboardEvent('keydown', { key: 'End', bubbles: true }));
  };
}
