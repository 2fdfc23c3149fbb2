import { TIMELINE_TAB } from '../../app/links';
import type { ListNoun } from '../../common/listSearch';
import type { StoryEvent } from '../../types/timeline/timeline';

/** The Timeline tab of the globe and of a local map. It has a panel of its own, so that each tab keeps its width. */

export const globeColumnPanel = (tab: string) => (tab === TIMELINE_TAB ? 'globeTimeline' : 'globePanel');
export const localColumnPanel = (tab: string) => (tab === TIMELINE_TAB ? 'localTimeline' : 'localPanel');

/** The playback bar stands under every tab. */
export const playbackVisible = (_tab: string): boolean => true;

export const TIMELINE_SEARCH_NOUN: ListNoun = { one: 'scene', many: 'scenes' };

export const timelineEventHaystack = ({
  title,
  timeAnchor,
  participants,
}: Pick<StoryEvent, 'title' | 'timeAnchor' | 'participants'>): string[] => [
  title,
  timeAnchor ?? '',
  ...participants.map(({ entityRef }) => entityRef),
];
