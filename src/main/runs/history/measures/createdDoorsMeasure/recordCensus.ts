/*
 * Takes a census of the saved records and of their History, and reports what one act did by
 * comparing the census before and after it. Records are identified by kind and name, and History
 * is looked up by that same pair, so it can still be read once a record's row is gone. The
 * readings come from whichever database is open at the time.
 */
import { getRawDatabase } from '../../../../db/database';
import { countIn, type Transcript, when } from '../../../kit/realSeries';
import { RECORD_TABLES } from '../recordTables';

/** The records of the series in force with their History, and what a door does to them. */

interface CountedRecord {
  kind: string;
  ref: string;
  saves: number;
}

/**
 * Table and column names can't be bound as SQL parameters, so they are put into the text from
 * RECORD_TABLES; the kind is bound. A record without any save still gets a row, with saves at 0.
 */
const listRecords = (): CountedRecord[] =>
  Object.entries(RECORD_TABLES).flatMap(([kind, { table, column }]) =>
    getRawDatabase()
      .prepare<[{ kind: string }], CountedRecord>(
        `SELECT :kind AS kind, record.${column} AS ref,
           (SELECT count(*) FROM record_saves WHERE subject_kind = :kind AND subject_ref = record.${column}) AS saves
         FROM ${table} record`,
      )
      .all({ kind }),
  );

function historyOf({ kind, ref }: CountedRecord): { n: number; sources: string[] } {
  const sources = getRawDatabase()
    .prepare<[string, string], string>(
      `SELECT source || coalesce('/' || act, '') FROM record_saves
       WHERE subject_kind = ? AND subject_ref = ? ORDER BY rowid`,
    )
    .pluck()
    .all(kind, ref);
  return { n: sources.length, sources };
}

export function reportNoHistory(label: string, say: Transcript['say']) {
  const all = listRecords();
  const countsOf = (some: CountedRecord[]) => ({
    records: some.length,
    noHistory: some.filter(({ saves }) => saves === 0).length,
  });
  const kinds = Object.keys(RECORD_TABLES)
    .map((kind) => [kind, countsOf(all.filter((record) => record.kind === kind))] as const)
    .filter(([, { records }]) => records > 0);
  // Each cell is records without History over all of that kind: five characters of which two have
  // no save print as character 2/5. Kinds with no records were dropped above.
  const cells = kinds.map(([kind, { records, noHistory }]) => `${kind} ${noHistory}/${records}`);
  say(`   ${label}: no History ${countsOf(all).noHistory} of ${all.length} records  (${cells.join(' · ')})`);
  return Object.fromEntries(kinds);
}

function without(records: CountedRecord[], others: CountedRecord[]): CountedRecord[] {
  // The kind is part of the key because two kinds may share a name. A renamed record counts as one
  // removed and one made.
  const keyOf = ({ kind, ref }: CountedRecord) => `${kind}:${ref}`;
  const known = new Set(others.map(keyOf));
  return records.filter((record) => !known.has(keyOf(record)));
}

export interface Door {
  door: string;
  input: string;
  /** Answers in a few words. */
  act(): Promise<string>;
}

export async function reportDoor({ door, input, act }: Door, say: Transcript['say']) {
  const countSaves = () => countIn('record_saves');
  const [before, savesBefore] = [listRecords(), countSaves()];
  // A rejected act becomes text, so the second census and the report still happen and later doors
  // get their turn. Since act is called without its object, a door must not rely on this.
  const said = await act().catch((failure) => `THREW: ${failure}`);
  const [after, savesAfter] = [listRecords(), countSaves()];
  const made = without(after, before).map((one) => ({ kind: one.kind, ref: one.ref, history: historyOf(one) }));
  const removed = without(before, after).map((one) => {
    // The earlier count comes from the first census; the later one is read now by kind and name,
    // which shows whether the deletion added to the History or took from it.
    return { kind: one.kind, ref: one.ref, historyBefore: one.saves, historyAfter: historyOf(one) };
  });

  const line = (
    verb: string,
    { kind, ref }: { kind: string; ref: string },
    from: number,
    to: ReturnType<typeof historyOf>,
  ) =>
    `   ${verb.padEnd(7)} ${kind.padEnd(10)} "${ref}" · History rows ${from} → ${to.n} ${JSON.stringify(to.sources)}`;
  say(
    [
      `\n── ${door}  ·  ${input}`,
      `   said: ${said}`,
      ...made.map((one) => line('MADE', one, 0, one.history)),
      ...removed.map((one) => line('REMOVED', one, one.historyBefore, one.historyAfter)),
      ...when(made.length + removed.length === 0, '   (made and removed no saved record)'),
      `   record_saves, the whole table: ${savesBefore} → ${savesAfter}`,
    ].join('\n'),
  );
  return { door, input, said, made, removed, historyRowsTotal: { before: savesBefore, after: savesAfter } };
}
