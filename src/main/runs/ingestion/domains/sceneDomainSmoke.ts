import { randomUUID } from 'node:crypto';
import type { PromotionSummary } from '../../../../shared/types/ingestion/promotion';
import { getDatabase, schema } from '../../../db/database';
import { listChunksByDocument } from '../../../db/queries/ingestion/ingestionChunks';
import { storedRowOf } from '../../../services/ingestion/findings/recordFields';
import type { Recorder } from '../../kit/selfCheck';
import { allHold, matches } from '../../kit/verdicts';
import { BOOK, inferAll, item, phraseExtractor, readAndPromote, revealed, seedDocument } from '../kit';
import { checkPoorCandidates, domainSelfCheck } from './domainSelfCheck';
import {
  areProvisional,
  citesExactly,
  factsAreFresh,
  goesStaleAfter,
  holdsEveryScalar,
  isFoundBy,
  promotedAll,
  rowLacks,
  type Subject,
  skippedOnly,
} from './subjectChecks';

const DOC = `# A Royal Caller

## The Consultation
One March evening a masked king called at the sitting-room
at 118D Lomax Street and laid his predicament before Ferrant and Pellow.
Then he paced the carpet and spoke of a photograph.

## The Departure
When the visitor had gone, Ferrant sat by the fire and turned
the problem over in his mind.
`;
const Q_SETTING = 'the sitting-room at 118D Lomax Street';

const CONSULT = {
  name: 'The Lamplit Consultation',
  synopsis: 'A king lays his predicament before the detective.',
  setting: Q_SETTING,
  timeOfDay: 'evening',
  pov: 'Pellow',
  mood: 'uneasy',
  storyFunction: 'sets the case going',
  participants: ['Ambrose Ferrant', 'Pellow', 'The King'],
  locationType: 'INT',
};
const DEPART = {
  name: 'The Departure',
  synopsis: 'Ferrant thinks.',
  setting: 'the fireside',
  storyFunction: 'a pause',
};
const consultation: Subject = ['scene', CONSULT.name];
const departure: Subject = ['scene', DEPART.name];

const ITEMS = {
  predicament: [item('scene', CONSULT.name, CONSULT, inferAll(CONSULT, [revealed('setting', Q_SETTING)]))],
  'had gone': [item('scene', DEPART.name, DEPART, inferAll(DEPART))],
};

/** A chapter that holds the consultation and ends before the departure. Answers its id. */
function seedChapter(documentId: string): string {
  const [first, second] = Object.keys(ITEMS).map((phrase) =>
    listChunksByDocument(documentId).find(({ text }) => text.includes(phrase)),
  );
  if (!first || !second || first.id === second.id) {
    throw new Error('fixture broken: expected two chunks (predicament / had gone)');
  }
  const [id, bookId] = [randomUUID(), randomUUID()];
  const span = { documentId, charStart: first.charStart, charEnd: first.charEnd };
  getDatabase().insert(schema.books).values({ id: bookId, number: 1, title: BOOK.title }).run();
  getDatabase()
    .insert(schema.chapters)
    .values({ id, bookId, number: 1, title: 'The Consultation', ...span, detectionSource: 'detected' })
    .run();
  return id;
}

function checkRows({ ok }: Recorder, chapterId: string): void {
  const row = storedRowOf(...consultation);
  ok(
    '3. AC-3 ★ CHAPTER RESOLUTION: the chapter that holds the chunk, else none',
    ...allHold(matches(row, { chapterId }), matches(storedRowOf(...departure), { chapterId: null })),
  );
  ok('4. AC-2 THE ROW IS RICH: every catalogued scalar is stored', ...holdsEveryScalar(consultation));
  ok(
    '4b. off-catalog keys are dropped, and the participants are stored as JSON',
    ...allHold(
      rowLacks(consultation, 'locationType'),
      matches(row, { participants: JSON.stringify(CONSULT.participants) }),
    ),
  );
  ok('5. AC-2 SEARCHABLE by a word of its synopsis', ...isFoundBy('predicament', 'scene_profile', CONSULT.name));
}

function checkFacts({ ok }: Recorder, promotion: PromotionSummary): void {
  ok('6. AC-4 ★ CHECKABLE: 9 facts, all fresh', ...factsAreFresh(promotion, [consultation, 6], [departure, 3]));
  const edit = `UPDATE scene_profiles SET synopsis = 'the author rewrote this' WHERE name = '${CONSULT.name}'`;
  ok('7. ★ CONTROL: an edit by hand makes its fact stale', ...goesStaleAfter(edit, consultation, 'synopsis'));
  ok('8. CITATIONS RESOLVE across a line break', ...citesExactly(consultation, 'setting', Q_SETTING));
  ok(
    '9. NOTHING DROPPED IN SILENCE: the list and the unknown key are counted',
    ...skippedOnly(promotion, { 'not-provenanceable': ['participants'], 'not-on-row': ['locationType'] }),
  );
  ok('10. PROVISIONAL: no fact is ratified', ...areProvisional(consultation, departure));
}

const DOMAIN = {
  name: 'SCENE_DOMAIN',
  banner: 'SCENE_DOMAIN smoke — the narrative scene domain (19-03)',
  kind: 'scene',
  kindBefore: 'secret',
} as const;

/** A scene that was read becomes a subject of the bible, placed in its chapter and found by search. */
export const runSceneDomainSmoke = (): Promise<0 | 1> =>
  domainSelfCheck(DOMAIN, async (recorder, graph) => {
    const documentId = seedDocument('A Royal Caller', DOC);
    const chapterId = seedChapter(documentId);
    const promotion = await readAndPromote(graph, documentId, phraseExtractor(ITEMS));
    recorder.ok('2. AC-1 THE SCENES CROSS THE FIREWALL: both are promoted', ...promotedAll(promotion, 'scene', 2));
    checkRows(recorder, chapterId);
    checkFacts(recorder, promotion);
    await checkPoorCandidates(recorder, graph, {
      kind: 'scene',
      number: 11,
      offCatalogue: { locationType: 'EXT', slugLine: 'off-catalog' },
      nameless: { synopsis: 'a nameless moment' },
    });
    return `SCENE_DOMAIN ${promotion.promoted} ${promotion.factsWritten} — all assertions PASS`;
  });
