/*
 * Removes the unratified, inferred facts about characters created since a given time, and empties
 * the profile columns that still hold their values. The targets are chosen, the records cleared,
 * the facts deleted and the remainder counted in one transaction. A dry run stops after choosing
 * and counting.
 */
import { and, eq, inArray, notInArray, sql } from 'drizzle-orm';
import { CHARACTER_FIELDS, factFields } from '../../../../shared/facts/bibleFields';
import { resolveFromRow } from '../../../../shared/facts/fieldValues';
import type { BibleFact } from '../../../../shared/types/facts/facts';
import { getDatabase, inTransaction, schema } from '../../database';
import { countRows } from '../common/countRows';
import { deleteFactsByIds } from './bibleFacts';
import { SUBJECT_ROWS } from './subjectRows';

const { bibleFactEvidence, bibleFacts, characterProfiles } = schema;

/**
 * In a dry run the three zeros mean nothing was done or checked, and `inferredRemaining` still
 * includes the targets. That count also takes in ratified and older inferred facts.
 */
export interface InferredRollbackReport {
  since: string;
  dryRun: boolean;
  factsTargeted: Pick<BibleFact, 'id' | 'subjectRef' | 'field'>[];
  citationsTargeted: number;
  columnsCleared: number;
  factsDeleted: number;
  inferredRemaining: number;
  orphanCitations: number;
}

/** Takes back what was inferred about characters since a time, from the facts and from the characters' records. */
export function rollbackInferredFacts(since: string, { dryRun = false } = {}): InferredRollbackReport {
  const series = getDatabase();
  const inferred = and(eq(bibleFacts.subjectKind, 'character'), eq(bibleFacts.origin, 'inferred'));
  // The bound is inclusive and compares whole seconds, as `datetime` drops fractions. A `since`
  // that it can't read becomes NULL, which matches no fact.
  const isTargeted = and(
    inferred,
    // What the author has ratified is her word by now.
    eq(bibleFacts.ratified, false),
    // Times stand in two forms, which only the database's own function makes comparable.
    sql`datetime(${bibleFacts.createdAt}) >= datetime(${since})`,
  );
  return inTransaction(() => {
    const { id, subjectRef, field, assertedValue } = bibleFacts;
    const targets = series.select({ id, subjectRef, field, assertedValue }).from(bibleFacts).where(isTargeted).all();
    const factsTargeted = targets.map(({ assertedValue: _cleared, ...fact }) => fact);
    // This is a subquery that runs inside the count below, so it must be used while the facts
    // still exist.
    const ids = series.select({ id }).from(bibleFacts).where(isTargeted);
    const citationsTargeted = countRows(bibleFactEvidence, inArray(bibleFactEvidence.factId, ids));
    const report = { since, dryRun, factsTargeted, citationsTargeted };
    if (dryRun) {
      const inferredRemaining = countRows(bibleFacts, inferred);
      return { ...report, columnsCleared: 0, factsDeleted: 0, inferredRemaining, orphanCitations: 0 };
    }
    const inferable = factFields(CHARACTER_FIELDS);
    // A record that says something else by now doesn't have it from the inference.
    const clearedFacts = targets.filter(
      (fact) =>
        inferable.includes(fact.field) &&
        [undefined, fact.assertedValue].includes(resolveFromRow(SUBJECT_ROWS.character?.(fact.subjectRef), fact.field)),
    );
    for (const fact of clearedFacts) {
      const emptied = { [fact.field]: '' };
      series.update(characterProfiles).set(emptied).where(eq(characterProfiles.name, fact.subjectRef)).run();
    }
    const factsDeleted = deleteFactsByIds(
      factsTargeted.map((fact) => fact.id),
      { who: 'tool', whoName: null, method: 'rollback' },
    );
    // Evaluated after the deletion, so passages of any fact that no longer exists are counted, not
    // just those of this run's targets.
    const facts = series.select({ id }).from(bibleFacts);
    return {
      ...report,
      columnsCleared: clearedFacts.length,
      factsDeleted,
      inferredRemaining: countRows(bibleFacts, inferred),
      orphanCitations: countRows(bibleFactEvidence, notInArray(bibleFactEvidence.factId, facts)),
    };
  });
}
