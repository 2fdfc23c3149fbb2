import { expect, test } from 'vitest';
import { arcScaleOf } from '../../../src/shared/audits/legJudgement';
import { globeContext, measureLeg } from '../../../src/shared/audits/legs';
import { anEvent } from '../timeline/eventFixtures';

const NO_VESSELS = { active: false, membership: new Map(), carriers: new Map(), voyages: new Map() };
const MINA = { entityKind: 'character', entityRef: 'Mina' } as const;

test.each<[string, string | null, string | null, number | null]>([
  ['a morning and an afternoon', '1893-08-08T10:00', '1893-08-08T14:00', 400],
  ['an evening and the next day, which lasts until its end', '1893-08-08T20:00', '1893-08-09', 1600 / 28],
  ['an hour and the same day', '1893-08-08T10:00', '1893-08-08', 1600 / 14],
  ['a day and an hour of the next', '1893-08-08', '1893-08-09T08:00', 50],
  ['two days without hours', '1893-08-08', '1893-08-10', 1600 / 48],
  ['one day, twice', '1893-08-08', '1893-08-08', null],
  ['a day, and none', '1893-08-08', null, null],
])('a journey of 1,600 km is timed by its own dates, whatever is told in between: %s', (_, left, arrived, kmh) => {
  const dated = (id: string, seqIndex: number, timeAnchor: string | null) =>
    anEvent(id, { seqIndex, timeAnchor, anchorKind: timeAnchor ? 'absolute_date' : null });
  const events = [dated('whitby', 1, left), dated('a diary of May', 2, '1893-05-03'), dated('budapest', 3, arrived)];
  const stop = (eventId: string, seqIndex: number) => ({
    eventId,
    seqIndex,
    placeName: eventId,
    placeId: eventId,
    uncertain: false,
    timeAnchor: null,
    anchorKind: null,
    positionInheritedFrom: null,
  });
  const [from, to] = [stop('whitby', 1), stop('budapest', 3)];
  const leg = { mover: MINA, from, to, returns: false, start: from };
  const { verdict } = measureLeg(globeContext({ events, places: [], lens: NO_VESSELS }), leg, {
    scale: arcScaleOf(1600),
  });
  expect(verdict).toMatchObject({ basis: kmh ? 'story-time' : 'scene-order' });
  expect('pace' in verdict && verdict.pace?.kmh).toBe(kmh ?? undefined);
});
