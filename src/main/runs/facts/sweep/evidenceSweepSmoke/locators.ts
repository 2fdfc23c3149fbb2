/*
 * Checks the locators recovered and human_review in three places: the CHECK of the two evidence
 * tables, the way a fact shows its passages, and the rows made for a new claim. The first group
 * rebuilds both tables in an older form, upgrades them and empties them again. The others store or
 * resolve claims on the fixture's prose and look at what counts as evidence and what as context.
 * Two pending rows they leave behind are counted later by the re-sweep.
 */
import { isCitation, isTerminalForIngest } from '../../../../../shared/facts/evidence';
import { EVIDENCE_LOCATORS, type EvidenceLocator } from '../../../../../shared/types/facts/bible';
import { getRawDatabase, migrateEvidenceLocatorChecks } from '../../../../db/database';
import { getFact, upsertFact } from '../../../../db/queries/facts/bibleFacts';
import { EVIDENCE_LOCATOR_CHECK } from '../../../../db/tables/checks';
import { declaredTable } from '../../../../db/upgrade/declared';
import { resolveEvidence } from '../../../../services/ingestion/findings/quotedEvidence';
import { slicesBack } from '../../../ingestion/kit/citations';
import type { Expectations } from '../../../kit/expectations';
import {
  CLAIM_FORMATTING,
  CLAIM_WORDS_DIFFER,
  PROSE_CHUNK_ID,
  PROSE_DOC_ID,
  seedClaim,
  seedFact,
  wordsWindow,
} from './fixture';

/** What the two locators of a sweep mean to the tables, to a fact and to a new reading. */

const TABLES = [
  { table: 'bible_fact_evidence', parentColumn: 'fact_id', parent: 'f-legacy' },
  { table: 'superseded_record_evidence', parentColumn: 'record_id', parent: 'sr-legacy' },
];

/** For each of the two tables, whether it took such a row. */
const insertIntoBoth = (id: string, quote: string, locator: EvidenceLocator): boolean[] =>
  TABLES.map(({ table, parentColumn, parent }) => {
    // OR IGNORE makes a row that breaks the CHECK a silent skip with 0 changes, so a refusal is
    // read as false instead of thrown. Table and column names can't be bound as parameters, hence
    // the template.
    const sql = `INSERT OR IGNORE INTO ${table} (id, ${parentColumn}, quote, locator) VALUES (?, ?, ?, ?)`;
    return getRawDatabase().prepare(sql).run(id, parent, quote, locator).changes === 1;
  });

export function checkOlderTables({ ok, equal }: Expectations): void {
  const added = ['recovered', 'human_review'] as const;
  ok(
    '2a. both locators are in the vocabulary and in the CHECK that is made from it',
    added.every((locator) => EVIDENCE_LOCATORS.includes(locator) && EVIDENCE_LOCATOR_CHECK.includes(`'${locator}'`)),
  );
  const raw = getRawDatabase();
  for (const { table } of TABLES) {
    raw.exec(`DROP TABLE ${table}`);
    // Depends on the declared SQL holding the CHECK list word for word. Otherwise replace()
    // changes nothing, the table takes the pending row, and 2c fails.
    raw.exec(declaredTable(table).create.replace(EVIDENCE_LOCATOR_CHECK, "'exact','chunk','context'"));
  }
  // Both evidence tables get a parent row first, since each kind of evidence refers to its own.
  seedFact('f-legacy', 'inferred');
  raw.exec(`INSERT INTO superseded_records (id, subject_kind, subject_ref, field, superseded_value, superseded_by)
    VALUES ('sr-legacy', 'character', 'Ferris', 'note', 'old', 'human')`);
  insertIntoBoth('legacy', 'kept', 'chunk');
  // The same id serves twice: the first attempt is refused and leaves no row, so the second can't
  // collide with it.
  const probe = () => insertIntoBoth('probe', 'anything', 'human_review');
  const quotes = () => TABLES.flatMap(({ table }) => raw.prepare(`SELECT quote FROM ${table}`).pluck().all());

  equal('2c. CONTROL both older tables refuse a pending row', probe(), [false, false]);
  migrateEvidenceLocatorChecks(raw);
  equal('2g. AC-1 the upgrade keeps every row of both', quotes(), ['kept', 'kept']);
  equal('2d. AC-1 afterwards both take a pending row', probe(), [true, true]);
  migrateEvidenceLocatorChecks(raw);
  // Quotes are read table by table, so the kept row and the probe appear once for each table.
  equal('2h. AC-1 a second upgrade changes nothing', quotes(), ['kept', 'anything', 'kept', 'anything']);
  // The parents stay, but no evidence row is left to disturb the counts of later groups.
  for (const { table } of TABLES) raw.exec(`DELETE FROM ${table}`);
}

