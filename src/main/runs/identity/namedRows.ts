/*
 * Supplies small writers and counters for tables that refer to a subject by kind and name. The
 * writers insert plain rows, except for the mint, which goes through its own query. The counters
 * pass a table and condition to one counting function, which puts that text into the SQL as it is
 * and binds the names to its placeholders in order. On top of them sits a count of a prop's
 * references per table, whose result two predicates read as "present in all" or "present in none".
 */
import type { MintedEntry } from '../../../shared/types/records/variants';
import { getRawDatabase } from '../../db/database';
import { insertRow } from '../../db/queries/identity/tableRows';
import { upsertMint } from '../../db/queries/records/variants/variantMints';

/** Rows that name a subject, written and counted by hand: not by the catalogue of sites that is being checked. */

/** How many rows there are in `from`, which may go on with a WHERE. */
export const count = (from: string, ...values: string[]): number =>
  getRawDatabase()
    .prepare(`SELECT count(*) FROM ${from}`)
    .pluck()
    .get(...values) as number;

/**
 * Writes the row as given, and the reference has to be spelled in full by the caller. The origin
 * is "inferred" unless stated.
 */
export const addFact = (id: string, kind: string, ref: string, field: string, value: string, origin = 'inferred') =>
  insertRow('bible_facts', { id, subject_kind: kind, subject_ref: ref, field, asserted_value: value, origin });

/**
 * The end position is derived from the quote and lies just past its last character: a quote of 5
 * characters starting at 10 spans 10 to 15. No fact is looked up, so the caller must give the id
 * of one that exists unless a dangling citation is wanted.
 */
export function addCitation(id: string, factId: string, quote: string, start = 0): void {
  const span = { document_id: 'doc-1', char_start: start, char_end: start + quote.length };
  insertRow('bible_fact_evidence', { id, fact_id: factId, quote, ...span, locator: 'exact' });
}

export const addStamp = (id: string, kind: string, ref: string, eventId = 'ev1'): void =>
  insertRow('event_participants', { id, event_id: eventId, entity_kind: kind, entity_ref: ref });

export const addPin = (eventId: string, kind: string, ref: string): void =>
  insertRow('event_annotations', { event_id: eventId, kind, ref });

export const addPicture = (id: string, kind: string, ref: string, fileName: string): void =>
  insertRow('entity_images', { id, kind, ref, file_name: fileName, added_by: 'human' });

export const MINT_EVENT = 'ev-converge';

/**
 * Event, mint id and variant event are fixed, so this describes one single mint, and a caller
 * varies only the entries in it.
 */
export const addMint = (minted: MintedEntry[]): void =>
  upsertMint({
    sourceEventId: MINT_EVENT,
    mintId: 'mint-1',
    variantEventId: 'ev-converge-v',
    minted,
    inCanon: false,
    canonWhy: 'minted from a non-canon participant',
    label: 'converged at The fire',
    actor: 'tool',
  });

export const factsOf = (kind: string, ref: string): number =>
  count('bible_facts WHERE subject_kind = ? AND subject_ref = ?', kind, ref);
export const stampsOf = (kind: string, ref: string): number =>
  count('event_participants WHERE entity_kind = ? AND entity_ref = ?', kind, ref);
export const picturesOf = (kind: string, ref: string): number =>
  count('entity_images WHERE kind = ? AND ref = ?', kind, ref);
export const searchEntriesOf = (type: string, key: string): number =>
  count('search_index WHERE entity_type = ? AND entity_key = ?', type, key);
/**
 * Finds citations whose fact is no longer there, which is what remains if facts are removed
 * without moving their evidence.
 */
export const danglingCitations = (): number =>
  count('bible_fact_evidence WHERE fact_id NOT IN (SELECT id FROM bible_facts)');

/**
 * Each key is a table and each value the number of rows there that name the prop. Stamps are
 * counted under the kind "item" and annotations under two prop kinds, so a search for "prop" alone
 * would miss them. A variant link counts once, whichever side the name is on. For mints the JSON
 * list is opened into entries, so two entries of one mint that name the prop count as 2, and an
 * entry counts once even if it has the name as both ref and sourceRef.
 */
export const countPropReferences = (name: string) => ({
  prop_profiles: count('prop_profiles WHERE name = ?', name),
  bible_facts: factsOf('prop', name),
  event_participants: stampsOf('item', name),
  entity_variants: count("entity_variants WHERE kind = 'prop' AND ? IN (ref_a, ref_b)", name),
  entity_variant_reasons: count("entity_variant_reasons WHERE kind = 'prop' AND ref = ?", name),
  entity_images: picturesOf('prop', name),
  variant_mints: count(
    `variant_mints, json_each(minted_json)
     WHERE value ->> 'kind' = 'prop' AND ? IN (value ->> 'ref', value ->> 'sourceRef')`,
    name,
  ),
  event_annotations: count("event_annotations WHERE kind IN ('prop_function', 'prop_symbolism') AND ref = ?", name),
});

/**
 * Not the opposite of isNowhere: counts of 1 and 0 make both false, which is how a half-finished
 * rename or merge shows up. An object without keys makes both true.
 */
export const isEverywhere = (counts: object): boolean => Object.values(counts).every((rows) => rows > 0);
export const isNowhere = (counts: object): boolean => Object.values(counts).every((rows) => rows === 0);
