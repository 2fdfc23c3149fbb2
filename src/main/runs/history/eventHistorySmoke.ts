/*
 * Takes one authored event through creation, edits, a participant's rename and deletion, and three
 * derived ones through the story clock, checking what each step adds to their History and whom it
 * names. The order matters: checkEdits finds LAMP's entries by their number as they pile up, and
 * the final delete expects the title from its second step. For the clock all turns on anchorSetBy,
 * which tells an author's date, or her clearing of one, from a date the clock may change.
 */
import { isDeepStrictEqual as same } from 'node:util';
import type { RecordSave } from '../../../shared/types/facts/history';
import { countRowsOf, updateRows } from '../../db/queries/identity/tableRows';
import { AUTHOR_ON_TIMELINE } from '../../db/queries/timeline/eventHistory';
import { getEvent, listEventHistory, upsertEvent, withEventActor } from '../../db/queries/timeline/storyEvents';
import { listDeletedRecords } from '../../services/history/readHistory';
import { renameSubjectInApp } from '../../services/identity/rename';
import { rebuildGraphReplacingAll } from '../../services/series/GraphRebuilder';
import { createAuthoredEvent, deleteEventAndLinks, updateEvent } from '../../services/timeline/eventAuthoring';
import { applyStoryClock } from '../../services/timeline/storyClock';
import { who } from '../map/movementFixtures';
import { storeManuscript } from '../sections/manuscriptFixture';
import { finds, type HistoryCheck } from './historyCheck';
import { differencesFromLedger, RAW_EVENT_WRITE_LEDGER, scanRawEventWrites } from './rawWritesSmoke';

const LAMP = 'authored:lamp95';
const RELIT = 'The lamp is lit again, 95';

/**
 * Names the author as the writer; an event written outside it is recorded as tool/derived, as the
 * unnamed event below shows.
 */
const asAuthor = <T>(write: () => T): T => withEventActor(AUTHOR_ON_TIMELINE, write);
/**
 * A title edit reads 'edited/author/timeline[title]'; a creation has empty brackets.
 */
const actOf = ({ act, who, method, changedFields }: RecordSave): string =>
  `${act}/${who}/${method}[${changedFields.join()}]`;

/** What was done to the event since its entry of that number, and some fields as the last entry holds them. */
function historyOf(eventId: string, from: number, ...fields: string[]): unknown[] {
  // A `from` of -1 takes the last entry alone, and one past the end gives an empty text, which is
  // how a save without an entry shows. The fields come from the last entry whatever `from` is.
  const entries = listEventHistory(eventId);
  return [entries.slice(from).map(actOf).join(' · '), ...fields.map((field) => entries.at(-1)?.snapshot[field])];
}

async function checkEdits({ graph, attempt }: HistoryCheck): Promise<void> {
  await attempt(
    'an event the author creates starts its History: created, you, on the timeline; her date is marked hers',
    async () => {
      const date = { timeAnchor: '--10-02', anchorKind: 'absolute_date' } as const;
      asAuthor(() => createAuthoredEvent({ id: LAMP, title: 'The lamp is lit, 95', seqIndex: 950, ...date }));
      return finds(historyOf(LAMP, 0, 'anchorSetBy', 'timeAnchor'), ['created/author/timeline[]', 'author', '--10-02']);
    },
  );
  await attempt('a title edit is one entry naming the title, and leaves who set the date alone', async () => {
    asAuthor(() => updateEvent(LAMP, { title: RELIT }));
    return finds(historyOf(LAMP, 1, 'anchorSetBy'), ['edited/author/timeline[title]', 'author']);
  });
  await attempt('a save that changes nothing writes nothing (item 5)', async () => {
    // The title is the one just saved. An entry written here would take number 2, which the next
    // attempt expects for the participants.
    asAuthor(() => updateEvent(LAMP, { title: RELIT }));
    return finds(historyOf(LAMP, 2), ['']);
  });
  await attempt('a participant change is an entry too (the participants are part of the event)', async () => {
    asAuthor(() => updateEvent(LAMP, { participants: [who('Iva 95', null)] }));
    return finds(historyOf(LAMP, 2, 'participants'), ['edited/author/timeline[participants]', ['character:Iva 95']]);
  });
  await attempt('a merge that renames a participant is an entry on the event: you, a merge', async () => {
    renameSubjectInApp('character', 'Iva 95', 'Iva Lamp 95');
    await rebuildGraphReplacingAll(graph);
    // Entries 0 to 2 are the creation, the title and the participants, so the rename is number 3.
    // It has to be the only one, even after the rebuild.
    const added = listEventHistory(LAMP)
      .slice(3)
      .map(({ who, method, snapshot }) => [who, method, snapshot.participants]);
    return finds(added, [['author', 'merge', ['character:Iva Lamp 95']]]);
  });
  await attempt('an event write that names no writer is recorded as such (act "unnamed"), never silently', async () => {
    upsertEvent({ id: 'derived:unnamed95', seqIndex: 952, title: 'Nobody named this, 95' });
    return finds(historyOf('derived:unnamed95', 0, 'by'), ['created/tool/derived[]', 'unnamed']);
  });
}

const [FOG, RAIN, DECK] = ['derived:clockA95', 'derived:clockB95', 'derived:clockC95'];
const PASSAGES = {
  [FOG]: 'Fog lay on the quay. The steamer would leave on the 6th of November for Calais and was late. ',
  [RAIN]: 'Rain fell on the quay. The steamer would leave on the 6th of November for Calais, late again. ',
  [DECK]: 'She waited. It was now the 30th of October, and the deck was wet. ',
};

