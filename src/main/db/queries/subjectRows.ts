import { and, eq } from 'drizzle-orm';
import type { SQLiteColumn, SQLiteTable } from 'drizzle-orm/sqlite-core';
import type { BibleSubjectKind } from '../../../shared/types/bible';
import { getDatabase, schema } from '../database';

export type SubjectRow = Record<string, unknown>;

const rowWhere = (table: SQLiteTable, keys: SQLiteColumn[], values: string[]): SubjectRow | undefined =>
  getDatabase()
    .select()
    .from(table)
    .where(and(...keys.map((key, place) => eq(key, values[place]))))
    .get();

const byKey =
  (table: SQLiteTable, key: SQLiteColumn) =>
  (ref: string): SubjectRow | undefined =>
    rowWhere(table, [key], [ref]);

/** Every way to read a joined reference as so many names: a name may hold the bar itself. */
function readingsOf(ref: string, names: number): string[][] {
  if (names === 1) return [[ref]];
  return [...ref.matchAll(/\|/g)].flatMap(({ index }) =>
    readingsOf(ref.slice(index + 1), names - 1).map((rest) => [ref.slice(0, index), ...rest]),
  );
}

const byJoinedKeys =
  (table: SQLiteTable, ...keys: SQLiteColumn[]) =>
  (ref: string): SubjectRow | undefined => {
    // Asking for each reading by its key is a look-up; comparing joined columns would go through the whole table.
    for (const values of readingsOf(ref, keys.length)) {
      const row = rowWhere(table, keys, values);
      if (row) return row;
    }
    return undefined;
  };

const { characterProfiles, characterRelationships, characterSkills, lexiconTerms, locationContainments } = schema;
const { locationProfiles, propProfiles, referenceNotes, roles, sceneProfiles, secretProfiles } = schema;
const { seriesBible, setupPayoffs, storyArcs } = schema;

/** The live record of a subject, by its reference. Chapter states and drafts have none that facts are compared with. */
export const SUBJECT_ROWS: Partial<Record<BibleSubjectKind, (ref: string) => SubjectRow | undefined>> = {
  character: byKey(characterProfiles, characterProfiles.name),
  location: byKey(locationProfiles, locationProfiles.name),
  story_arc: byKey(storyArcs, storyArcs.name),
  setup_payoff: byKey(setupPayoffs, setupPayoffs.setup),
  series_bible: () => byKey(seriesBible, seriesBible.id)('singleton'),
  role: byKey(roles, roles.name),
  reference: byKey(referenceNotes, referenceNotes.name),
  prop: byKey(propProfiles, propProfiles.name),
  secret: byKey(secretProfiles, secretProfiles.name),
  scene: byKey(sceneProfiles, sceneProfiles.name),
  containment: byJoinedKeys(locationContainments, locationContainments.childRef, locationContainments.parentRef),
  relationship: byJoinedKeys(
    characterRelationships,
    characterRelationships.fromRef,
    characterRelationships.toRef,
    characterRelationships.relType,
  ),
  skill: byJoinedKeys(characterSkills, characterSkills.charRef, characterSkills.skillName),
  lexicon: byKey(lexiconTerms, lexiconTerms.name),
};
