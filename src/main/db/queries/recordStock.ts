import type { SQLiteTable } from 'drizzle-orm/sqlite-core';
import type { HistoryKind, SavedForm } from '../../../shared/types/history';
import { otherOf } from '../../../shared/variantGroups';
import { getDatabase, schema } from '../database';
import { tieOf } from './characterRelationships';
import { IMAGE_ORDER, savedImageOf } from './entityImages';
import { type Belongings, PERSONA, savedForm } from './savedForms';
import { isSameRow, ownersApart, type Row, readSheet, recordOf, recordsUnder, type Sheet } from './sheets';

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
const readHanging = () => ({
  skills: readSheet(schema.characterSkills, ['charRef']),
  ties: readSheet(schema.characterRelationships, ['fromRef', 'toRef']),
  images: readSheet(schema.entityImages, ['ref'], IMAGE_ORDER),
  links: readSheet(schema.entityVariants, ['refA', 'refB']),
  rulings: readSheet(schema.entityVariantRulings, ['refA', 'refB']),
});
type Hanging = ReturnType<typeof readHanging>;

function belongingsIn(hanging: Hanging): Belongings {
  const ties = recordsUnder(hanging.ties);
  const images = recordsUnder(hanging.images);
  const links = recordsUnder(hanging.links);
  const rulings = recordsUnder(hanging.rulings);
  const isOf = (kind: string) => (row: { kind: string }) => row.kind === kind;
  return {
    skills: recordsUnder(hanging.skills),
    ties: (name) => ties(name).map(tieOf),
    images: (kind, name) => images(name).filter(isOf(kind)).map(savedImageOf),
    links: (axis, name) =>
      links(name)
        .filter(isOf(axis))
        .map((pair) => otherOf(pair, name)),
    rulings: (name) => rulings(name).filter(isOf(PERSONA)),
  };
}

interface RecordStock {
  records: Map<ListedKind, { sheet: Sheet; rows: Map<string, Row> }>;
  hanging: Hanging;
  /** A record as it stood at that moment; null when there was none of the name. */
  formOf(kind: ListedKind, name: string): SavedForm | null;
}

function readRecords(kind: ListedKind): { sheet: Sheet; rows: Map<string, Row> } {
  const sheet: Sheet = readSheet(TABLES[kind], ['name']);
  return { sheet, rows: new Map(sheet.rows.map((row) => [sheet.ownersOf(row)[0] as string, row])) };
}

export function takeRecordStock(kinds: readonly ListedKind[]): RecordStock {
  const records = new Map(kinds.map((kind) => [kind, readRecords(kind)]));
  const hanging = readHanging();
  let belongings: Belongings | null = null;
  return {
    records,
    hanging,
    formOf(kind, name) {
      const { sheet, rows } = records.get(kind) ?? {};
      const row = rows?.get(name);
      if (!sheet || !row) return null;
      belongings ??= belongingsIn(hanging);
      return savedForm(kind, recordOf(sheet, row), belongings);
    },
  };
}

/** The records that may have changed from one moment to the other; every other one is as it was. */
export function listTouched(before: RecordStock, after: RecordStock): { kind: ListedKind; ref: string }[] {
  const tables = Object.keys(before.hanging) as (keyof Hanging)[];
  const named = new Set(tables.flatMap((table) => ownersApart(before.hanging[table], after.hanging[table])));
  return [...after.records].flatMap(([kind, { rows: is }]) => {
    const was = before.records.get(kind)?.rows ?? new Map<string, Row>();
    return [...new Set([...is.keys(), ...was.keys()])]
      .filter((name) => named.has(name) || !isSameRow(was.get(name), is.get(name)))
      .map((ref) => ({ kind, ref }));
  });
}
