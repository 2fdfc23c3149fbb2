/*
 * Checks how dates, durations and rates found in prose are carried onto the events of the scenes
 * they stand in. A short text with two scenes and a tail outside them is scanned, then applied to
 * the events several times: first without a story year, then unchanged, then with the year set.
 * The order matters, because the yearless results have to be seen before the year is stored.
 */
import { formatTimeAnchor, pickEventDate, scanClues } from '../../../shared/timeline/clockClues';
import { getRawDatabase } from '../../db/database';
import { readStoryYear } from '../../db/queries/timeline/storyClock';
import { getEvent, listEvents, upsertEvent } from '../../db/queries/timeline/storyEvents';
import { applyStoryClock } from '../../services/timeline/storyClock';
import { storeText } from '../kit/citedText';
import { type Recorder, sameIn, selfCheck } from '../kit/selfCheck';
import { withEmptySeries } from '../kit/series';
import { COUNTED_CLOSING } from './closings';

/**
 * The spans below count characters of this text: scene one ends at 105, before its trailing space,
 * and scene two runs from 106 to 157. Any change to the wording has to be followed there.
 */
const SCENE_ONE =
  'It was on the 2nd of October that he left, and by the 25th of October he was gone, and three days passed. ';
const SCENE_TWO = 'She made ten knots all morning, and the chase held. ';
/**
 * Lies beyond the end of both spans, so its date belongs to no event.
 */
const OUTSIDE = 'Long after, on the 21st of December, nobody was watching.';
const CONTENT = SCENE_ONE + SCENE_TWO + OUTSIDE;
/**
 * Written into updated_at by hand, so that any later write which stamps the row would show.
 */
const SENTINEL = '1872-10-02 00:00:00';

function plantScenes() {
  const documentId = storeText('fixture.txt', CONTENT, 'h').id;
  const spans = [
    { eventId: 'ev1', seqIndex: 10, sceneName: 'scene-one', documentId, charStart: 0, charEnd: 105 },
    { eventId: 'ev2', seqIndex: 20, sceneName: 'scene-two', documentId, charStart: 106, charEnd: 157 },
  ];
  for (const { eventId, seqIndex, sceneName } of spans) {
    upsertEvent({ id: eventId, seqIndex, title: sceneName, occurredKind: 'scene', occurredRef: sceneName });
  }
  return spans;
}

/**
 * Matching the end finds both "--12-21" and "1872-12-21", so the check holds before and after the
 * year is known.
 */
const decemberEvents = () => listEvents().filter(({ timeAnchor }) => timeAnchor?.endsWith('12-21'));

function checkClock(recorder: Recorder): void {
  const same = sameIn(recorder);
  const raw = getRawDatabase();
  const spans = plantScenes();

  const dates = scanClues(CONTENT).filter((clue) => clue.kind === 'date');
  // Leaves the 2nd and the 25th of October. The second follows "by the", which makes it a deadline
  // and not the day of the scene.
  const ofSceneOne = dates.filter(({ charStart }) => charStart < SCENE_ONE.length);
  const picked = pickEventDate(ofSceneOne, CONTENT, null);
  same('A1 the scan finds three dates', dates.length, 3);
  same(
    'A2 it never supplies a year',
    dates.filter(({ value }) => value.year !== null),
    [],
  );
  same('A3 a scene takes its own date, not the deadline', [picked?.month, picked?.day], [10, 2]);
  // Two dashes stand where the year would be, so a missing year is visible in the stored value and
  // is not guessed.
  same('A4 a date without a year is written without one', picked && formatTimeAnchor(picked), '--10-02');

  const first = applyStoryClock(spans);
  same('B1 one event is dated', first.eventsDated, 1);
  same('B2 its date is an absolute one', getEvent('ev1')?.anchorKind, 'absolute_date');
  same("B3 it is the scene's own", getEvent('ev1')?.timeAnchor, '--10-02');
  same('B4 the duration lands too', getEvent('ev1')?.duration, '3 days');
  same('B5 a rate is not a date', getEvent('ev2')?.anchorKind, null);
  // "Ten knots" is a clue of scene two, but a speed gives the event no anchor.
  same('B6 the rate was read all the same', first.resolved.rate, 1);
  same('C1 a date outside every scene is counted', first.unresolved.date, 1);
  same('C2 it is not snapped to the nearest scene', decemberEvents(), []);

  raw.prepare("UPDATE story_events SET updated_at = ? WHERE id = 'ev1'").run(SENTINEL);
  // The result equals what is already stored, so the row must be left alone, its time included.
  same('D1 a second run writes nothing', applyStoryClock(spans).rowsWritten, 0);
  const updatedAt = raw.prepare("SELECT updated_at FROM story_events WHERE id = 'ev1'").pluck().get();
  same('D2 the unchanged row keeps its time', updatedAt, SENTINEL);

  same('E1 the story year is unset', readStoryYear(), null);
  raw.exec("INSERT INTO series_bible (id, story_year) VALUES ('sb1', 1872)");
  same('E2 the author supplies it', readStoryYear(), 1872);
  // Only ev1 has a date that the year can complete, from "--10-02" to "1872-10-02". The row of ev2
  // stays as it is.
  same('E3 exactly the dated row is rewritten', applyStoryClock(spans).rowsWritten, 1);
  same('E4 to the same date with its year', getEvent('ev1')?.timeAnchor, '1872-10-02');
  same('E5 which is still an absolute one', getEvent('ev1')?.anchorKind, 'absolute_date');
  same('E6 the year lets no clue reach further', decemberEvents(), []);
}

export const runStoryClockSmoke = (): Promise<0 | 1> =>
  selfCheck(
    { name: 'CLOCK', banner: 'CLOCK smoke — prose time clues onto the event spine\n', closing: COUNTED_CLOSING },
    (recorder) => withEmptySeries(() => checkClock(recorder)),
  );
