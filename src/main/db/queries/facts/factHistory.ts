import { randomUUID } from 'node:crypto';
import type { BibleActor, FactOrigin, Provenance } from '../../../../shared/types/facts/bible';
import type { RawDatabase } from '../../database';
import { perConnection } from '../../perConnection';
import { BIBLE_SUBJECT_KIND_CHECK } from '../../tables/checks';
import { FACT_HISTORY_DDL } from '../../tables/history';
import { inTransactionOn, type TransactionJob } from '../../transaction';

/**
 * The log of every change to a fact, written in the transaction of the change itself. All of it works on the connection
 * that it is handed, so the upgrade of a series file and the repair of a copy log their changes too.
 */

export const CITATION_COLUMNS = 'document_id, chunk_id, candidate_id, quote, char_start, char_end, locator';
export const CITATION_ORDER = 'char_start, quote, document_id, locator, rowid';

type StoredRow = Record<string, string | number | null>;

/** A whole fact as it is stored, under its column names; what a history entry keeps and what two states differ by. */
export interface FactImage {
  fact: StoredRow;
  citations: StoredRow[];
}

export type FactAct = 'created' | 'deleted' | 'moved' | 'ratified' | 'unratified' | 'canon' | 'not_canon' | 'changed';

/** The two things a person rules on, each apart from the other: whether a reading is right, and whether it is canon. */
export const FLAG_ACTS = {
  ratified: { set: 'ratified', cleared: 'unratified' },
  in_canon: { set: 'canon', cleared: 'not_canon' },
} as const;
export type FactFlag = keyof typeof FLAG_ACTS;

export const byActor = (actor: BibleActor, method = 'act'): Provenance => ({
  who: actor === 'human' ? 'author' : 'tool',
  whoName: null,
  method,
});

const ORIGIN_PROVENANCE: Record<FactOrigin, Provenance> = {
  authored: { who: 'author', whoName: null, method: 'writers_room' },
  imported: { who: 'unknown', whoName: null, method: 'imported' },
  revealed: { who: 'tool', whoName: null, method: 'derived' },
  inferred: { who: 'tool', whoName: null, method: 'derived' },
};
export const byOrigin = (origin: FactOrigin): Provenance => ORIGIN_PROVENANCE[origin];

const factWithId = perConnection((raw: RawDatabase) => raw.prepare('SELECT * FROM bible_facts WHERE id = ?'));
const citationsOf = perConnection((raw: RawDatabase) =>
  raw.prepare(
    `SELECT ${CITATION_COLUMNS} FROM bible_fact_evidence WHERE fact_id = ?
     ORDER BY ${CITATION_ORDER}`,
  ),
);

export function factImage(raw: RawDatabase, factId: string): FactImage | null {
  const fact = factWithId(raw).get(factId) as StoredRow | undefined;
  return fact ? { fact, citations: citationsOf(raw).all(factId) as StoredRow[] } : null;
}

/** A write that only refreshes these is no change. */
const STAMPS = ['updated_at', 'created_at', 'ratified_by', 'ratified_at', 'canon_set_by', 'canon_set_at'];

function differingParts(a: FactImage, b: FactImage): string[] {
  const columns = new Set([...Object.keys(a.fact), ...Object.keys(b.fact)]);
  const parts = [...columns].filter(
    (column) => (a.fact[column] ?? null) !== (b.fact[column] ?? null) && !STAMPS.includes(column),
  );
  if (a.citations !== b.citations && JSON.stringify(a.citations) !== JSON.stringify(b.citations))
    parts.push('citations');
  return parts;
}

function actOf(oldImage: FactImage | null, newImage: FactImage | null): { act: FactAct; parts: string[] } | null {
  if (!oldImage || !newImage) {
    if (!oldImage && !newImage) return null;
    return { act: newImage ? 'created' : 'deleted', parts: [] };
  }
  const parts = differingParts(oldImage, newImage);
  if (parts.length === 0) return null;
  if (parts.includes('subject_ref') || parts.includes('subject_kind')) return { act: 'moved', parts };
  for (const [flag, { set, cleared }] of Object.entries(FLAG_ACTS)) {
    if (parts.every((part) => part === flag)) return { act: newImage.fact[flag] ? set : cleared, parts };
  }
  return { act: 'changed', parts };
}

/** A connection that a run opened for itself has not been through the upgrade, which makes the table. */
export const ensureTable = perConnection((raw: RawDatabase) => raw.exec(FACT_HISTORY_DDL));

