/*
 * Looks at where the records of a series came from and times what an arrival entry for each would
 * cost. Documents are matched with the runs that read them, then each saved record with the runs
 * and texts behind its facts' citations, and last the declaration of the series is read. These
 * steps only query. The timing step does write, inside transactions that are rolled back, and
 * counts `record_saves` afterwards so that this can be checked against the `historyRows` taken at
 * the start.
 */
import { groupBy } from '../../../../shared/common/groupBy';
import { totalsBy } from '../../../../shared/common/totalsBy';
import { classifyTable } from '../../../../shared/exchange/readable/format';
import { anySaveUnder } from '../../../db/queries/history/recordSaves';
import { recordSave } from '../../../db/queries/history/savedChanges';
import { savedRowOf } from '../../../db/queries/history/savedForms';
import { setAsideDeleted } from '../../../services/history/setAside';
import {
  countIn,
  inOneTransaction,
  measureEachSeries,
  selectRows,
  startClock,
  type Transcript,
  withCopyOfSeries,
} from '../../kit/realSeries';
import { listNames, type MeasuredKind, RECORD_TABLES } from './recordTables';

type Say = Transcript['say'];

const KINDS = Object.keys(RECORD_TABLES) as MeasuredKind[];
const NONE = '(none)';
/**
 * Stands in for a missing run id in the SQL below, so that citations without one still count as a
 * read.
 */
const NO_RUN = '(no run: before 27-01)';

/**
 * `||` folds null and the empty string into one label: `['a', null, '', 'a']` gives `['a',
 * '(none)']`. No values at all give an empty list.
 */
const distinct = (values: (string | null)[]): string[] => [...new Set(values.map((value) => value || NONE))];

/** Which runs read each document, and whose hand they said it was. */
function measureDocuments(say: Say) {
  const documents = selectRows<{ id: string; title: string; kind: string; characters: number }>(
    'SELECT id, title, kind, length(content) AS characters FROM documents ORDER BY created_at',
  );
  const runs = selectRows<{ documentId: string | null; kind: string; hand: string | null; material: string | null }>(
    'SELECT document_id AS documentId, kind, hand, material_kind AS material FROM ingestion_runs ORDER BY started_at',
  );
  // These runs match no document below, so the run counts of the documents add up to less than the
  // total when there are any.
  const withoutDocument = runs.filter(({ documentId }) => documentId === null).length;
  say(`\n── documents: ${documents.length} · runs: ${runs.length} (${withoutDocument} with no document)`);

  const perDoc = documents.map(({ id, title, kind, characters }) => {
    const own = runs.filter(({ documentId }) => documentId === id);
    const [hands, materials] = [distinct(own.map(({ hand }) => hand)), distinct(own.map(({ material }) => material))];
    say(
      `   "${title.slice(0, 60)}" · kind ${kind} · ${characters} chars · runs ${own.length} · hands ${hands.join('/')} · material ${materials.join('/')}`,
    );
    return { title, kind, runs: own.length, hands, materials };
  });
  // Counts the different hands named for a document, leaving out the label for none. Two runs
  // saying `a` and one saying nothing give 1, which is neither disagreement nor silence. A
  // document with no runs gives 0 and so counts as undeclared.
  const handsDeclared = perDoc.map(({ hands }) => hands.filter((hand) => hand !== NONE).length);
  const disagree = handsDeclared.filter((count) => count > 1).length;
  const undeclared = handsDeclared.filter((count) => count === 0).length;
  // Counted per run and not per document, so a text read three times weighs three times here.
  const [runKinds, handCount] = [totalsBy(runs, ({ kind }) => kind), totalsBy(runs, ({ hand }) => hand || NONE)];
  say(`   runs by kind: ${JSON.stringify(runKinds)} · by hand: ${JSON.stringify(handCount)}`);
  say(
    `   documents whose runs DISAGREE on the hand: ${disagree} · documents no run declared a hand for: ${undeclared}`,
  );
  return { documents: documents.length, runs: runs.length, runKinds, handCount, disagree, undeclared, perDoc };
}

interface RecordSources {
  kind: string;
  reads: number;
  texts: number;
  hasHistory: boolean;
}

function listRecordSources(): RecordSources[] {
  // The inner join drops facts without citations, while the left join keeps citations without a
  // candidate. All citations with no run share one label, so they add a single read: runs `r1`,
  // `r1` and two without make 2. `count(DISTINCT)` skips NULL, so a subject can have reads and
  // still 0 texts.
  const rows = selectRows<{ subject: string; reads: number; texts: number }>(
    `SELECT f.subject_kind || '|' || f.subject_ref AS subject, count(DISTINCT ifnull(c.run_id, ?)) AS reads,
       count(DISTINCT ifnull(c.document_id, e.document_id)) AS texts
     FROM bible_facts f JOIN bible_fact_evidence e ON e.fact_id = f.id
       LEFT JOIN ingestion_candidates c ON c.id = e.candidate_id
     GROUP BY subject`,
    NO_RUN,
  );
  const bySubject = new Map(rows.map((row) => [row.subject, row]));
  // Starts from the saved records and not from the facts, so a record without any citation is kept
  // with zeros, and facts about a name that is no longer listed do not count. The key must be
  // joined with `|` just as in the SQL.
  return KINDS.flatMap((kind) =>
    listNames(kind).map((name) => {
      const { reads = 0, texts = 0 } = bySubject.get(`${kind}|${name}`) ?? {};
      return { kind, reads, texts, hasHistory: anySaveUnder(kind, name) };
    }),
  );
}

