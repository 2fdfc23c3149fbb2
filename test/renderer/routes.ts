import { NAV_ENTRIES } from '../../src/shared/types/app/navChrome';

/** Every address that must have a page: those of the rail, and those reached in another way. */
export const ROUTES: readonly string[] = [
  ...NAV_ENTRIES.map(({ route }) => route),
  '/chapter/:chapterId',
  '/writers-room/:chapterId',
  '/settings',
];
