/*
 * Links events that are one scene in several realities. Only pairs are stored; the groups are
 * worked out from all the links at each call, so that A–B and B–C put A, B and C together. A new
 * link needs both events to exist, yet a link may outlive its events, which is what the audit
 * looks for. Creating a variant copies an event and links the copy to its source through the same
 * check.
 */
import { randomUUID } from 'node:crypto';
import { closeGroups, linksLeadingTo, orderedPair } from '../../../shared/records/variantGroups';
import { composeSceneVariantTitle } from '../../../shared/records/variantNames';
import type { BibleActor } from '../../../shared/types/facts/bible';
import type {
  EventVariantAudit,
  EventVariantOptions,
  EventVariantResult,
  OrphanVariantLink,
} from '../../../shared/types/timeline/eventAuthoring';
import { AUTHORED_EVENT_PREFIX } from '../../../shared/types/timeline/timeline';
import { hasSeries, inTransaction } from '../../db/database';
import {
  deleteEventVariantLink,
  listEventVariantLinks,
  listEventVariantLinksFor,
  upsertEventVariantLink,
} from '../../db/queries/timeline/eventVariants';
import { getEvent, listEventTitles, writeWholeEvent } from '../../db/queries/timeline/storyEvents';
import { assertDatabase, assertTitle, requireEvent } from './eventAuthoring/guards';

/** One scene as it happens in several realities. */

/** Answers the pair in the order in which it is stored. */
export function linkEventVariantPair(eventId: string, otherId: string, actor: BibleActor): [string, string] {
  if (eventId === otherId) throw new Error(`Cannot link an event as a variant of itself: "${eventId}".`);
  // Both ids are looked up before the refusal, so that the message names every missing event at
  // once.
  const missing = [eventId, otherId].filter((id) => !getEvent(id)).map((id) => `"${id}"`);
  if (missing.length > 0) {
    throw new Error(
      `Cannot link event variants: no story event with id ${missing.join(' or ')}. Create the event first.`,
    );
  }
  // Linking B to A gives the same pair as linking A to B, so one link is not stored in two
  // directions.
  const pair = orderedPair(eventId, otherId);
  upsertEventVariantLink(...pair, actor);
  return pair;
}

/**
 * Takes the second event out of the first one's group, also when it is joined to it through others. Neither event has to
 * exist: this is how the author removes an orphaned link.
 */
export const unlinkEventVariants = (eventId: string, otherId: string): void =>
  inTransaction(() => {
    // More than one link may have to go. If one deletion fails, the transaction leaves the group
    // as it was.
    for (const { refA, refB } of linksLeadingTo(listEventVariantLinks(), otherId, eventId)) {
      deleteEventVariantLink(refA, refB);
    }
  });

export const groupEventVariants = (): string[][] => closeGroups(listEventVariantLinks());

/**
 * The event itself is left out: in a group of A, B and C, asking for B gives A and C. An event
 * without links, or no open series, gives an empty list.
 */
export function listEventVariants(eventId: string): string[] {
  const group = hasSeries() ? groupEventVariants().find((ids) => ids.includes(eventId)) : undefined;
  return group?.filter((id) => id !== eventId) ?? [];
}

export function assembleEventVariantAudit(): EventVariantAudit {
  const [links, titles] = [listEventVariantLinks(), listEventTitles()];
  const orphans = links.flatMap((link): OrphanVariantLink[] => {
    // Compared with undefined further on, so that an event whose title is an empty text still
    // counts as existing.
    const [titleA, titleB] = [titles.get(link.refA), titles.get(link.refB)];
    if (titleA !== undefined) return titleB === undefined ? [{ ...link, missing: 'b', survivingTitle: titleA }] : [];
    // Here the first event is gone. If the second is there, 'a' is missing and its title survives;
    // if not, 'both' are missing and the title is empty.
    return [{ ...link, missing: titleB === undefined ? 'both' : 'a', survivingTitle: titleB ?? '' }];
  });
  // Orphaned links are part of both counts.
  return { linkCount: links.length, groupCount: closeGroups(links).length, orphans };
}

/** The copy and its link are written together or not at all. It takes over even names that the bible lacks. */
export function createEventVariant(
  sourceId: string,
  { title: givenTitle, variantLabel, copyParticipants }: EventVariantOptions,
  actor: BibleActor,
): EventVariantResult {
  assertDatabase('create a variant of an event');
  const source = requireEvent(sourceId, 'create a variant');
  // Composed from the source's title, the label and the number of links the source itself has, not
  // the size of its whole group.
  const composed = composeSceneVariantTitle(
    source.title,
    variantLabel ?? '',
    listEventVariantLinksFor(sourceId).length,
  );
  // Only an absent title is replaced by the composed one. An empty title given by the caller goes
  // to the check as it is.
  const title = assertTitle(givenTitle ?? composed, 'create a variant');
  // Leaving the option out copies the participants; only an explicit false starts with an empty
  // cast.
  const participants = copyParticipants === false ? [] : source.participants;
  const id = AUTHORED_EVENT_PREFIX + randomUUID();
  // Spread after the source, so these win: the copy belongs to no scene and takes over neither the
  // reveal chapter nor whoever set the date.
  const ownFields = { occurredKind: 'manual', occurredRef: null, revealChapter: null, anchorSetBy: null };
  inTransaction(() => {
    // The copy has to be written first, because linking refuses an id that has no event.
    writeWholeEvent({ ...source, ...ownFields, id, title, participants });
    linkEventVariantPair(sourceId, id, actor);
  });
  return { id, linkedTo: sourceId, copiedParticipants: participants.length };
}
