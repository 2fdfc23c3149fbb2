import { randomUUID } from 'node:crypto';
import type { BibleActor } from '../../../../shared/types/facts/bible';
import type { RawDatabase } from '../../database';
import { perConnection } from '../../perConnection';
import { inTransactionOn } from '../../transaction';
import { byActor, CITATION_COLUMNS, CITATION_ORDER, ensureTable, type FactFlag, FLAG_ACTS } from './factHistory';

/**
 * Rulings on facts. One may take in a whole series, so the facts never leave the database: they are looked up by their
 * ids once, and stamped and logged by their rows.
 */

export interface Ruling {
  flag: FactFlag;
  to: boolean;
  actor: BibleActor;
}

const STAMPS: Record<FactFlag, string> = {
  ratified: 'ratified_by = @actor, ratified_at = @now',
  in_canon: 'canon_set_by = @actor, canon_set_at = @now',
};

/** The facts that a JSON list names. In a cross join the list leads, so they come in its order. */
const listedBy = (key: 'id' | 'rowid'): string =>
  `json_each(@list) AS listed CROSS JOIN bible_facts AS fact ON fact.${key} = listed.value`;

const statementsFor = (flag: FactFlag) =>
  perConnection((raw: RawDatabase) => {
    const stamp = `UPDATE bible_facts SET ${flag} = @to, ${STAMPS[flag]}, updated_at = @now`;
    return {
      differing: raw.prepare(
        `SELECT json_group_array(listed.key) AS places, json_group_array(fact.rowid) AS list
         FROM ${listedBy('id')} WHERE fact.${flag} <> @to`,
      ),
      stampOne: raw.prepare(`${stamp} WHERE id = @id`),
      stampRows: raw.prepare(`${stamp} WHERE rowid IN (SELECT value FROM json_each(@list))`),
    };
  });
const STATEMENTS = { ratified: statementsFor('ratified'), in_canon: statementsFor('in_canon') };

const jsonOf = (row: string, columns: string[]): string =>
  `json_object(${columns.map((column) => `'${column}', ${row}."${column}"`).join(', ')})`;

/** Makes the same text as `JSON.stringify` does of a `factImage`. */
function imageExpression(raw: RawDatabase): string {
  const columns = raw.prepare("SELECT name FROM pragma_table_info('bible_facts')").pluck().all() as string[];
  const citation = jsonOf('citation', CITATION_COLUMNS.split(', '));
  const citations = `SELECT group_concat(${citation}, ',' ORDER BY ${CITATION_ORDER})
    FROM bible_fact_evidence AS citation WHERE fact_id = fact.id`;
  return `concat('{"fact":', ${jsonOf('fact', columns)}, ',"citations":[', (${citations}), ']}')`;
}

/** The entries of one ruling count up in the last group of one random UUID: their index then grows in one place. */
const newEntryIdStem = (): string => randomUUID().slice(0, -6);

const entriesInsertion = perConnection((raw: RawDatabase) => {
  ensureTable(raw);
  return raw.prepare(
    `INSERT INTO fact_history (id, fact_id, subject_kind, subject_ref, field, act, who, who_name, method, at, body, changed)
     SELECT printf('%s%06x', @idStem, listed.key), fact.id, subject_kind, subject_ref, field,
       @act, @who, @whoName, @method, @now, ${imageExpression(raw)}, json_array(@flag)
     FROM ${listedBy('rowid')}`,
  );
});

const valuesOf = ({ to, actor }: Ruling) => ({ to: Number(to), actor, now: new Date().toISOString() });

/** Sets the flag with who ruled and when, whether it stands as asked or not. The caller logs it. */
export function stampRuling(raw: RawDatabase, id: string, ruling: Ruling): void {
  STATEMENTS[ruling.flag](raw).stampOne.run({ id, ...valuesOf(ruling) });
}

/** Rules on all facts that don't stand as asked yet, and names them, so that an undo moves exactly these. */
export function ruleOnMany(raw: RawDatabase, factIds: readonly string[], ruling: Ruling): { changed: string[] } {
  const { flag, to, actor } = ruling;
  const { differing, stampRows } = STATEMENTS[flag](raw);
  const values = valuesOf(ruling);
  const entry = { idStem: newEntryIdStem(), act: FLAG_ACTS[flag][to ? 'set' : 'cleared'], flag, ...byActor(actor) };
  return inTransactionOn(raw, () => {
    const ids = [...new Set(factIds)];
    // Tens of thousands of ids are told by their places in the list, which are a tenth of the text.
    const { places, list } = differing.get({ ...values, list: JSON.stringify(ids) }) as {
      places: string;
      list: string;
    };
    stampRows.run({ ...values, list });
    entriesInsertion(raw).run({ ...values, ...entry, list });
    return { changed: (JSON.parse(places) as number[]).flatMap((at) => ids[at] ?? []) };
  });
}
