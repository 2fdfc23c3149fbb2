import type { PromotionSummary } from '../../../../shared/types/ingestion/promotion';
import { schema } from '../../../db/database';
import { listCandidatesByStatus } from '../../../db/queries/ingestion/candidates';
import { SUBJECT_CANON_COLUMNS } from '../../../db/subjectCanon';
import { renderFieldCatalog } from '../../../services/ai/extractionPrompt/systemBlocks';
import { storedRowOf } from '../../../services/ingestion/findings/recordFields';
import { runPromotion } from '../../../services/ingestion/promotion';
import { runExtraction } from '../../../services/ingestion/reading/extraction';
import { CLOSINGS } from '../../kit/closings';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../../kit/selfCheck';
import { matches } from '../../kit/verdicts';
import {
  approveAllPending,
  BOOK,
  fp,
  inferAll,
  inferred,
  item,
  phraseExtractor,
  revealed,
  seedDocument,
  withSeriesAndGraph,
} from '../kit';
import {
  catalogueIsTable,
  factsAreFresh,
  factsOf,
  goesStaleAfter,
  locatorsOf,
  rowLacks,
  type Subject,
} from './subjectChecks';

const [MARA, THANE] = ['Mara Venn', 'The Reach Thane'];
const DOC = `# Chapter One

Mara Venn was a courier of the Hollow Reach, and had run letters through the fens for eleven years.

She could not refuse a burden, whoever held it out and whatever it weighed.

"I carry what other people are afraid to carry," she told the thane, and took the packet from his table.
`;

const ATTESTED = {
  fullName: MARA,
  occupation: 'courier',
  fatalFlaw: 'cannot refuse a burden',
  coreMotivation: 'to be needed',
  moralCode: 'a letter is never opened',
  arcStartState: 'worn and dutiful',
  greatestFear: 'to be of no use',
  stressResponse: 'walks faster',
  psychology: 'measures her worth by her load',
};
const COURIER = { name: MARA, ...ATTESTED, description: 'a lean woman in a wet cloak' };
const PROVENANCE = inferAll(COURIER, [
  revealed('fullName', MARA),
  revealed('occupation', 'a courier of the Hollow Reach'),
  revealed('fatalFlaw', 'She could not refuse a burden'),
  fp('arcStartState', 'revealed', 'medium', { quote: 'had run letters through the fens for eleven years' }),
  { ...inferred('coreMotivation'), quote: 'I carry what other people are afraid to carry,' },
  { ...inferred('greatestFear'), confidence: 'low' },
  revealed('description', 'a courier of the Hollow Reach'),
]);
const courier: Subject = ['character', MARA];
const thane: Subject = ['character', THANE];

const ITEMS = {
  [MARA]: [item('character', MARA, COURIER, PROVENANCE)],
  'Hollow Reach': [item('character', THANE, { name: THANE, role: 'minor' })],
};

const OF_A_SUBJECT = ['name', ...SUBJECT_CANON_COLUMNS];
const PLACEMENT = ['chapterId', 'documentId', 'charStart', 'charEnd', 'isOffTimeline'];
const PRESENCE_READ = ['mentioned', 'presenceReadKey', 'presenceReadModel'];

/** For each kind its table, and the columns that no reading sets. */
const TABLES = [
  ['1. AC-1', 'character', schema.characterProfiles, OF_A_SUBJECT],
  ['2. AC-1', 'location', schema.locationProfiles, [...OF_A_SUBJECT, 'subLocations']],
  ['2b. AC-1', 'scene', schema.sceneProfiles, [...OF_A_SUBJECT, ...PLACEMENT, ...PRESENCE_READ]],
  ['2c. AC-1', 'containment', schema.locationContainments, ['childRef', 'parentRef']],
  ['2d. ★ AC-5', 'relationship', schema.characterRelationships, ['fromRef', 'toRef', 'relType']],
] as const;

const TAUGHT_FIELDS = ['fatalFlaw', 'coreMotivation', 'arcStartState', 'atmosphere', 'keyFeatures'];
const TAUGHT_MEANINGS = ['The weakness that undoes them', 'the want beneath the wants', 'before it changes them'];

