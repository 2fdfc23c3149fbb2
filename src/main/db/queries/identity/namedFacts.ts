import { KIND_OF_NAMING_TABLE } from '../../../../shared/identity/nameSites';
import type { MergeSubjectKind, NameWeight } from '../../../../shared/types/identity/identity';
import type { TableRow, WholeFact } from '../../../../shared/types/identity/identityLedger';
import { getRawDatabase } from '../../database';
import { CITES_NOTHING } from '../../tables/checks';
import { quoted } from '../../tables/table';
import { factIdsNaming } from '../facts/factHistory';
import { rowOf, rowsOf, statement, tableExists } from './tableRows';

/** What the facts and events of a series say about a name. */

export const FACTS = 'bible_facts';
export const EVIDENCE = 'bible_fact_evidence';

const OF_SUBJECT = `FROM ${FACTS} AS fact WHERE subject_kind = @kind AND subject_ref = @name`;
const countEvidence = (condition = 'TRUE'): string =>
  tableExists(EVIDENCE) ? `(SELECT count(*) FROM ${EVIDENCE} WHERE fact_id = fact.id AND ${condition})` : '0';

/** How much the bible says under a name, and on how many passages that rests. */
export function weighNameIn(kind: MergeSubjectKind): (name: string) => NameWeight {
  if (!tableExists(FACTS)) return () => ({ facts: 0, evidence: 0, citations: 0, context: 0 });
  // Both counts are read from an index alone.
  const weights = statement(
    `SELECT count(*) AS facts, total(${countEvidence()}) AS evidence, total(${countEvidence(CITES_NOTHING)}) AS context
     ${OF_SUBJECT}`,
  );
  return (name) => {
    const { facts, evidence, context } = weights.get({ kind, name }) as Omit<NameWeight, 'citations'>;
    return { facts, evidence, citations: evidence - context, context };
  };
}

interface FieldFact {
  id: string;
  field: string;
  evidenceRows: number;
}

export function listFieldFacts(kind: MergeSubjectKind, name: string): FieldFact[] {
  if (!tableExists(FACTS)) return [];
  const facts = statement(`SELECT id, field, ${countEvidence()} AS evidenceRows ${OF_SUBJECT} ORDER BY field`);
  return facts.all({ kind, name }) as FieldFact[];
}

export const getFactRow = (kind: string, ref: string, field: string): TableRow | null =>
  rowOf(FACTS, { subject_kind: kind, subject_ref: ref, field });

export function getWholeFact(kind: string, ref: string, field: string): WholeFact | undefined {
  const row = getFactRow(kind, ref, field);
  return row ? { row, evidence: rowsOf(EVIDENCE, { fact_id: String(row.id) }) } : undefined;
}

/** Both indexes are read side by side: to look each fact up would take three times as long in a long series. */
export const countDanglingEvidence = (): number =>
  statement(
    `SELECT count(*) FROM ${EVIDENCE} WHERE fact_id IN (SELECT fact_id FROM ${EVIDENCE} EXCEPT SELECT id FROM ${FACTS})`,
  )
    .pluck()
    .get() as number;

/** Every fact that a decision on these names can change: also those of containments, and those that state a name. */
export function factIdsAbout(names: readonly string[]): string[] {
  const containments = statement(
    `SELECT id FROM ${FACTS} WHERE subject_kind = 'containment' AND instr(subject_ref, ?)`,
  );
  const ofContainments = names.flatMap((name) => containments.pluck().all(name) as string[]);
  const stating = statement(
    `SELECT id FROM ${FACTS} WHERE subject_kind IN (${quoted(Object.values(KIND_OF_NAMING_TABLE))})
       AND asserted_value IN (SELECT value FROM json_each(?))`,
  );
  const statingNames = stating.pluck().all(JSON.stringify(names)) as string[];
  return [...factIdsNaming(getRawDatabase(), names), ...ofContainments, ...statingNames];
}

/** The story events in which something of one of these names takes part. */
export function eventIdsNaming(names: readonly string[]): string[] {
  if (!tableExists('event_participants')) return [];
  return statement(
    'SELECT DISTINCT event_id FROM event_participants WHERE entity_ref IN (SELECT value FROM json_each(?))',
  )
    .pluck()
    .all(JSON.stringify(names)) as string[];
}