/** A date that doesn't say who set it, as older versions stored one. */
const setUnmarkedDate = (id: string, date: string) =>
  updateRows('story_events', { id }, { time_anchor: date, anchor_kind: 'absolute_date', anchor_set_by: null });

function dateOf(eventId: string): unknown[] {
  const event = getEvent(eventId);
  return [event?.timeAnchor, event?.anchorKind, event?.anchorSetBy];
}

function plantClockScenes() {
  const text = Object.values(PASSAGES).join('');
  const documentId = storeManuscript('clock95', text);
  const spans = Object.entries(PASSAGES).map(([eventId, passage], place) => {
    // The order of PASSAGES gives the numbers 960, 961 and 962. The first two passages share most
    // of their words, so the whole passage is searched for.
    const [seqIndex, charStart] = [960 + place, text.indexOf(passage)];
    const sceneName = `On the quay, ${seqIndex}`;
    upsertEvent({ id: eventId, seqIndex, title: sceneName });
    return { eventId, seqIndex, sceneName, documentId, charStart, charEnd: charStart + passage.length };
  });
  // Three starting points: FOG has a date that nobody signed, RAIN has the same date signed by the
  // author, and DECK has none because the author cleared it, though its passage names the 30th of
  // October.
  setUnmarkedDate(FOG, '--11-06');
  asAuthor(() => updateEvent(RAIN, { timeAnchor: '--11-06', anchorKind: 'absolute_date' }));
  asAuthor(() => updateEvent(DECK, { timeAnchor: null, anchorKind: null }));
  return spans;
}

async function checkClock({ attempt }: HistoryCheck): Promise<void> {
  const spans = plantClockScenes();
  // This one run supplies the results for the next four attempts.
  const { cleared, keptAuthors } = applyStoryClock(spans);
  // Undefined means that the event isn't among those kept, null that it is but the clock has no
  // date for it. RAIN has to give null.
  const clockWouldSet = (id: string) => keptAuthors.find(({ eventId }) => eventId === id)?.clockWould;
  await attempt(
    'the clock CLEARS a date it made that is not the scene\'s own ("would leave"), and says why',
    async () => {
      // The reason is tested only for the part that matters, so the attempt returns its own
      // verdict and detail instead of using `finds`.
      const why = cleared.find(({ eventId }) => eventId === FOG)?.why.join() ?? '';
      return [
        same(dateOf(FOG), [null, null, 'clock']) && why.includes('scheduled (would leave)'),
        `${dateOf(FOG)} · ${why}`,
      ];
    },
  );
  await attempt('…and that clear is an entry on the event: the clock, derived, the date before → none', async () =>
    finds(historyOf(FOG, -1, 'timeAnchor'), ['clock/tool/derived[timeAnchor,anchorKind,anchorSetBy]', null]),
  );
  await attempt(
    "🔴 the AUTHOR'S date on the same kind of scene is never touched, and the run says it left it",
    async () => finds([...dateOf(RAIN), clockWouldSet(RAIN)], ['--11-06', 'absolute_date', 'author', null]),
  );
  await attempt(
    '🔴 the author\'s CLEARED date is not refilled, though the scene has a date of its own ("It was now the 30th")',
    async () => finds([...dateOf(DECK), clockWouldSet(DECK)], [null, null, 'author', '--10-30']),
  );
  await attempt('a second clock run writes no row and no entry', async () => {
    const countEntries = () => countRowsOf('record_saves', { subject_kind: 'event' });
    const before = countEntries();
    // The array is filled from left to right, so the clock has run again before the entries are
    // counted. The count covers all events, not just these three.
    return finds([applyStoryClock(spans).rowsWritten, countEntries() - before], [0, 0]);
  });
  await attempt("an unmarked date that is NOT what the old clock wrote is read as the author's and kept", async () => {
    // The passage is unchanged, but the date is no longer the 6th of November that it mentions.
    // That difference alone marks the date as the author's, as anchor_set_by is null again.
    setUnmarkedDate(FOG, '--12-25');
    applyStoryClock(spans);
    return finds(getEvent(FOG)?.timeAnchor, '--12-25');
  });
}

/** Every change of a story event is one entry of its History. It needs the character that the facts' group made. */
export async function checkEventHistory(check: HistoryCheck): Promise<void> {
  console.log('\n14 — every change to a timeline event leaves a History entry (95-01)');
  await checkEdits(check);
  await checkClock(check);
  const { attempt } = check;
  await attempt(
    "a delete leaves the event's last entry (the whole event), and the Writer's Room Deleted list does not offer it",
    async () => {
      // The row is gone after this, so the title is read from the snapshot in the last entry.
      asAuthor(() => deleteEventAndLinks(LAMP));
      const isOffered = listDeletedRecords().some(({ ref }) => ref === LAMP);
      return finds([...historyOf(LAMP, -1, 'title'), isOffered], ['deleted/author/timeline[]', RELIT, false]);
    },
  );
  // The scan is held against a ledger, so a raw write in a new place fails here until it is
  // wrapped or listed.
  await attempt('no raw event write outside the seam and its wrapped sites (named per file)', async () =>
    finds(differencesFromLedger(scanRawEventWrites(), RAW_EVENT_WRITE_LEDGER), []),
  );
}
