import { convergingFiguresIn, isHiddenInReality, isNarrowed, type RealitySelection } from '../records/variantGroups';
import type { TimelineAsOfView, TimelineToldOrder } from '../types/disclosure/storyAsOf';
import type { ConvergingFigure, VariantGroup, VariantRollUp } from '../types/records/variants';
import type { ParticipantKind, StoryEvent, TimelineLayout } from '../types/timeline/timeline';
import type { AssembledTimeline } from '../types/timeline/timelineModel';
import { laneKey } from './layout/arrangement';
import { whoIsPresent } from './storyEvents';

/** What the chosen realities and the told order make of a timeline. */

export function hiddenByReality(
  { events, tracks }: Pick<AssembledTimeline, 'events' | 'tracks'>,
  rollUp: VariantRollUp,
  selection: RealitySelection,
) {
  const withChoice = (groups: VariantGroup[]) => groups.filter((group) => isNarrowed(group, selection));
  const [scenes, figures] = [withChoice(rollUp.scenes), withChoice(rollUp.figures)];
  const lanes = tracks.filter(
    ({ entityKind, entityRef }) => entityKind === 'character' && isHiddenInReality(entityRef, figures, selection),
  );
  return {
    isFiltered: scenes.length + figures.length > 0,
    eventIds: new Set(events.map(({ id }) => id).filter((id) => isHiddenInReality(id, scenes, selection))),
    trackKeys: new Set(lanes.map(laneKey)),
  };
}

/** The lanes of those who come only in scenes that the reader has yet to meet. */
export function lanesToldLater(tracks: AssembledTimeline['tracks'], { untold }: TimelineAsOfView): string[] {
  const laterIds = new Set(untold.map(({ eventId }) => eventId));
  return tracks
    .filter(({ appearances }) => appearances.length > 0 && appearances.every(({ eventId }) => laterIds.has(eventId)))
    .map(laneKey);
}

export function figuresConvergingAt(event: StoryEvent, rollUp: VariantRollUp): ConvergingFigure[] {
  const present = whoIsPresent(event);
  const among = (kind: ParticipantKind, groups: VariantGroup[]) =>
    convergingFiguresIn(
      present.filter(({ entityKind }) => entityKind === kind).map(({ entityRef }) => entityRef),
      groups.map(({ title, members }) => ({ title, memberRefs: members.map(({ ref }) => ref) })),
    );
  return [...among('character', rollUp.figures), ...among('location', rollUp.places), ...among('item', rollUp.props)];
}

/** Their ids, in the order in which they are told. */
export const toldInChapter = ({ ranked }: TimelineToldOrder, chapterId: string): string[] =>
  ranked
    .filter(({ position }) => position?.rung === 'chapter' && position.ref === chapterId)
    .map(({ eventId }) => eventId);

/** `layout` has the places to which the author has dragged events. */
export function isToldInStoryOrder({ ranked }: TimelineToldOrder, layout: TimelineLayout): boolean {
  const places = ranked.map(({ eventId, seqIndex }) => layout[eventId] ?? seqIndex);
  return places.length >= 2 && places.every((place, rank) => place >= (places[rank - 1] ?? place));
}
