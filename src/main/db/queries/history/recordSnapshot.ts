import type { SQLiteTable } from 'drizzle-orm/sqlite-core';
import { otherOf } from '../../../../shared/records/variantGroups';
import type { HistoryKind, SavedForm } from '../../../../shared/types/facts/history';
import { getDatabase, schema } from '../../database';
import { IMAGE_ORDER, savedImageOf } from '../pictures/entityImages';
import { tieOf } from '../records/characters/characterRelationships';
import { PERSONA, type RelatedRows, savedForm } from './savedForms';
import {
  changedOwners,
  isSameRow,
  ownersOf,
  type Row,
  recordOf,
  recordsByOwner,
  snapshotTable,
  type TableSnapshot,
} from './tableSnapshots';

/** All records of some kinds as they stood at one moment, to see later which of them changed and how. */

const TABLES = {
  character: schema.characterProfiles,
  location: schema.locationProfiles,
  prop: schema.propProfiles,
  secret: schema.secretProfiles,
  story_arc: schema.storyArcs,
  role: schema.roles,
  reference: schema.referenceNotes,
  lexicon: schema.lexiconTerms,
} satisfies Partial<Record<HistoryKind, SQLiteTable>>;
export type ListedKind = keyof typeof TABLES;

export const namesIn = (kind: ListedKind): Set<string> =>
  new Set(
    getDatabase()
      .select({ name: TABLES[kind].name })
      .from(TABLES[kind])
      .all()
      .map(({ name }) => name),
  );

/** What hangs on records beside their own rows. */
const snapshotRelatedTables = () => ({
  skills: snapshotTable(schema.characterSkills, ['charRef']),
  ties: snapshotTable(schema.characterRelationships, ['fromRef', 'toRef']),
  images: snapshotTable(schema.entityImages, ['ref'], IMAGE_ORDER),
  links: snapshotTable(schema.entityVariants, ['refA', 'refB']),
  rulings: snapshotTable(schema.entityVariantRulings, ['refA', 'refB']),
});
type RelatedTables = ReturnType<typeof snapshotRelatedTables>;

function relatedRowsIn(related: RelatedTables): RelatedRows {
  const ties = recordsByOwner(related.ties);
  const images = recordsByOwner(related.images);
  const links = recordsByOwner(related.links);
  const rulings = recordsByOwner(related.rulings);
  const isOf = (kind: string) => (row: { kind: string }) => row.kind === kind;
  return {
    skills: recordsByOwner(related.skills),
    ties: (name) => ties(name).map(tieOf),
    images: (kind, name) => images(name).filter(isOf(kind)).map(savedImageOf),
    links: (axis, name) =>
      links(name)
        .filter(isOf(axis))
        .map((pair) => otherOf(pair, name)),
    rulings: (name) => rulings(name).filter(isOf(PERSONA)),
  };
}

interface RecordSnapshot {
  records: Map<ListedKind, { snapshot: TableSnapshot; rows: Map<string, Row> }>;
  related: RelatedTables;
  /** A record as it stood at that moment; null when there was none of the name. */
  formOf(kind: ListedKind, name: string): SavedForm | null;
}

function readRecords(kind: ListedKind): { snapshot: TableSnapshot; rows: Map<string, Row> } {
  const snapshot: TableSnapshot = snapshotTable(TABLES[kind], ['name']);
  return { snapshot, rows: new Map(snapshot.rows.map((row) => [ownersOf(row)[0] as string, row])) };
}

export function takeRecordSnapshot(kinds: readonly ListedKind[]): RecordSnapshot {
  const records = new Map(kinds.map((kind) => [kind, readRecords(kind)]));
  const related = snapshotRelatedTables();
  let relatedRows: RelatedRows | null = null;
  return {
    records,
    related,
    formOf(kind, name) {
      const { snapshot, rows } = records.get(kind) ?? {};
      const row = rows?.get(name);
      if (!snapshot || !row) return null;
      relatedRows ??= relatedRowsIn(related);
      return savedForm(kind, recordOf(snapshot, row), relatedRows);
    },
  };
}

/** The records that may have changed from one moment to the other; every other one is as it was. */
export function listChangedRecords(before: RecordSnapshot, after: RecordSnapshot): { kind: ListedKind; ref: string }[] {
  const tables = Object.keys(before.related) as (keyof RelatedTables)[];
  const named = new Set(tables.flatMap((table) => changedOwners(before.related[table], after.related[table])));
  return [...after.records].flatMap(([kind, { rows: is }]) => {
    const was = before.records.get(kind)?.rows ?? new Map<string, Row>();
    return [...new Set([...is.keys(), ...was.keys()])]
      .filter((name) => named.has(name) || !isSameRow(was.get(name), is.get(name)))
      .map((ref) => ({ kind, ref }));
  });
}
