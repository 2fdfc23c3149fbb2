/*
 * Reads the logged changes of facts back as entries, oldest first. Both listings hand a condition
 * to `listWhere`, which walks the rows in order and turns each into an entry. A stored body holds
 * either all passages of a fact or only what changed since the entry before, so an entry is built
 * on the passages of the same fact's previous one in the same listing. Nothing is written here.
 */
import type { EvidenceLocator, FactConfidence, FactOrigin } from '../../../../shared/types/facts/bible';
import type { FactHistoryEntry } from '../../../../shared/types/facts/facts';
import { getRawDatabase, schema } from '../../database';
import { countRows } from '../common/countRows';
import { factIdsNaming, factIdsOf, REF_NAMES_CHARACTER, type StoredImage } from './factHistory';

interface StoredEntry {
  id: string;
  fact_id: string;
  subject_kind: string;
  subject_ref: string;
  field: string;
  act: string;
  who: FactHistoryEntry['who'];
  who_name: string | null;
  method: string;
  at: string;
  body: string;
  changed: string;
}

/**
 * Bodies are parsed JSON keyed by column name, so a column that an image lacks comes as undefined.
 * These turn it, or a value of another type, into '' or null.
 */
const text = (value: unknown): string => (typeof value === 'string' ? value : '');
const textOrNull = (value: unknown): string | null => (typeof value === 'string' ? value : null);
const numberOrNull = (value: unknown): number | null => (typeof value === 'number' ? value : null);

/** The passages that stood behind the fact, given those of the entry before. */
function passagesOf({ citations, gone: goneQuotes }: StoredImage, citationsBefore: FactHistoryEntry['citations']) {
  // Without `gone` the body lists every passage, so nothing is carried over. With it, passages A
  // and B before, `gone` [A] and new citation C give B, C.
  const citationsLeft = goneQuotes ? [...citationsBefore] : [];
  for (const quote of goneQuotes ?? []) {
    // Each quote in `gone` takes out one passage, so of two with the same wording one stays. The
    // copy above keeps the previous entry's own list intact.
    const place = citationsLeft.findIndex((passage) => passage.quote === quote);
    if (place >= 0) citationsLeft.splice(place, 1);
  }
  const newCitations = citations.map((citation) => ({
    quote: text(citation.quote),
    documentId: textOrNull(citation.document_id),
    chunkId: textOrNull(citation.chunk_id),
    candidateId: textOrNull(citation.candidate_id),
    charStart: numberOrNull(citation.char_start),
    charEnd: numberOrNull(citation.char_end),
    locator: (text(citation.locator) || 'exact') as EvidenceLocator,
  }));
  return [...citationsLeft, ...newCitations];
}

function entryOf(row: StoredEntry, passagesBefore: FactHistoryEntry['citations']): FactHistoryEntry {
  const image = JSON.parse(row.body) as StoredImage;
  const { fact } = image;
  return {
    id: row.id,
    factId: row.fact_id,
    subjectKind: row.subject_kind,
    subjectRef: row.subject_ref,
    field: row.field,
    act: row.act,
    who: row.who,
    whoName: row.who_name,
    method: row.method,
    at: row.at,
    changed: JSON.parse(row.changed) as string[],
    value: text(fact.asserted_value),
    origin: text(fact.origin) as FactOrigin,
    confidence: text(fact.confidence) as FactConfidence,
    reasoning: text(fact.reasoning),
    ratified: Boolean(fact.ratified),
    ratifiedBy: textOrNull(fact.ratified_by),
    inCanon: Boolean(fact.in_canon),
    canonSetBy: textOrNull(fact.canon_set_by),
    citations: passagesOf(image, passagesBefore),
  };
}

function listWhere(condition: string, values: Record<string, string | null>): FactHistoryEntry[] {
  // The order matters beyond display, since each entry is completed from the one before. `rowid`
  // settles entries with the same time.
  const rows = getRawDatabase().prepare(`SELECT * FROM fact_history WHERE ${condition} ORDER BY at, rowid`).all(values);
  const lastEntries = new Map<string, FactHistoryEntry>();
  return (rows as StoredEntry[]).map((row) => {
    const entry = entryOf(row, lastEntries.get(row.fact_id)?.citations ?? []);
    lastEntries.set(row.fact_id, entry);
    return entry;
  });
}

/**
 * What became of a subject's facts, oldest first: everything filed under it, and everything that befell the facts it has
 * now while they were another's. A character's history takes in the ties and skills that name it.
 */
export function listFactHistory(kind: string, ref: string, field?: string): FactHistoryEntry[] {
  const raw = getRawDatabase();
  const isCharacter = kind === 'character';
  const factIds = isCharacter ? factIdsNaming(raw, [ref]) : factIdsOf(raw, kind, ref);
  // Deleted facts are missing from `factIds`, but are still found by the subject they were logged
  // under.
  const filedHere = `subject_kind = @kind AND subject_ref = @name${isCharacter ? ` OR ${REF_NAMES_CHARACTER}` : ''}`;
  // The outer brackets keep the OR terms together, so that `field` narrows all of them; a null
  // field lets every field through.
  return listWhere(
    `(${filedHere} OR fact_id IN (SELECT value FROM json_each(@factIds))) AND (@field IS NULL OR field = @field)`,
    { kind, name: ref, factIds: JSON.stringify(factIds), field: field ?? null },
  );
}

export const listFactHistoryById = (factId: string): FactHistoryEntry[] => listWhere('fact_id = @factId', { factId });

export const countFactHistory = (): number => countRows(schema.factHistory);
