import { listTitles, listWords } from '../common/listWords';
import { isAuthoredEvent, SCENE_PROFILE_EVENT_PREFIX, type StoryEvent } from '../types/timeline/timeline';
import { eventTitle } from './storyEvents';

type Deletable = Pick<StoryEvent, 'id' | 'anchorSetBy' | 'duration' | 'uncertain' | 'revealChapter' | 'participants'>;

/** What the deletion changes in the rest of the story, if anything. */
export const joiningStoryLine = (joining: readonly Pick<StoryEvent, 'id' | 'title'>[]): string =>
  joining.length === 0
    ? ''
    : `What now happens only in another reality will count as part of the story: ${listTitles(joining.map(eventTitle))}.`;

/** Whether a deleted event can come back, and what the author has given a derived one that doesn't come along. */
export function wayBackOf(event: Deletable, linkCount: number): string {
  if (isAuthoredEvent(event.id)) {
    return linkCount > 0 ? 'This cannot be undone.' : 'You can undo this until you leave the page.';
  }
  const details = [
    linkCount > 0 ? 'the variant links' : '',
    event.anchorSetBy === 'author' ? 'the date' : '',
    event.duration ? 'the duration' : '',
    event.uncertain ? 'the doubt' : '',
    event.revealChapter === null ? '' : 'the reveal chapter',
    event.participants.some(({ entityKind }) => entityKind === 'item') ? 'the props' : '',
  ].filter(Boolean);
  const without = details.length > 0 ? `, without ${listWords(details)} that you gave it` : '';
  const unless = event.id.startsWith(SCENE_PROFILE_EVENT_PREFIX)
    ? ' A scene that no text tells any more stays away.'
    : '';
  return `Only the next Re-derive brings it back${without}.${unless}`;
}
