import { getRawDatabase, switchDatabase } from '../../../db/database';
import { getFact, setFactCanonical, upsertFact } from '../../../db/queries/facts/bibleFacts';
import { setDocumentNonCanonical } from '../../../db/queries/facts/documents';
import { assembleBibleFacts } from '../../../services/facts/bibleFacts';
import { runExtraction } from '../../../services/ingestion/reading/extraction';
import { CLOSINGS } from '../../kit/closings';
import {
  acceptsKind,
  CANON_COLUMNS,
  evidenceTableSql,
  factsTableSql,
  keptEveryRow,
  kindsUpTo,
  regressTo,
} from '../../kit/olderBibleTables';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../../kit/selfCheck';
import { withSeriesFile } from '../../kit/series';
import { allHold, matches } from '../../kit/verdicts';
import {
  BOOK,
  inferred,
  item,
  phraseExtractor,
  readAndPromote,
  revealed,
  seedDocument,
  withSeriesAndGraph,
} from '../kit';
import { factOf, factsOf, type Subject } from './subjectChecks';

const [DETECTIVE, PASTICHE] = ['Ambrose Ferrant', 'The Pastiche Ferrant'];
const Q_CANON = 'consulting detective, the only unofficial one in the world';
const Q_FANFIC = 'a barista in modern Seattle';
const CANON_DOC = `# Canon\n\n${DETECTIVE} is a ${Q_CANON},\nand means to stay so.\n`;
const FANFIC_DOC = `# Fanfic\n\n${PASTICHE} is ${Q_FANFIC},\nand reads his customers from their orders.\n`;
const detective: Subject = ['character', DETECTIVE];
const pastiche: Subject = ['character', PASTICHE];

const charItem = (name: string, occupation: string, quote: string) =>
  item('character', name, { name, occupation, coreMotivation: 'to be proven right' }, [
    revealed('occupation', quote),
    inferred('coreMotivation', 'From how the text frames the character.'),
  ]);

const ITEMS = {
  'consulting detective': [charItem(DETECTIVE, 'consulting detective', Q_CANON)],
  barista: [charItem(PASTICHE, 'barista', Q_FANFIC)],
};

/** The tables as they were when canon had come, and the last three kinds and two locators had not. */
const BEHIND_SHAPE =
  factsTableSql(kindsUpTo('containment'), CANON_COLUMNS) + evidenceTableSql(['exact', 'chunk', 'context']);
const RULED_AT = '2026-07-20T00:00:00.000Z';

function checkUpgrade({ ok }: Recorder, dbPath: string): void {
  const before = regressTo(BEHIND_SHAPE);
  getRawDatabase()
    .prepare("UPDATE bible_facts SET in_canon = 0, canon_set_at = ?, canon_set_by = 'human' WHERE id = 'f2'")
    .run(RULED_AT);
  switchDatabase(dbPath);
  ok(
    '1. ★★ REBUILD SURVIVAL: no fact, citation, canon value or stamp is lost',
    ...allHold(
      keptEveryRow(before),
      matches(getFact('f1'), { inCanon: true }),
      matches(getFact('f2'), { inCanon: false, canonSetBy: 'human', canonSetAt: RULED_AT }),
    ),
  );
  ok('1b. the rebuild ACTUALLY fired: the table takes a kind that it refused', acceptsKind('relationship'));
}

function checkBirth({ ok }: Recorder): void {
  const flagsOf = (subject: Subject) => ({ inCanon: factsOf(subject).map(({ inCanon }) => inCanon) });
  ok('3. AC-3a ★ a canon text gives facts in canon', ...matches(flagsOf(detective), { inCanon: [true, true] }));
  ok('3b. AC-3b ★ a flagged text gives facts out of canon', ...matches(flagsOf(pastiche), { inCanon: [false, false] }));
  ok(
    '4. AC-2 ★ COUNTS: a subject tells how many of its facts are canon',
    ...allHold(
      matches(assembleBibleFacts(...detective), { canonicalCount: 2, nonCanonicalCount: 0 }),
      matches(assembleBibleFacts(...pastiche), { canonicalCount: 0, nonCanonicalCount: 2 }),
    ),
  );
}

function checkSignOff({ ok }: Recorder, documentId: string): void {
  const { id = '', origin, ratified, assertedValue, evidence } = factOf(detective, 'occupation') ?? {};
  const ruled = setFactCanonical(id, false, 'human');
  ok(
    '5. AC-4 ★ SIGN-OFF stamps who and when, and touches nothing else',
    ...matches(
      { ...ruled, stamped: Boolean(ruled?.canonSetAt) },
      { inCanon: false, stamped: true, canonSetBy: 'human', origin, ratified, assertedValue, evidence },
    ),
  );
  const value = 'consulting detective, re-extracted';
  upsertFact({
    subjectKind: 'character',
    subjectRef: DETECTIVE,
    field: 'occupation',
    assertedValue: value,
    origin: 'revealed',
    confidence: 'high',
    evidence: [{ documentId, quote: 'consulting detective', charStart: 0, charEnd: 20, locator: 'exact' }],
    inCanon: true,
  });
  ok(
    "6. ★ STICKY: a later reading changes the value, and not the author's ruling",
    ...matches(factOf(detective, 'occupation'), { inCanon: false, assertedValue: value }),
  );
  ok('7. setFactCanonical on an unknown id returns null', setFactCanonical('nope', false, 'human') === null);
}

const RUN: SelfCheckOptions = {
  name: 'CANON',
  banner: 'CANON smoke — the canon axis (20-08)',
  closing: CLOSINGS.ownLine,
};

/** Whether a fact is canon follows from its text, then from the author alone, and survives an upgrade. */
export const runCanonAxisSmoke = (): Promise<0 | 1> =>
  selfCheck(RUN, async (recorder) => {
    await withSeriesFile((dbPath) => checkUpgrade(recorder, dbPath));
    return withSeriesAndGraph(async (graph) => {
      const [canon, fanfic] = [seedDocument('Canon', CANON_DOC), seedDocument('Fanfic', FANFIC_DOC)];
      setDocumentNonCanonical(fanfic, true);
      await runExtraction(canon, { extractor: phraseExtractor(ITEMS), book: BOOK });
      const promotion = await readAndPromote(graph, fanfic, phraseExtractor(ITEMS));
      recorder.ok(
        '2. both characters promoted (canon + fan-fic), facts written',
        ...matches(promotion, { promoted: 2, factsWritten: 4, errors: [] }),
      );
      checkBirth(recorder);
      checkSignOff(recorder, canon);
      return `CANON ${promotion.promoted} ${promotion.factsWritten} — all assertions PASS`;
    });
  });
