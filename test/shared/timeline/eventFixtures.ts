import type { StoryEvent } from '../../../src/shared/types/timeline/timeline';

export const anEvent = (id: string, fields: Partial<StoryEvent> = {}): StoryEvent => ({
  id,
  seqIndex: 10,
  title: '',
  description: '',
  timeAnchor: null,
  anchorKind: null,
  anchorSetBy: null,
  duration: null,
  uncertain: false,
  occurredKind: null,
  occurredRef: null,
  revealChapter: null,
  participants: [],
  ...fields,
});
