/*
 * Turns the events to be placed into timeline entries, then either sorts them against a cut-off or
 * ranks them in the told order. Both ways load the told order once and use it for placing the
 * entries as well as for arranging them. They differ in where the book comes from: one derives it
 * from the cut-off's chapter, the other is given it.
 */
import {
  entryOf,
  rankInToldOrder,
  sortTimelineAsOf,
  type TimelinePositionContext,
} from '../../../shared/disclosure/timelinePositions';
import type { ChapterOrder, DisclosurePosition } from '../../../shared/types/disclosure/disclosure';
import type {
  TimelineAsOfEntry,
  TimelineAsOfView,
  TimelineToldOrder,
} from '../../../shared/types/disclosure/storyAsOf';
import { listEventsToPlace, listSceneStarts } from '../../db/queries/disclosure/eventPlaces';
import { loadToldOrder } from './disclosures';

/** The timeline as a reader knows it at a cut-off, and in the order in which she learns of it. */

export const buildTimelinePositionContext = (
  bookId: string | null,
  toldOrder = loadToldOrder(),
): TimelinePositionContext => ({
  bookId,
  sceneByName: new Map(listSceneStarts().map((scene) => [scene.name, scene])),
  toldOrder,
});

const listEntries = (context: TimelinePositionContext): TimelineAsOfEntry[] =>
  listEventsToPlace().map((event) => entryOf(event, context));

export function resolveTimelineAsOf(cutoff: DisclosurePosition, order?: ChapterOrder | null): TimelineAsOfView {
  // Has to be handed to the context too: its default would load a told order without the caller's
  // chapter order.
  const toldOrder = loadToldOrder(order);
  // A cut-off without a chapter in this order leaves the book null, and the view is built all the
  // same.
  const bookOfCutoff = toldOrder.chapterAt(cutoff)?.bookId ?? null;
  return sortTimelineAsOf(listEntries(buildTimelinePositionContext(bookOfCutoff, toldOrder)), cutoff, toldOrder);
}

export function resolveTimelineToldOrder(bookId: string | null, order?: ChapterOrder | null): TimelineToldOrder {
  const toldOrder = loadToldOrder(order);
  return rankInToldOrder(listEntries(buildTimelinePositionContext(bookId, toldOrder)), toldOrder);
}