/**
 * For an unknown fact both lists are undefined, which differs from the empty list expected of a
 * fact without citations.
 */
function passagesOf(factId: string) {
  const fact = getFact(factId);
  return { evidence: fact?.evidence.map(({ quote }) => quote), context: fact?.context.map(({ quote }) => quote) };
}

const ONLY_PENDING = { evidence: [], context: [CLAIM_WORDS_DIFFER] };

export function checkPendingCitations({ equal }: Expectations): void {
  const citations = EVIDENCE_LOCATORS.filter(isCitation);
  // filter() keeps the order of the vocabulary, so reordering EVIDENCE_LOCATORS breaks this
  // comparison.
  equal('3a. a recovered row is a citation, a pending one is none', citations, ['exact', 'chunk', 'recovered']);
  equal('3d. only a pending row is left to a person', EVIDENCE_LOCATORS.filter(isTerminalForIngest), ['human_review']);
  // The chunk sweep passes this row by, as it is already pending, but the re-sweep counts it among
  // the refused ones.
  seedClaim(1, 'human_review', CLAIM_WORDS_DIFFER, wordsWindow());
  equal('3f. AC-2 a fact shows a pending claim as context, word for word', passagesOf('f-sweep-1'), ONLY_PENDING);
}

export function checkFreshEvidence({ ok, equal }: Expectations): void {
  const candidate = { id: 'cand-sweep-1', documentId: PROSE_DOC_ID, sourceChunkId: PROSE_CHUNK_ID };
  const resolved = (claim?: string) => resolveEvidence(candidate, claim).map(({ locator, quote }) => [locator, quote]);
  // A second row would land in `another`, so its absence shows that the claim was not split.
  const [placed, another] = resolveEvidence(candidate, CLAIM_FORMATTING);
  ok(
    "6a. AC-5 (30-05) a new claim that can be placed is one recovered row of the book's text",
    placed?.locator === 'recovered' && slicesBack(placed) && !another,
    placed,
  );
  equal('6c. AC-5 (30-05) one that can not waits for a person, and cites no chunk', resolved(CLAIM_WORDS_DIFFER), [
    ['human_review', CLAIM_WORDS_DIFFER],
  ]);
  equal('6d. without a claim the passage is context', resolved(), [['context', '']]);
}

export function checkBareFacts({ equal, refuses }: Expectations): void {
  // Goes through upsertFact, unlike seedFact, so that the rules of the store apply. The span is a
  // fixed 10 to 20 and has nothing to do with the quote. Each call uses another field and so makes
  // a fact of its own.
  const write = (field: string, quote: string, locator: EvidenceLocator) =>
    upsertFact({
      subjectKind: 'character',
      subjectRef: 'Ferris',
      field,
      assertedValue: 'v',
      confidence: 'high',
      origin: 'revealed',
      evidence: [{ documentId: PROSE_DOC_ID, quote, locator, charStart: 10, charEnd: 20 }],
    }).id;
  const pending = write('bare_hr', CLAIM_WORDS_DIFFER, 'human_review');
  equal(
    '7a. AC-6 a revealed fact may rest on a pending claim, and shows no citation',
    passagesOf(pending),
    ONLY_PENDING,
  );
  refuses('7b. AC-6 it may not rest on context alone', () => write('bare_ctx', '', 'context'), 'cite');
  // Even a quote like 'x' is accepted here, so it is the locator that carries the fact, not a
  // match with the text.
  equal('7c. CONTROL a recovered row carries it', passagesOf(write('ok_rec', 'x', 'recovered')).evidence, ['x']);
}
