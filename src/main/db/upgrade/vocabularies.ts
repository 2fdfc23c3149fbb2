import type { Database } from 'better-sqlite3';
import {
  GENDER_SEEDS,
  KINSHIP_TERM_SEEDS,
  PRONOUN_SET_SEEDS,
  RELATIONSHIP_TYPE_SEEDS,
  RETIRED_RELATIONSHIP_TYPES,
} from '../../../shared/records/vocabularySeeds';
import { recordFactChangesOn } from '../queries/facts/factHistory';
import { tableExists } from './probes';

/** Moves the ties of a type that left the vocabulary to its successor, with the facts about them. */
export function retireRelationshipTypes(raw: Database, { keepsHistory = true } = {}): void {
  for (const { from, to } of RETIRED_RELATIONSHIP_TYPES) {
    const used = raw.prepare('SELECT 1 FROM character_relationships WHERE rel_type = ?').get(from);
    if (used && keepsHistory) {
      const by = { who: 'tool', whoName: null, method: 'migration' } as const;
      recordFactChangesOn(
        raw,
        by,
        () => tieFactIds(raw),
        () => moveTies(raw, from, to),
      );
    } else if (used) moveTies(raw, from, to);
    raw.prepare('DELETE FROM relationship_types WHERE type = ? AND builtin = 1').run(from);
  }
}

const tieFactIds = (raw: Database): string[] =>
  raw.prepare("SELECT id FROM bible_facts WHERE subject_kind = 'relationship'").pluck().all() as string[];

function moveTies(raw: Database, from: string, to: string): void {
  const types = { from, to };
  // Names may hold the separator and SQL's own wildcards, so references are compared whole or by their exact end.
  const filedUnderOld = "subject_kind = 'relationship' AND substr(subject_ref, -length('|' || @from)) = '|' || @from";
  const newRef = 'substr(fact.subject_ref, 1, length(fact.subject_ref) - length(@from)) || @to';
  const alreadyTied = `rel_type = @from AND EXISTS (
    SELECT 1 FROM character_relationships kept
    WHERE kept.from_ref = tie.from_ref AND kept.to_ref = tie.to_ref AND kept.rel_type = @to)`;

  deleteFacts(
    raw,
    `${filedUnderOld} AND subject_ref IN (
       SELECT from_ref || '|' || to_ref || '|' || rel_type FROM character_relationships tie WHERE ${alreadyTied})`,
    types,
  );
  raw.prepare(`DELETE FROM character_relationships AS tie WHERE ${alreadyTied}`).run(types);
  deleteFacts(
    raw,
    `${filedUnderOld} AND EXISTS (
       SELECT 1 FROM bible_facts kept
       WHERE kept.subject_kind = 'relationship' AND kept.field = fact.field AND kept.subject_ref = ${newRef})`,
    types,
  );
  raw.prepare(`UPDATE bible_facts AS fact SET subject_ref = ${newRef} WHERE ${filedUnderOld}`).run(types);
  raw.prepare('UPDATE character_relationships SET rel_type = @to WHERE rel_type = @from').run(types);
}

/** Foreign keys are off during an upgrade, so what hangs on a fact doesn't go with it by itself. */
function deleteFacts(raw: Database, where: string, types: { from: string; to: string }): void {
  const factIds = raw.prepare(`SELECT id FROM bible_facts AS fact WHERE ${where}`).pluck().all(types);
  const hasDisclosures = tableExists(raw, 'fact_disclosures');
  for (const id of factIds) {
    raw.prepare('DELETE FROM bible_fact_evidence WHERE fact_id = ?').run(id);
    if (hasDisclosures) raw.prepare('DELETE FROM fact_disclosures WHERE fact_id = ?').run(id);
    raw.prepare('DELETE FROM bible_facts WHERE id = ?').run(id);
  }
}

/** A built-in type always means what this version says; one that the author added is theirs. */
export function seedRelationshipTypes(raw: Database): void {
  const seed = raw.prepare(
    `INSERT INTO relationship_types (type, label, category, symmetric, inverse_type, implies, builtin)
     VALUES (@type, @label, @category, @symmetric, @inverseType, @implies, 1)
     ON CONFLICT (type) DO UPDATE SET label = excluded.label, category = excluded.category,
       symmetric = excluded.symmetric, inverse_type = excluded.inverse_type, implies = excluded.implies
     WHERE builtin = 1`,
  );
  for (const { builtin, symmetric, ...words } of RELATIONSHIP_TYPE_SEEDS) {
    seed.run({ ...words, symmetric: symmetric ? 1 : 0 });
  }
  raw.exec(
    `INSERT OR IGNORE INTO relationship_types (type, label)
     SELECT DISTINCT rel_type, rel_type FROM character_relationships WHERE rel_type <> ''`,
  );
}

/** Genders, pronouns and kinship terms keep whatever the file says of them. */
export function seedIdentityVocabularies(raw: Database): void {
  const gender = raw.prepare('INSERT OR IGNORE INTO genders (gender, label, builtin) VALUES (@gender, @label, 1)');
  for (const { builtin, ...words } of GENDER_SEEDS) gender.run(words);
  const pronouns = raw.prepare(
    `INSERT OR IGNORE INTO pronoun_sets ("set", label, subject, object, possessive, reflexive, builtin)
     VALUES (@set, @label, @subject, @object, @possessive, @reflexive, 1)`,
  );
  for (const { builtin, ...words } of PRONOUN_SET_SEEDS) pronouns.run(words);
  const term = raw.prepare(
    'INSERT OR IGNORE INTO kinship_terms (rel_type, gender, term, builtin) VALUES (@relType, @gender, @term, 1)',
  );
  for (const { builtin, ...words } of KINSHIP_TERM_SEEDS) term.run(words);
  raw.exec(`
    INSERT OR IGNORE INTO genders (gender, label)
      SELECT DISTINCT gender, gender FROM character_profiles WHERE gender <> '';
    INSERT OR IGNORE INTO pronoun_sets ("set", label)
      SELECT DISTINCT pronouns, pronouns FROM character_profiles WHERE pronouns <> ''`);
}
