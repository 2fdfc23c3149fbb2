import { type RefObject, useEffect, useRef } from 'react';

/** Gives the focus, when an area appears, to what is marked in it as `data-focus-first`. */
export function useFocusFirst<Area extends HTMLElement>(): RefObject<Area | null> {
  const area = useRef<Area>(null);
  useEffect(() => area.current?.querySelector<HTMLElement>('[data-focus-first]')?.focus(), []);
  return area;
}
