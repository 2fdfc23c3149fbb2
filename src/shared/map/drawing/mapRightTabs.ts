import { TIMELINE_TAB } from '../../app/links';

/** The tabs of the column beside the globe. */

export const RIGHT_TABS = ['inspector', 'audit', 'scenes', 'unplaced', 'sources', 'locations', TIMELINE_TAB] as const;
export type RightTab = (typeof RIGHT_TABS)[number];

export const RIGHT_TAB_LABELS: Record<RightTab, string> = {
  inspector: 'Inspector',
  audit: 'Audit',
  scenes: 'Scenes',
  unplaced: 'Movers',
  sources: 'Sources',
  locations: 'Locations',
  timeline: 'Timeline',
};

/** More would not fit into the column at its narrowest. */
const RIGHT_TABS_PER_ROW = 3;

export const rightTabRows = (): RightTab[][] =>
  Array.from({ length: Math.ceil(RIGHT_TABS.length / RIGHT_TABS_PER_ROW) }, (_, row) =>
    RIGHT_TABS.slice(row * RIGHT_TABS_PER_ROW, (row + 1) * RIGHT_TABS_PER_ROW),
  );
