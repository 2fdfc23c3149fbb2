import { randomUUID } from 'node:crypto';
import { readingsOf } from '../../../../shared/facts/joinedRefs';
import { rewritePipeRef, rewriteSkillRef, rewriteTripleRef } from '../../../../shared/identity/nameRewrites';
import { columnOfField, PROFILE_TABLE } from '../../../../shared/identity/nameSites';
import type { BibleFact, QuotedPassage } from '../../../../shared/types/facts/facts';
import {
  deleteFactsByIds,
  listFactsForSubject,
  recordFactChanges,
  splitPassages,
} from '../../../db/queries/facts/bibleFacts';
import type { FactField } from '../../../db/queries/facts/factEvidence';
import { byActor } from '../../../db/queries/facts/factHistory';
import { listFactHistoryById } from '../../../db/queries/facts/factHistoryEntries';
import { listSupersededOf } from '../../../db/queries/facts/supersededQueries';
import { EVIDENCE, FACTS } from '../../../db/queries/identity/namedFacts';
import { deleteRows, hasRow, insertRow, insertRowIfFree, updateRows } from '../../../db/queries/identity/tableRows';
import { archiveFact } from '../../facts/replacedValues';
import type { Joined } from './names';

/** One field of several subjects that were one for a while. Each gets the last value that was told of it, with its quotations. */

const ARCHIVE = 'superseded_records';
const UNDONE = byActor('human', 'merge undone');

interface StatedRows {
  table: string;
  /** What the references of the facts are joined from. */
  keys: string[];
  rewrite(ref: string, from: string, to: string): string;
}

const STATED: Record<string, StatedRows> = {
  relationship: {
    table: 'character_relationships',
    keys: ['from_ref', 'to_ref', 'rel_type'],
    rewrite: rewriteTripleRef,
  },
  skill: { table: 'character_skills', keys: ['char_ref', 'skill_name'], rewrite: rewriteSkillRef },
  containment: { table: 'location_containments', keys: ['child_ref', 'parent_ref'], rewrite: rewritePipeRef },
};
for (const [kind, table] of Object.entries(PROFILE_TABLE)) {
  STATED[kind] = { table, keys: ['name'], rewrite: (ref, from, to) => (ref === from ? to : ref) };
}

/** Has a record say what its fact says. A tie of which no fact says anything any more is deleted. */
function writeField({ subjectKind, subjectRef, field }: FactField, value: string): void {
  const { table = '', keys: columns = [] } = STATED[subjectKind] ?? {};
  // A name may hold the bar that joins names in a reference, so that can be read in several ways.
  const readings = readingsOf(subjectRef, columns.length).map((parts) =>
    Object.fromEntries(columns.map((column, at) => [column, parts[at] ?? ''])),
  );
  const key = readings.find((one) => hasRow(table, one)) ?? readings[0] ?? {};
  if (columns.length > 1 && !hasRow(FACTS, { subject_kind: subjectKind, subject_ref: subjectRef })) {
    deleteRows(table, key);
    return;
  }
  if (value !== '') insertRowIfFree(table, key);
  updateRows(table, key, { [columnOfField(field)]: value });
}

const factAt = ({ subjectKind, subjectRef, field }: FactField): BibleFact | undefined =>
  listFactsForSubject(subjectKind, subjectRef).find((one) => one.field === field);

/** What a field says, and all that it said before. */
export const listValuesOf = (factField: FactField): string[] => [
  factAt(factField)?.assertedValue ?? '',
  ...listSupersededOf(factField.subjectKind, factField.subjectRef, factField.field).map(
    ({ supersededValue }) => supersededValue,
  ),
];

function archiveOther(factField: FactField, value: string): void {
  const fact = factAt(factField);
  if (fact && fact.assertedValue !== value) archiveFact(fact, 'tool');
}

/** Moves a fact to another subject, in place of the one there. Its History and all that she has ruled on it go along. */
function moveFact({ id, assertedValue }: BibleFact, factField: FactField): void {
  const factBefore = factAt(factField);
  if (factBefore?.id === id) return;
  archiveOther(factField, assertedValue);
  if (factBefore) deleteFactsByIds([factBefore.id], UNDONE);
  recordFactChanges(UNDONE, [id], () => updateRows(FACTS, { id }, { subject_ref: factField.subjectRef }));
  writeField(factField, assertedValue);
}

/** A value that a field has, or had until another took its place. Without an origin nothing is known of its source. */
interface ValueWithSource extends Pick<BibleFact, 'assertedValue'> {
  /** Of a replaced one. */
  recordId: string | null;
  origin: BibleFact['origin'] | null;
  confidence: BibleFact['confidence'] | null;
  reasoning: string | null;
  ratified: boolean | null;
  inCanon: boolean | null;
  evidence: QuotedPassage[];
  context: QuotedPassage[];
}

/**
 * All values of a field, the last one first. A later draft may quote the same value for another subject alone. So they include each state
 * that the fact has had since the merge, and the last one before it.
 */
function listValuesWithSources(fact: BibleFact, mergedAt: number): ValueWithSource[] {
  const history = listFactHistoryById(fact.id);
  const lastBefore = history.findLastIndex(({ at }) => Date.parse(at) < mergedAt);
  const states = history.slice(Math.max(lastBefore, 0)).toReversed();
  const records = listSupersededOf(fact.subjectKind, fact.subjectRef, fact.field);
  return [
    { ...fact, recordId: null },
    ...states.map(({ value: assertedValue, citations, ...state }) => ({
      ...state,
      ...splitPassages(citations),
      assertedValue,
      recordId: null,
    })),
    ...records.map(({ id: recordId, supersededValue: assertedValue, ...record }) => ({
      ...record,
      assertedValue,
      recordId,
    })),
  ];
}

