import { and, eq, sql } from 'drizzle-orm';
import type { SQLiteColumn, SQLiteTable } from 'drizzle-orm/sqlite-core';
import { readingsOf } from '../../../../shared/facts/joinedRefs';
import type { BibleSubjectKind } from '../../../../shared/types/facts/bible';
import { SINGLETON } from '../../../../shared/types/facts/bible';
import { getDatabase, getRawDatabase, type SeriesDatabase, schema } from '../../database';
import { perConnection } from '../../perConnection';

/** A record under the names of its table's declaration. */
export type SubjectRow = Record<string, unknown>;
type FindRow = (ref: string) => SubjectRow | undefined;

function rowWith(table: SQLiteTable, ...keys: SQLiteColumn[]): FindRow {
  const find = perConnection((series: SeriesDatabase) =>
    series
      .select()
      .from(table)
      .where(and(...keys.map((key, place) => eq(key, sql.placeholder(String(place))))))
      .prepare(),
  );
  return (ref) => {
    // A look-up for each reading, usually one: comparing the joined columns would go through the whole table.
    for (const values of readingsOf(ref, keys.length)) {
      const row = find(getDatabase()).get({ ...values });
      if (row) return row;
    }
    return undefined;
  };
}

const { characterProfiles, characterRelationships, characterSkills, lexiconTerms, locationContainments } = schema;
const { locationProfiles, propProfiles, referenceNotes, roles, sceneProfiles, secretProfiles } = schema;
const { seriesBible, setupPayoffs, storyArcs } = schema;

const theSeriesBible = rowWith(seriesBible, seriesBible.id);

/** Finds the live record of a subject by its reference. Chapter states and drafts have none to compare a fact with. */
export const SUBJECT_ROWS: { [Kind in BibleSubjectKind]?: FindRow } = {
  character: rowWith(characterProfiles, characterProfiles.name),
  location: rowWith(locationProfiles, locationProfiles.name),
  story_arc: rowWith(storyArcs, storyArcs.name),
  setup_payoff: rowWith(setupPayoffs, setupPayoffs.setup),
  series_bible: () => theSeriesBible(SINGLETON),
  role: rowWith(roles, roles.name),
  reference: rowWith(referenceNotes, referenceNotes.name),
  prop: rowWith(propProfiles, propProfiles.name),
  secret: rowWith(secretProfiles, secretProfiles.name),
  scene: rowWith(sceneProfiles, sceneProfiles.name),
  containment: rowWith(locationContainments, locationContainments.childRef, locationContainments.parentRef),
  relationship: rowWith(
    characterRelationships,
    characterRelationships.fromRef,
    characterRelationships.toRef,
    characterRelationships.relType,
  ),
  skill: rowWith(characterSkills, characterSkills.charRef, characterSkills.skillName),
  lexicon: rowWith(lexiconTerms, lexiconTerms.name),
};

/** The references of all records of a kind, for the kinds whose record can be told to be gone. */
const REFS_OF: Record<string, string> = {
  character: 'SELECT name FROM character_profiles',
  location: 'SELECT name FROM location_profiles',
  prop: 'SELECT name FROM prop_profiles',
  secret: 'SELECT name FROM secret_profiles',
  story_arc: 'SELECT name FROM story_arcs',
  lexicon: 'SELECT name FROM lexicon_terms',
  relationship: "SELECT from_ref || '|' || to_ref || '|' || rel_type FROM character_relationships",
  skill: "SELECT char_ref || '|' || skill_name FROM character_skills",
};

/** Joined references that can't be told apart into their names: nothing proves that their record is gone. */
const isUnclear = (kind: string, ref: string): boolean =>
  (kind === 'relationship' && ref.split('|').length !== 3) || (kind === 'skill' && ref.indexOf('|') < 1);

/** A test of whether a subject still has a record. It reads the names of a kind once, and only a proven loss fails it. */
export function subjectExistsCheck(): (kind: string, ref: string) => boolean {
  const refs = new Map<string, Set<unknown>>();
  const readRefs = (query: string): Set<unknown> => new Set(getRawDatabase().prepare(query).pluck().all());
  return (kind, ref) => {
    const query = REFS_OF[kind];
    if (!query || isUnclear(kind, ref)) return true;
    const refsOfKind = refs.get(kind) ?? readRefs(query);
    refs.set(kind, refsOfKind);
    return refsOfKind.has(ref);
  };
}