/** What an entry holds: the whole image or, with `gone`, how its passages differ from those of the entry before. */
export type StoredImage = FactImage & { gone?: string[] };

const hasEntry = perConnection((raw: RawDatabase) => {
  ensureTable(raw);
  return raw.prepare('SELECT 1 FROM fact_history WHERE fact_id = ?').pluck();
});

/** Book after book adds its passages to a value. To keep all of them with every change would take more than the books. */
function withoutKnownPassages(raw: RawDatabase, oldImage: FactImage, newImage: FactImage): StoredImage {
  const [oldKeys, newKeys] = [oldImage, newImage].map(
    ({ citations }) => new Set(citations.map((one) => JSON.stringify(one))),
  );
  const newCitations = newImage.citations.filter((one) => !oldKeys?.has(JSON.stringify(one)));
  if (newCitations.length === newImage.citations.length || !hasEntry(raw).get(newImage.fact.id)) return newImage;
  const quotes = oldImage.citations
    .filter((one) => !newKeys?.has(JSON.stringify(one)))
    .map(({ quote }) => String(quote));
  return { fact: newImage.fact, citations: newCitations, gone: quotes };
}

const insertEntry = perConnection((raw: RawDatabase) =>
  raw.prepare(
    `INSERT INTO fact_history (id, fact_id, subject_kind, subject_ref, field, act, who, who_name, method, at, body, changed)
     VALUES (@id, @fact_id, @subject_kind, @subject_ref, @field, @act, @who, @who_name, @method, @at, @body, @changed)`,
  ),
);

export function writeFactEntry(
  raw: RawDatabase,
  oldImage: FactImage | null,
  newImage: FactImage | null,
  by: Provenance,
): FactAct | null {
  const change = actOf(oldImage, newImage);
  const image = newImage ?? oldImage;
  if (!change || !image) return null;
  ensureTable(raw);
  const { id, subject_kind, subject_ref, field } = image.fact;
  const body = change.act === 'changed' && oldImage && newImage ? withoutKnownPassages(raw, oldImage, newImage) : image;
  insertEntry(raw).run({
    id: randomUUID(),
    fact_id: id,
    subject_kind,
    subject_ref,
    field,
    act: change.act,
    who: by.who,
    who_name: by.whoName,
    method: by.method,
    at: new Date().toISOString(),
    body: JSON.stringify(body),
    changed: JSON.stringify(change.parts),
  });
  return change.act;
}

/** Given as a function, the ids are listed again after the write, which finds the facts that it created. */
export type FactIds = readonly string[] | (() => readonly string[]);

/** Runs a write to the fact tables and logs what it did to the facts it is told of, all in one transaction. */
export function recordFactChangesOn<T>(raw: RawDatabase, by: Provenance, ids: FactIds, write: TransactionJob<T>): T {
  return inTransactionOn<T>(raw, () => {
    const listIds = typeof ids === 'function' ? ids : () => ids;
    const oldImages = new Map(listIds().map((id) => [id, factImage(raw, id)]));
    const outcome = write();
    for (const id of new Set([...oldImages.keys(), ...listIds()])) {
      writeFactEntry(raw, oldImages.get(id) ?? null, factImage(raw, id), by);
    }
    return outcome;
  });
}

export const factIdsOf = (raw: RawDatabase, kind: string, ref: string): string[] =>
  raw
    .prepare('SELECT id FROM bible_facts WHERE subject_kind = ? AND subject_ref = ? ORDER BY rowid')
    .pluck()
    .all(kind, ref) as string[];

/** Ties and skills name their characters inside a joined reference: `from|to|TYPE` and `character|skill`. */
export const REF_NAMES_CHARACTER = `subject_kind IN ('relationship', 'skill')
  AND instr('|' || subject_ref, '|' || @name || '|') > 0`;

/** The facts of any kind filed under one of the names, and those of the ties and skills that name it. */
export function factIdsNaming(raw: RawDatabase, names: readonly string[]): string[] {
  // Every kind is listed because the index begins with the kind: without it the whole table is read.
  const filed = `subject_kind IN (${BIBLE_SUBJECT_KIND_CHECK}) AND subject_ref = @name`;
  const naming = raw.prepare(`SELECT id FROM bible_facts WHERE (${filed}) OR (${REF_NAMES_CHARACTER})`).pluck();
  return [...new Set(names.flatMap((name) => naming.all({ name }) as string[]))];
}
