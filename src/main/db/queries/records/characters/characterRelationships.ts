import { and, eq, getTableColumns, or, sql } from 'drizzle-orm';
import { fieldNames, RELATIONSHIP_FIELDS } from '../../../../../shared/facts/bibleFields';
import { serializeFieldValue } from '../../../../../shared/facts/fieldValues';
import type { CharacterRelationship, CharacterTie, TieDetails } from '../../../../../shared/types/records/character';
import { getDatabase, hasSeries, type SeriesDatabase, schema } from '../../../database';
import { perConnection } from '../../../perConnection';
import { countRows } from '../../common/countRows';
import type { Given } from '../recordStore';

const { characterRelationships } = schema;
const { createdAt, updatedAt, ...columns } = getTableColumns(characterRelationships);
const { fromRef, toRef, relType } = columns;

/** What a tie can say about itself, in the order in which it is shown. */
export const RELATIONSHIP_PROP_COLS = fieldNames(RELATIONSHIP_FIELDS) as (keyof TieDetails)[];

/** Makes a tie, or adds what is given to the one that stands: its other details stay as they are. */
export function upsertCharacterRelationship(
  from: string,
  to: string,
  type: string,
  details: Given<TieDetails> = {},
): void {
  const values = {
    ...Object.fromEntries(
      RELATIONSHIP_PROP_COLS.filter((detail) => details[detail] !== undefined).map((detail) => [
        detail,
        serializeFieldValue(details[detail]),
      ]),
    ),
    updatedAt: new Date().toISOString(),
  };
  getDatabase()
    .insert(characterRelationships)
    .values({ fromRef: from, toRef: to, relType: type, ...values })
    .onConflictDoUpdate({ target: [fromRef, toRef, relType], set: values })
    .run();
}

export function deleteCharacterRelationship(from: string, to: string, type: string): void {
  getDatabase()
    .delete(characterRelationships)
    .where(and(eq(fromRef, from), eq(toRef, to), eq(relType, type)))
    .run();
}

const selectTies = (series: SeriesDatabase) =>
  series.select(columns).from(characterRelationships).orderBy(fromRef, toRef, relType);

const tiesOfName = perConnection((series: SeriesDatabase) =>
  selectTies(series)
    .where(or(eq(fromRef, sql.placeholder('name')), eq(toRef, sql.placeholder('name'))))
    .prepare(),
);

export const listCharacterRelationships = (): CharacterRelationship[] => selectTies(getDatabase()).all();

/** The ties at whose one end or other the character stands. */
export const listRelationshipsFor = (name: string): CharacterRelationship[] => tiesOfName(getDatabase()).all({ name });

export const countCharacterRelationships = (): number => countRows(characterRelationships);

export const tieOf = ({ fromRef, toRef, relType, ...details }: CharacterRelationship): CharacterTie => ({
  from: fromRef,
  to: toRef,
  type: relType,
  ...Object.fromEntries(
    RELATIONSHIP_PROP_COLS.flatMap((detail) => (details[detail] ? [[detail, details[detail]]] : [])),
  ),
});

export const listDurableRelationshipsFor = (name: string): CharacterTie[] =>
  hasSeries() ? listRelationshipsFor(name).map(tieOf) : [];
