/*
 * Checks how events are created, edited, copied and deleted through the authoring service, and how
 * the author's events differ from derived ones. The checks share one database: the scene's event
 * is derived first, the inquest made by the edit checks is reused for participants and volatility,
 * and link counts are compared with a baseline. Refusals are paired with a look at the stored
 * data, so that a refused call which still wrote something is caught.
 */
import { AUTHORED_EVENT_PREFIX, type EventParticipant } from '../../../../shared/types/timeline/timeline';
import { countEventVariantLinks, listEventVariantLinksFor } from '../../../db/queries/timeline/eventVariants';
import { getEvent, listEvents, setParticipants, upsertEvent } from '../../../db/queries/timeline/storyEvents';
import { deriveTimeline } from '../../../services/timeline/deriveTimeline';
import { createAuthoredEvent, deleteEventAndLinks, updateEvent } from '../../../services/timeline/eventAuthoring';
import {
  assembleEventVariantAudit,
  createEventVariant,
  listEventVariants,
} from '../../../services/timeline/eventVariants';
import { listParticipantOptions } from '../../../services/timeline/timelineGraph';
import type { Expectations } from '../../kit/expectations';
import { at, item, who } from '../../map/movementFixtures';
import { read } from './fixture';

function checkCreation({ ok, equal, refuses }: Expectations): void {
  const title = 'The verdict, if she had lived';
  const { id, volatile } = createAuthoredEvent({
    title,
    description: 'Reality B.',
    seqIndex: 15,
    participants: [who('Alice')],
  });
  ok("1  a new event has an author's id", id.startsWith(AUTHORED_EVENT_PREFIX), id);
  equal('1b its write is not volatile', volatile, false);
  // Both are taken before the refusals, as the state that the refused calls and the derivation
  // must leave untouched.
  const [count, written] = [listEvents().length, read(id)];
  const smuggled = { id: 'derived:smuggled', title: 'Smuggled', seqIndex: 5 };
  refuses('1c a derived id is refused', () => createAuthoredEvent(smuggled), 'reserved');
  equal('1d …and nothing is written', listEvents().length, count);
  refuses(
    '1e a blank title is refused',
    () => createAuthoredEvent({ title: '   ', seqIndex: 1 }),
    'the title is empty',
  );

  // Written directly through the query layer, since the authoring service refuses ids with the
  // derived prefix. No scene stands behind it, so the next derivation has to prune it.
  upsertEvent({ id: 'derived:orphan', seqIndex: 900, title: 'Orphaned by construction' });
  equal(
    '2  a derivation prunes an event without a source',
    [deriveTimeline().eventsPruned, getEvent('derived:orphan')],
    [1, null],
  );
  equal("2b …and leaves the author's as it was", getEvent(id), written);
  refuses(
    '3  an id in use is refused',
    () => createAuthoredEvent({ id, title: 'Overwrite me', seqIndex: 999 }),
    'already exists',
  );
  equal('3b …and its event is unchanged', getEvent(id), written);
}

/** Answers the id of the inquest. */
function checkEdits({ equal, refuses }: Expectations, verdictId: string): string {
  // Every optional field gets a value, so one that is dropped on the way to the database shows up
  // in the comparison.
  const fields = {
    title: 'The inquest',
    description: 'Everything set.',
    seqIndex: 40,
    uncertain: true,
    revealChapter: 7,
    timeAnchor: '1805-06-12',
    anchorKind: 'absolute_date' as const,
    duration: '2 hours',
    participants: [who('Bertram', null), at('The Old Bailey', null)],
  };
  const { id } = createAuthoredEvent(fields);
  // These are the values the service adds by itself: the author as setter of the anchor, and
  // 'manual' with no reference because no scene is named.
  const stored = { ...fields, id, anchorSetBy: 'author', occurredKind: 'manual', occurredRef: null };
  equal('5  every field of a new event reads back', read(id), stored);

  const title = 'The inquest, reopened';
  const { volatile } = updateEvent(id, { title });
  // Comparing the whole record, not just the title, is what proves that the patch left the other
  // fields alone.
  equal('4  an edit changes the field it names, and no other', read(id), { ...stored, title });
  equal('4c it is not volatile', volatile, false);
  const verdict = read(verdictId);
  updateEvent(verdictId, { description: 'touched' });
  equal('4e a derived event keeps what it comes from', read(verdictId), {
    ...verdict,
    occurredKind: 'scene',
    description: 'touched',
  });
  refuses('4d an edit never creates', () => updateEvent('authored:no-such-scene', { title: 'x' }), 'no story event');
  return id;
}