const passageRow = (
  factId: string,
  { documentId, chunkId, candidateId, charStart, charEnd, ...quotation }: QuotedPassage,
) => ({
  id: randomUUID(),
  fact_id: factId,
  document_id: documentId,
  chunk_id: chunkId,
  candidate_id: candidateId,
  char_start: charStart,
  char_end: charEnd,
  quote: quotation.quote,
  locator: quotation.locator,
});

/**
 * Gives a field this value, in its fact and in its record. It writes rows: what an older version has stored may lack what a new fact has
 * to have, and no undo fails for that.
 */
function storeValue(
  { subjectKind, subjectRef, field }: FactField,
  statement: ValueWithSource,
  passages: readonly QuotedPassage[],
): void {
  const factField = { subjectKind, subjectRef, field };
  const factBefore = factAt(factField);
  const id = factBefore?.id ?? randomUUID();
  const { assertedValue, origin, ratified } = statement;
  if (!origin && factBefore) deleteFactsByIds([id], UNDONE);
  if (origin) {
    recordFactChanges(UNDONE, [id], () => {
      insertRow(FACTS, {
        id,
        subject_kind: subjectKind,
        subject_ref: subjectRef,
        field,
        asserted_value: assertedValue,
        origin,
        confidence: statement.confidence ?? 'low',
        reasoning: statement.reasoning ?? '',
        // What she has ruled on another value says nothing of this one.
        ...(factBefore?.assertedValue !== assertedValue && {
          ratified: Number(ratified ?? false),
          ratified_by: ratified ? 'human' : null,
          in_canon: Number(statement.inCanon ?? true),
          canon_set_by: null,
          canon_set_at: null,
        }),
      });
      deleteRows(EVIDENCE, { fact_id: id });
      for (const passage of passages) insertRow(EVIDENCE, passageRow(id, passage));
    });
  }
  writeField(factField, assertedValue);
}

interface Parting extends Pick<Joined, 'standing' | 'names'> {
  /** For which of the names a passage was quoted. */
  ownerOf(passage: QuotedPassage): string;
  /** The replaced values that the undo gives back by itself. */
  restoredIds: ReadonlySet<unknown>;
  mergedAt: number;
}

/**
 * Gives each of several subjects back what texts have told of it in one field, by the passages that are quoted there. Reads the field of
 * the one subject before the undo. What this answers is to be called after it.
 */
export function partField(
  factField: FactField,
  { standing, names, ownerOf, restoredIds, mergedAt }: Parting,
): () => void {
  const { subjectKind, subjectRef, field } = factField;
  const rewrite = STATED[subjectKind]?.rewrite;
  const fact = factAt(factField);
  if (!fact || !rewrite) return () => undefined;
  const fieldFor = (name: string) => ({ subjectKind, subjectRef: rewrite(subjectRef, standing, name), field });

  const [keeper] = names;
  const values = listValuesWithSources(fact, mergedAt)
    .filter(({ recordId }) => !restoredIds.has(recordId))
    .map((statement) => {
      const passages = statement.evidence.length > 0 ? statement.evidence : statement.context;
      return { statement, owners: new Set(passages.length > 0 ? passages.map(ownerOf) : [keeper]) };
    });
  const lastValueOf = (name: string): ValueWithSource | undefined =>
    values.find(({ owners }) => owners.has(name))?.statement;
  // One of them keeps the fact itself, and the others get facts of their own.
  const home = names.find((name) => lastValueOf(name)) ?? keeper;
  // The version that another world has of the one subject is the keeper's.
  const hasOwnField = (name: string): boolean =>
    name === keeper || fieldFor(name).subjectRef !== fieldFor(keeper).subjectRef;

  return () => {
    moveFact(fact, fieldFor(home));
    if (home !== keeper) writeField(fieldFor(keeper), '');
    // Each of the others gets its last value, with the passages that speak for it …
    for (const name of names) {
      const statement = lastValueOf(name);
      if (!statement || !hasOwnField(name) || (name === home && statement === values[0]?.statement)) continue;
      if (name !== home) archiveOther(fieldFor(name), statement.assertedValue);
      const passages = [...statement.evidence, ...statement.context].filter((passage) => ownerOf(passage) === name);
      storeValue(fieldFor(name), statement, passages);
    }
    // … and the fact that was kept loses these.
    recordFactChanges(UNDONE, [fact.id], () => {
      for (const passage of [...fact.evidence, ...fact.context]) {
        if (ownerOf(passage) !== home) deleteRows(EVIDENCE, { id: passage.id, fact_id: fact.id });
      }
    });
    for (const { statement, owners } of values.filter(({ statement: { recordId } }) => recordId !== null)) {
      const owner = names.find((name) => owners.has(name)) ?? keeper;
      // A value that stands again isn't a replaced one.
      if (statement.assertedValue === lastValueOf(owner)?.assertedValue)
        deleteRows(ARCHIVE, { id: statement.recordId });
      else updateRows(ARCHIVE, { id: statement.recordId }, { subject_ref: fieldFor(owner).subjectRef });
    }
  };
}