function checkCatalogues({ ok }: Recorder): void {
  for (const [number, kind, table, exclude] of TABLES) {
    ok(
      `${number} PARITY (${kind}): the catalogue names the settable columns`,
      ...catalogueIsTable(kind, table, exclude),
    );
  }
  const text = renderFieldCatalog();
  const missing = (phrases: string[]): string[] => phrases.filter((phrase) => !text.includes(phrase));
  ok(
    '3. AC-1 THE MODEL IS TOLD the fields and what they mean',
    text.length > 800 && missing([...TAUGHT_FIELDS, ...TAUGHT_MEANINGS]).length === 0,
    `len=${text.length} missingFields=[${missing(TAUGHT_FIELDS)}] missingMeanings=[${missing(TAUGHT_MEANINGS)}]`,
  );
}

function checkPromoted({ ok }: Recorder, promotion: PromotionSummary, candidateId: string): void {
  ok(
    '5. AC-2 both rows promoted, with nine facts and one skip',
    ...matches(
      { ...promotion, skips: promotion.factsSkipped.length },
      { promoted: 2, errors: [], factsWritten: 9, skips: 1 },
    ),
  );
  ok('6. AC-2 THE ROW IS RICH: it holds every attested value', ...matches(storedRowOf(...courier), ATTESTED));
  ok('6b. the off-schema key was DROPPED BY THE WRITER', ...rowLacks(courier, 'description'));

  const facts = factsOf(courier);
  const asserted = Object.fromEntries(facts.map(({ field, assertedValue }) => [field, assertedValue]));
  ok('7. AC-2 ONE FACT PER ATTESTED FIELD, with its value', ...matches({ asserted }, { asserted: ATTESTED }));
  ok('8. AC-2 BORN FRESH AND CHECKABLE', ...factsAreFresh(promotion, [courier, 9]));
  const cited = facts.filter(({ origin, evidence }) => origin === 'revealed' && locatorsOf(evidence).includes('exact'));
  const reasoned = facts.filter(({ origin, reasoning }) => origin === 'inferred' && reasoning !== '');
  ok(
    '8b. the citations resolved, and every inference has its reasoning',
    ...matches({ cited: cited.length, reasoned: reasoned.length }, { cited: 4, reasoned: 5 }),
  );
  ok(
    '9. AC-3 AN OFF-SCHEMA KEY CANNOT MINT PROVENANCE',
    ...matches(
      { ...promotion, descriptionFact: 'description' in asserted },
      { descriptionFact: false, factsSkipped: [{ candidateId, field: 'description', reason: 'not-on-row' }] },
    ),
  );
  ok(
    '10. CONTROL: a name+role-only candidate gets a row and no facts',
    ...matches({ ...storedRowOf(...thane), facts: factsOf(thane) }, { role: 'minor', facts: [] }),
  );
  const edit = `UPDATE character_profiles SET occupation = 'harbourmaster' WHERE name = '${MARA}'`;
  ok('11. CONTROL: hand-edit the row, and that fact alone is stale', ...goesStaleAfter(edit, courier, 'occupation'));
}

const RUN: SelfCheckOptions = {
  name: 'BIBLE_SCHEMA',
  banner: "BIBLE_SCHEMA smoke — the extractor knows the bible's columns (17-04)",
  closing: CLOSINGS.ownLine,
};

/** What the model is taught, what promotion makes facts of and what the tables store are the same fields. */
export const runBibleSchemaSmoke = (): Promise<0 | 1> =>
  selfCheck(RUN, (recorder) =>
    withSeriesAndGraph(async (graph) => {
      checkCatalogues(recorder);
      await runExtraction(seedDocument(BOOK.title, DOC), { extractor: phraseExtractor(ITEMS), book: BOOK });
      const pending = listCandidatesByStatus('pending');
      const [mara, control] = [MARA, THANE].map((name) => pending.find(({ title }) => title === name));
      if (!mara || !control) throw new Error('fixture broken: extraction did not produce both candidates');
      recorder.ok(
        '4. THE PROVENANCE SURVIVES QUARANTINE',
        ...matches(
          { provenance: mara.fieldProvenance.length, payloadKeys: Object.keys(mara.payload).length },
          { provenance: 10, payloadKeys: 11 },
        ),
      );
      approveAllPending();
      const promotion = await runPromotion(graph);
      checkPromoted(recorder, promotion, mara.id);
      return `BIBLE_SCHEMA ${promotion.factsWritten} ${promotion.factsSkipped.length} — all assertions PASS`;
    }),
  );
