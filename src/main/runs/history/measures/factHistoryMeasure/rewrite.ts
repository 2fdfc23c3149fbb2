/*
 * Measures two things on the open series: whether writing each fact again with its own values
 * alters it, and how long and how large one history entry per fact would be. The first compares an
 * image of every fact taken before the rewrite with one taken after it. The second fills a probe
 * table with the facts as JSON, and that table stays behind for the travel measure. Both change
 * the database, so they need a copy.
 */
import { groupBy } from '../../../../../shared/common/groupBy';
import { totalsBy } from '../../../../../shared/common/totalsBy';
import { messageOf } from '../../../../../shared/common/unknownValues';
import { getDatabase, getRawDatabase, schema } from '../../../../db/database';
import { upsertFact } from '../../../../db/queries/facts/bibleFacts';
import { selectRows, startClock, type Transcript } from '../../../kit/realSeries';

/** Whether writing a fact again as it is changes it, and what one entry for each fact costs. */

export const PROBE_TABLE = 'fact_history_probe';

type Row = Record<string, unknown>;

function factsWithCitations(columns: string): { fact: Row; citations: Row[] }[] {
  // The fixed order matters because citations are later compared as text, where the same rows in
  // another order would look like a change. `columns` has to include `fact_id`, the key of the
  // grouping below.
  const citations = selectRows<Row>(`SELECT ${columns} FROM bible_fact_evidence ORDER BY char_start, quote`);
  const byFact = groupBy(citations, (citation) => citation.fact_id);
  return selectRows<Row>('SELECT * FROM bible_facts').map((fact) => ({ fact, citations: byFact.get(fact.id) ?? [] }));
}

function takeImages(): Map<unknown, Row> {
  const facts = factsWithCitations(
    'fact_id, document_id, chunk_id, candidate_id, quote, char_start, char_end, locator',
  );
  // `updated_at` is left out so that a new time stamp alone does not count as a change. The
  // citations are turned into one string because images are compared with `!==`, and two separate
  // arrays are never equal that way.
  return new Map(
    facts.map(({ fact: { updated_at: _, ...fact }, citations }) => [
      fact.id,
      { ...fact, citations: JSON.stringify(citations) },
    ]),
  );
}

/** Answers why each write that failed did so, without the names that would make every reason a different one. */
function rewriteEveryFact(): string[] {
  const citations = groupBy(getDatabase().select().from(schema.bibleFactEvidence).all(), ({ factId }) => factId);
  const failures: string[] = [];
  // `all()` loads the complete list first, so the loop does not read from a table while it writes
  // to it.
  for (const fact of getDatabase().select().from(schema.bibleFacts).all()) {
    const { subjectKind, subjectRef, field, assertedValue, origin, confidence, reasoning, inCanon } = fact;
    const evidence = (citations.get(fact.id) ?? []).map(
      ({ documentId, chunkId, candidateId, quote, charStart, charEnd, locator }) => {
        return { documentId, chunkId, candidateId, quote, charStart, charEnd, locator };
      },
    );
    // Caught per fact, so one refusal does not end the pass.
    try {
      upsertFact({ subjectKind, subjectRef, field, assertedValue, origin, confidence, reasoning, inCanon, evidence });
    } catch (failure) {
      // Quoted parts are blanked so that equal reasons can be counted together: `no record 'Ann'`
      // and `no record 'Ben'` both become `no record '…'`.
      failures.push(
        messageOf(failure)
          .replace(/'[^']*'/g, "'…'")
          .slice(0, 90),
      );
    }
  }
  return failures;
}

export function measureIdenticalRewrite(say: Transcript['say']) {
  const before = takeImages();
  const elapsedMs = startClock();
  const failures = rewriteEveryFact();
  const ms = elapsedMs();
  const after = takeImages();
  // Each fact gives the names of its changed parts, such as `reasoning+citations`, or an empty
  // string that the filter drops. A fact gone after the rewrite counts as changed in all its
  // parts; one that was added is not seen, since the walk follows the earlier images.
  const changes = Array.from(before, ([id, image]) =>
    Object.keys(image)
      .filter((part) => image[part] !== after.get(id)?.[part])
      .join('+'),
  ).filter(Boolean);
  const [why, threwWhy] = [totalsBy(changes, String), totalsBy(failures, String)];
  say(`\n── a re-read of the same text (every fact re-written with what it holds, ${ms} ms)`);
  say(`   ${before.size} re-written · ${changes.length} CHANGED by the identical write · threw ${failures.length}`);
  say(`   what changed: ${JSON.stringify(why)}`);
  if (failures.length > 0) say(`   why it threw: ${JSON.stringify(threwWhy)}`);
  return { facts: before.size, changed: changes.length, why, threw: failures.length, threwWhy, ms };
}

/** Leaves its table in the series. */
export function measureEntryCost(say: Transcript['say']) {
  const raw = getRawDatabase();
  // Without IF NOT EXISTS, a second call on the same database throws.
  raw.exec(
    `CREATE TABLE ${PROBE_TABLE} (id INTEGER PRIMARY KEY, fact_id TEXT, act TEXT, who TEXT, at TEXT, body TEXT)`,
  );
  // The bodies are built before the clock starts, so the times cover the inserts and the stamps
  // but not the JSON.
  const entries = factsWithCitations('*').map(({ fact, citations }) => ({
    id: fact.id,
    body: JSON.stringify({ ...fact, citations }),
  }));
  const insert = raw.prepare(
    `INSERT INTO ${PROBE_TABLE} (fact_id, act, who, at, body) VALUES (?, 'created', 'tool', ?, ?)`,
  );
  const ms = Array.from({ length: 3 }, () => {
    // Each run starts from an empty table, and clearing it is not timed. After the third run one
    // entry per fact remains.
    raw.exec(`DELETE FROM ${PROBE_TABLE}`);
    const elapsedMs = startClock();
    // Outside a transaction, each statement is one.
    for (const { id, body } of entries) insert.run(id, new Date().toISOString(), body);
    return elapsedMs();
  });
  const sizes = entries.map(({ body }) => Buffer.byteLength(body));
  const bytes = sizes.reduce((sum, size) => sum + size, 0);
  const maxBody = sizes.reduce((most, size) => Math.max(most, size), 0);
  // With no facts the divisor becomes 1, which gives a mean of 0 instead of NaN.
  const mean = Math.round(bytes / (entries.length || 1));
  say(
    `\n── one entry per fact (a first read's worth): ${entries.length} entries · ${Math.round(bytes / 1024)} KB · mean ${mean} B · largest ${maxBody} B`,
  );
  say(`   written one per transaction, 3 runs: ${ms.join(' / ')} ms`);
  return { entries: entries.length, bytes, mean, maxBody, ms };
}
