import { useState } from 'react';

/** A yes or no about the look of a page, which outlasts the page and the window. */
export function useRememberedFlag(key: string, otherwise: boolean): [isOn: boolean, set: (isOn: boolean) => void] {
  const [isOn, setOn] = useState(() => {
    try {
      const value = localStorage.getItem(key);
      return value === null ? otherwise : value === '1';
    } catch {
      return otherwise;
    }
  });
  function keep(next: boolean): void {
    setOn(next);
    try {
      localStorage.setItem(key, next ? '1' : '0');
    } catch {
      // It then holds for as long as the page is open.
    }
  }
  return [isOn, keep];
}
