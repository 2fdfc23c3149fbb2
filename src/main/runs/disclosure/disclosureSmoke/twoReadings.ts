/*
 * Checks that the disclosures of one fact to an attentive and to a casual reader are stored side
 * by side and can be compared at a cutoff. The facts are planted without a place in the text, so
 * their positions come from the rows written here. The order of the checks matters:
 * checkComparison counts the rows that checkRows left for rf1 and rf2 before it adds those of rf3
 * and rf4. Its last step edits the table directly and destroys that state.
 */
import type { DisclosurePosition, ReaderProfile } from '../../../../shared/types/disclosure/disclosure';
import { getRawDatabase } from '../../../db/database';
import { listDisclosuresForFact } from '../../../db/queries/disclosure/factDisclosures';
import { resolveAsOf, resolveTwoReadings } from '../../../services/disclosure/asOf';
import { type Recorder, sameIn } from '../../kit/selfCheck';
import { allHold, matches } from '../../kit/verdicts';
import { at, disclose, plantBook, plantDocument, plantFacts } from './plant';
import { says } from './storyAsOf';

const SUBJECT = 'Two Readings Fixture';
/**
 * This is the end of the second chapter. A row in rch-3 is untold here although its offset of 30
 * is below 600, because the chapter is weighed before the offset.
 */
const CUTOFF = at('rch-2', 600);

function plantBurglar(): void {
  plantDocument('rdoc', 'Two Readings', 900);
  plantBook('rbook', 42, 'Two Readings', [
    ['rch-1', 'One', 'rdoc', 0, 300],
    ['rch-2', 'Two', 'rdoc', 300, 600],
    ['rch-3', 'Three', 'rdoc', 600, 900],
  ]);
  plantFacts('character', [
    ['rf1', SUBJECT, 'occupation'],
    ['rf2', SUBJECT, 'build'],
    ['rf3', SUBJECT, 'gender'],
    ['rf4', SUBJECT, 'pronouns'],
  ]);
}

const recognize = (factId: string, readerProfile: ReaderProfile, position: DisclosurePosition) =>
  disclose('tool', factId, 'recognized', position, { readerProfile });

const rowsOf = (factId: string): string[] =>
  listDisclosuresForFact(factId).map(({ readerProfile, position }) => `${readerProfile}@${position.ref}`);

function checkRows(recorder: Recorder): void {
  const same = sameIn(recorder);
  recognize('rf1', 'attentive', at('rch-1', 10));
  recognize('rf1', 'casual', at('rch-2', 20));
  // Has to be read before the second casual write, which replaces the row at rch-2.
  const first = rowsOf('rf1');
  recognize('rf1', 'casual', at('rch-3', 30));
  same(
    'A69. ★★★ 42-01 / AC-2 — TWO READINGS CO-EXIST, AND A RE-WRITE REPLACES ONLY ITS OWN READING',
    [first, rowsOf('rf1')],
    [
      ['attentive@rch-1', 'casual@rch-2'],
      ['attentive@rch-1', 'casual@rch-3'],
    ],
  );

  // The attentive profile is passed on purpose: a human write must drop it and be stored without a
  // reader.
  disclose('human', 'rf2', 'exposed', at('rch-1', 5), { note: 'the author says so', readerProfile: 'attentive' });
  const isToldTo = (readerProfile: ReaderProfile) =>
    resolveAsOf('character', SUBJECT, CUTOFF, { readerProfile }).told.some(({ factId }) => factId === 'rf2');
  same(
    'A70. ★★★ 42-01 / AC-3 — A HUMAN WRITE IS READER-INDEPENDENT AND IS VISIBLE UNDER **BOTH** READINGS',
    [rowsOf('rf2'), isToldTo('attentive'), isToldTo('casual')],
    [['@rch-1'], true, true],
  );
}

function checkComparison(recorder: Recorder): void {
  recognize('rf3', 'attentive', at('rch-1', 1));
  recognize('rf4', 'attentive', at('rch-1', 10));
  recognize('rf4', 'casual', at('rch-1', 200));
  // The attentive rows are rf1, rf3 and rf4, the casual ones rf1 and rf4, and rf2 has the
  // independent one, which makes six. The fact rf3 lacks a casual side, so it can't be paired, and
  // rf2 is the one agreement.
  const { unpairable, divergent, agreed, census, refusal } = resolveTwoReadings('character', SUBJECT, CUTOFF);
  sameIn(recorder)(
    'A71. ★★★ 42-01 / AC-5 — A FACT ONE READING HAS AND THE OTHER DOES NOT IS ITS OWN BUCKET',
    [unpairable.map(({ factId, presentIn }) => [factId, presentIn]), divergent.map(({ factId }) => factId), census],
    [[['rf3', 'attentive']], ['rf1', 'rf4'], { attentive: 3, casual: 2, independent: 1 }],
  );
  const early = { attentiveBucket: 'told', attentivePosition: at('rch-1', 10) };
  // The fact rf1 differs in its bucket. The fact rf4 is told in both readings and diverges by
  // position alone, 10 against 200.
  recorder.ok(
    'A72. ★★★ 42-01 / AC-4 — A REAL DIVERGENCE CARRIES BOTH SIDES, AND THE CENSUS COUNTS ROWS NOT VIEWS',
    ...allHold(
      matches(divergent[0], { ...early, casualBucket: 'untold', casualPosition: at('rch-3', 30) }),
      matches(divergent[1], { ...early, casualBucket: 'told', casualPosition: at('rch-1', 200) }),
      matches(
        { agreed, refusal, rows: census.attentive + census.casual + census.independent },
        { agreed: 1, refusal: '', rows: 6 },
      ),
    ),
  );

  // Leaves rf2's row and rf3's, now without a reader, so the census has two independent rows and
  // nothing to compare.
  getRawDatabase().exec(`DELETE FROM fact_disclosures WHERE fact_id IN ('rf1', 'rf4');
    UPDATE fact_disclosures SET reader_profile = '' WHERE fact_id = 'rf3'`);
  const older = resolveTwoReadings('character', SUBJECT, CUTOFF);
  recorder.ok(
    'A73. ★★★ 42-01 / AC-1+AC-5 — A PRE-AXIS ROW IS NEITHER READING, AND THE COMPARISON REFUSES AND SAYS WHY',
    ...allHold(
      matches(older, { census: { attentive: 0, casual: 0, independent: 2 }, divergent: [] }),
      says(older.refusal, 'reader-independent'),
    ),
  );
}

export function checkTwoReadings(recorder: Recorder): void {
  plantBurglar();
  checkRows(recorder);
  checkComparison(recorder);
}
