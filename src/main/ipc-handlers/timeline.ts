/*
 * Connects the timeline page to the services that read and change story events, and also serves
 * variants, places dropped on the map and dismissed audit findings. Reads are mostly handed over
 * as bare functions that take the channel's arguments directly. Event edits run inside `asAuthor`,
 * which sets who is acting for the length of the write. The channels that need the graph client
 * fetch it per request.
 */
import * as dismissals from '../db/queries/audits/findingDismissal';
import { AUTHOR_ON_TIMELINE, type EventActor } from '../db/queries/timeline/eventHistory';
import { getEvent, listEventHistory, setRevealChapter, withEventActor } from '../db/queries/timeline/storyEvents';
import * as authoring from '../services/timeline/eventAuthoring';
import { assertRevealChapter } from '../services/timeline/eventAuthoring/guards';
import * as variants from '../services/timeline/eventVariants';
import { commitPlaceDrop, mintMissingCharacters, previewPlaceDrop } from '../services/timeline/placeDrop';
import { assembleTimelineInSlices, listParticipantOptions } from '../services/timeline/timelineGraph';
import { getHandlerContext, handle, handleSeriesWrite } from './frame';

/**
 * Runs the write with the author as the actor and returns its result. Fields in `actor` replace
 * the defaults one by one: `{ act: 'undo' }` changes the act and leaves the rest of
 * `AUTHOR_ON_TIMELINE` in place. The write has to be passed as a function, because one already
 * carried out would have run without the actor.
 */
const asAuthor = <T>(write: () => T, actor?: Partial<EventActor>): T =>
  withEventActor({ ...AUTHOR_ON_TIMELINE, ...actor }, write);

/**
 * A function rather than a constant, so the handler context is read when a request comes in and
 * not while this module loads.
 */
const graph = () => getHandlerContext().graphClient;

export function registerTimelineChannels(): void {
  handle('timeline:assemble', assembleTimelineInSlices);
  handle('timeline:getEvent', getEvent);
  handle('timeline:eventHistory', listEventHistory);
  handle('timeline:participantOptions', listParticipantOptions);
  handle('timeline:listNamedOnly', authoring.listNamedOnly);

  handle('timeline:createEvent', (input) => asAuthor(() => authoring.createAuthoredEvent(input)));
  handle('timeline:updateEvent', (id, patch) => asAuthor(() => authoring.updateEvent(id, patch)));
  // A patch holding just the participants, so it takes the same route through `updateEvent` as any
  // other edit.
  handle('timeline:setParticipants', (id, participants) => asAuthor(() => authoring.updateEvent(id, { participants })));
  // The chapter is checked first, as an argument of the setter, so a value the guard throws on
  // never reaches the write.
  handle('timeline:setReveal', (id, chapter) => asAuthor(() => setRevealChapter(id, assertRevealChapter(chapter))));
  handle('timeline:deleteEvent', (id) => asAuthor(() => authoring.deleteEventAndLinks(id)));
  // An undo is itself a write, marked with its own act so that it can be told apart from an
  // ordinary edit.
  handle('timeline:undoEdit', (receipt) => asAuthor(() => authoring.undoEventEdit(receipt), { act: 'undo' }));
  handle('timeline:stampPresence', (...stamp) => asAuthor(() => authoring.stampSubjectPresence(...stamp)));
  handle('timeline:unstampPresence', (...stamp) => asAuthor(() => authoring.unstampSubjectPresence(...stamp)));
  handle('timeline:markNamedOnly', (id, name) => asAuthor(() => authoring.markNamedOnly(id, name)));
  handle('timeline:markPresent', (id, name) => asAuthor(() => authoring.markPresent(id, name)));
  handleSeriesWrite('timeline:mintCharacters', (names) => mintMissingCharacters(graph(), names));

  // Options may be left out, in which case an empty object is passed. The `human` argument and the
  // `eventVariant` act are fixed here and cannot be chosen by the page.
  handle('timeline:createVariant', (id, options) =>
    asAuthor(() => variants.createEventVariant(id, options ?? {}, 'human'), { act: 'eventVariant' }),
  );
  handle('timeline:listVariants', variants.listEventVariants);
  handle('timeline:unlinkVariant', variants.unlinkEventVariants);
  handle('timeline:variantAudit', variants.assembleEventVariantAudit);
  handle('timeline:variantGroups', variants.groupEventVariants);

  handle('map:previewDrop', previewPlaceDrop);
  // Two wrappers with separate jobs: the outer one registers the channel as a series write, the
  // inner one names the map as the method and the drop as the act.
  handleSeriesWrite('map:commitDrop', (drop) =>
    asAuthor(() => commitPlaceDrop(graph(), drop), { method: 'map', act: 'drop' }),
  );

  handle('audit:dismissFinding', (ruling) => {
    // `dismissedBy` comes after the spread, so a value sent with the ruling cannot replace it.
    dismissals.dismissFinding({ ...ruling, reason: ruling.reason ?? '', dismissedBy: 'human' });
    return { ok: true };
  });
  handle('audit:restoreFinding', dismissals.restoreFinding);
  handle('audit:listDismissedFindings', dismissals.listDismissedFindings);
  // Wraps the bare number in an object, so the reply names what was counted.
  handle('audit:countDismissedFindings', (kind) => ({ dismissed: dismissals.countDismissedFindings(kind) }));
}