function checkParticipants({ equal, refuses }: Expectations, inquestId: string): void {
  const cast = (id: string, ...participants: EventParticipant[]) => updateEvent(id, { participants });
  const { participants } = read(inquestId);
  refuses('6  a name that the bible lacks is refused', () => cast(inquestId, who('Gallivan', null)), 'Gallivan');
  equal('6b …and the participants stay', read(inquestId).participants, participants);
  // The two entries differ in their second argument, yet count as a repeat because they name the
  // same character.
  refuses('6c a repeat is refused', () => cast(inquestId, who('Alice', null), who('Alice', 'again')), 'more than once');
  cast(inquestId, item('The revolver', null));
  // The list is replaced, not merged: Bertram and The Old Bailey are gone once the revolver is
  // set.
  equal('6d a valid list replaces the old one', read(inquestId).participants, [item('The revolver', null)]);
  equal("6e the options are the bible's names", listParticipantOptions(), {
    character: ['Alice', 'Bertram'],
    location: ['The Old Bailey'],
    item: ['The revolver'],
  });

  const strangers = [who('Wren', null), at('Sunderfell', null)];
  const { id } = createAuthoredEvent({ id: undefined, title: 'A scene from a thin corpus', seqIndex: 77 });
  // Set through the query layer, because the authoring service refuses names that the bible lacks.
  // The variant must still copy them: the name check applies to what is typed, not to what is
  // already stored.
  setParticipants(id, strangers);
  equal(
    '6g a variant copies names that the bible lacks',
    read(createEventVariant(id, {}, 'human').id).participants,
    strangers,
  );
  refuses('6h such a name cannot be typed', () => cast(id, who('Wren the Second', null)), 'Wren the Second');
}

function checkVariants({ ok, equal, refuses }: Expectations, verdictId: string): void {
  // A baseline is needed because the participant checks have already made a variant, so the count
  // does not start at zero.
  const links = countEventVariantLinks();
  // Gives the source a reveal chapter, so that the null found on the variant shows it was left out
  // and not merely absent from both.
  updateEvent(verdictId, { revealChapter: 3 });
  const { id, copiedParticipants } = createEventVariant(verdictId, {}, 'human');
  const { title, seqIndex, revealChapter } = read(id);
  equal(
    '7  one call makes a variant and its link',
    [title, countEventVariantLinks()],
    ['The verdict (reality 1)', links + 1],
  );
  equal('7b it stands where its source does', seqIndex, 10);
  ok("7c it is the author's", id.startsWith(AUTHORED_EVENT_PREFIX), id);
  equal('7d it has the participants and no reveal chapter', [copiedParticipants, revealChapter], [1, null]);
  equal('7e each lists the other', [verdictId, id].map(listEventVariants), [[id], [verdictId]]);
  refuses(
    '7f a missing event has no variant',
    () => createEventVariant('authored:ghost', {}, 'human'),
    'no story event',
  );

  // This makes a chain: verdict, variant, Reality C. Deleting the middle one removes two links and
  // joins the outer two directly, so the count goes from links + 2 down to links and back up to
  // links + 1.
  const realityC = createEventVariant(id, { title: 'Reality C' }, 'human').id;
  const { linksRemoved } = deleteEventAndLinks(id);
  equal('8  a deleted event is gone', getEvent(id), null);
  equal(
    '8b …with both its links, and its partners are linked instead',
    [linksRemoved, countEventVariantLinks(), listEventVariantLinksFor(id)],
    [2, links + 1, []],
  );
  equal('8c no orphan is left', assembleEventVariantAudit().orphans, []);
  equal('8d its partners stay', [getEvent(verdictId)?.title, getEvent(realityC)?.title], ['The verdict', 'Reality C']);
  refuses('8e a missing event cannot be deleted', () => deleteEventAndLinks('authored:ghost'), 'no story event');
}

/**
 * Makes the same kind of edit on a derived and on an authored event, then derives once. The
 * volatile flag in each receipt must foretell the result: true for the title that is undone, false
 * for the one that stays.
 */
function checkVolatility({ equal }: Expectations, verdictId: string, inquestId: string): void {
  const [typed, permanent] = ['A title the author typed', 'Authored, and permanent'];
  equal('9  an edit of a derived event is volatile', updateEvent(verdictId, { title: typed }).volatile, true);
  equal('9b it lands', read(verdictId).title, typed);
  const { volatile } = updateEvent(inquestId, { title: permanent });
  deriveTimeline();
  // Read only after the derivation; the derived title is back to the scene's slug line.
  const [derived, authored] = [read(verdictId).title, read(inquestId).title];
  equal('9c the next derivation undoes it', derived, 'The verdict');
  equal("9d the same edit of the author's event stays", [authored, volatile], [permanent, false]);
  console.log(`
  📊 AC-7 MEASUREMENT — the same edit, two scenes, one re-derive:
     derived  "${derived}" ← reverted (the author's words are gone)
     authored "${authored}" ← survived
     ⇒ the door does not refuse the derived edit; it states the cost before the author pays it.
`);
}

/**
 * The derivation has to come first, since verdictId names an event that does not exist until the
 * planted scene is derived. The inquest's id is then passed on to the checks that edit it.
 */
export function checkAuthoring(expectations: Expectations, verdictId: string): void {
  const derived = [deriveTimeline().eventsUpserted, getEvent(verdictId)?.title];
  expectations.equal('0  the scene becomes an event', derived, [1, 'The verdict']);
  checkCreation(expectations);
  const inquestId = checkEdits(expectations, verdictId);
  checkParticipants(expectations, inquestId);
  checkVariants(expectations, verdictId);
  checkVolatility(expectations, verdictId, inquestId);
}
