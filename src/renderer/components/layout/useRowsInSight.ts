import { type RefObject, useEffect } from 'react';
import { useLocation } from 'react-router';
import { useProductionStore } from '../../stores/productionStore';

function isInSight(row: Element, list: Element): boolean {
  const [inner, outer] = [row.getBoundingClientRect(), list.getBoundingClientRect()];
  return inner.top >= outer.top && inner.bottom <= outer.bottom;
}

/**
 * Scrolls the rail to the row of a page that opens, and to a book that becomes the open one unless that would take the
 * page's row out of sight. What is in sight already moves nothing.
 */
export function useRowsInSight(rail: RefObject<HTMLElement | null>, isStowed: boolean): void {
  const { pathname } = useLocation();
  const activeBookId = useProductionStore((store) => store.activeBookId);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new path says that a page was opened
  useEffect(() => {
    rail.current?.querySelector('[aria-current=page]')?.scrollIntoView({ block: 'nearest' });
  }, [pathname, isStowed]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: only another book moves the rail
  useEffect(() => {
    const list = rail.current?.querySelector('nav');
    const page = list?.querySelector('[aria-current=page]');
    if (!list) return;
    const scrollBefore = list.scrollTop;
    const mustStay = page && isInSight(page, list);
    list.querySelector('[aria-current=true]')?.scrollIntoView({ block: 'nearest' });
    if (mustStay && !isInSight(page, list)) list.scrollTop = scrollBefore;
  }, [activeBookId]);
}
