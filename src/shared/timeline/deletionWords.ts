import { listWords } from '../common/listWords';
import { isAuthoredEvent, SCENE_PROFILE_EVENT_PREFIX, type StoryEvent } from '../types/timeline/timeline';

type Deletable = Pick<StoryEvent, 'id' | 'anchorSetBy' | 'duration' | 'uncertain' | 'revealChapter' | 'participants'>;

/** Whether a deleted event can come back, and what the author has given a derived one that doesn't come along. */
export function wayBackOf(event: Deletable, linkCount: number): string {
  if (isAuthoredEvent(event.id)) {
    return linkCount > 0 ? 'This cannot be undone.' : 'You can undo this until you leave the page.';
  }
  const hers = [
    linkCount > 0 ? 'the variant links' : '',
    event.anchorSetBy === 'author' ? 'the date' : '',
    event.duration ? 'the duration' : '',
    event.uncertain ? 'the doubt' : '',
    event.revealChapter === null ? '' : 'the reveal chapter',
    event.participants.some(({ entityKind }) => entityKind === 'item') ? 'the props' : '',
  ].filter(Boolean);
  const without = hers.length > 0 ? `, without ${listWords(hers)} that you gave it` : '';
  const unless = event.id.startsWith(SCENE_PROFILE_EVENT_PREFIX)
    ? ' A scene that no text tells any more stays away.'
    : '';
  return `Only the next Re-derive brings it back${without}.${unless}`;
}