function countersOf(records: RecordSources[]) {
  const count = (holds: (record: RecordSources) => boolean) => records.filter(holds).length;
  // `noEvidence`, `oneRun` and `manyRuns` exclude each other and add up to `records`. The others
  // overlap them: a record with 3 reads, 2 texts and a history counts in `manyRuns`, `manyDocs`,
  // `manyRunsWithHistory` and `withHistory`.
  return {
    records: records.length,
    noEvidence: count(({ reads }) => reads === 0),
    oneRun: count(({ reads }) => reads === 1),
    manyRuns: count(({ reads }) => reads > 1),
    manyDocs: count(({ texts }) => texts > 1),
    manyRunsWithHistory: count(({ reads, hasHistory }) => reads > 1 && hasHistory),
    withHistory: count(({ hasHistory }) => hasHistory),
  };
}

function measureRecords(say: Say) {
  const records = listRecordSources();
  const byKind = [...groupBy(records, ({ kind }) => kind)].map(([kind, same]) => [kind, countersOf(same)] as const);
  const total = countersOf(records);
  say('\n── saved records: which reads their values came from');
  for (const [kind, counters] of byKind) say(`   ${kind.padEnd(10)} ${JSON.stringify(counters)}`);
  say(
    `   TOTAL ${total.records} records · no evidence (hers, the map's, or a pre-17-02 promote) ${total.noEvidence} · ONE read ${total.oneRun} · MORE than one read ${total.manyRuns} (from more than one text ${total.manyDocs}) · of those, holding History ${total.manyRunsWithHistory} · any History ${total.withHistory}`,
  );
  return { ...Object.fromEntries(byKind), total };
}

function readDeclaration(say: Say): object | null {
  // An empty table gives an empty list, and the default turns the missing row into null, which
  // JSON keeps where it would drop undefined.
  const [declaration = null] = selectRows<object>('SELECT * FROM authorship_declaration');
  const shown = declaration ? JSON.stringify(declaration) : 'none (never asked)';
  say(`\n── the per-series declaration ("Whose material is this?"): ${shown}`);
  const { carried } = classifyTable('authorship_declaration');
  say(`   carried by the readable file: ${carried ? 'YES (not excluded)' : 'no'}`);
  return declaration;
}

/** Answers how many entries it wrote. */
function writeArrivals(): number {
  const by = { who: 'unknown', whoName: null, method: 'manuscript' } as const;
  let written = 0;
  for (const kind of KINDS) {
    for (const name of listNames(kind)) {
      // A listed name with no saved form has nothing to record, so it is passed over and not
      // counted.
      const form = savedRowOf(kind, name);
      if (!form) continue;
      setAsideDeleted(kind, name);
      // Counted only when the call answers with a save, so the total can be lower than the number
      // of records.
      if (recordSave(kind, name, null, form, { source: 'imported', by }).save) written += 1;
    }
  }
  return written;
}

async function timeArrivals(say: Say) {
  const ms: number[] = [];
  let written = 0;
  function pass(): number {
    const elapsed = startClock();
    // Replaced and not added to, so after three passes this is the count of the last one and not
    // three times as much.
    written = writeArrivals();
    return elapsed();
  }
  // Answering false makes the transaction roll back, so each pass meets the same records with no
  // arrival entries yet. Without that, the second and third would be timed against the entries of
  // the first.
  while (ms.length < 3) ms.push(await inOneTransaction(pass, () => false));
  const recordSavesAfterRollback = countIn('record_saves');
  say(
    `\n── an arrival entry for every saved record (${written} written, then rolled back), 3 runs: ${ms.join(' / ')} ms · record_saves after rollback: ${recordSavesAfterRollback}`,
  );
  return { written, ms, recordSavesAfterRollback };
}

/** Who made the records of a series at intake, and what it would cost to say so in the History of each. */
export const runIngestWhoMeasure = (): Promise<0 | 1> =>
  measureEachSeries({
    title: 'INGEST WHO',
    plan: '94-03',
    fileName: 'ingest-who',
    slugs: process.env.KELMO_INGEST_WHO_MEASURE_SERIES,
    measure({ slug, dbPath }, say) {
      say(`\n═══ ${slug} (a copy) ═══`);
      // The properties are evaluated from top to bottom, so the history rows are counted before
      // the arrivals are tried.
      return withCopyOfSeries(dbPath, async () => ({
        historyRows: countIn('record_saves'),
        documents: measureDocuments(say),
        records: measureRecords(say),
        authorship: readDeclaration(say),
        arrival: await timeArrivals(say),
      }));
    },
  });
