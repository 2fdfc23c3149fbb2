/*
 * Moves tables and columns of an older series file to their present names, rows included. It
 * renames only where the old name is there and the new one is not, so a second run changes
 * nothing. It has to run before `createMissingTables`: an empty table already standing under the
 * new name would block the renaming.
 */
import type { Database } from 'better-sqlite3';
import { columnsOf, rowCount, tableExists } from './probes';

const RENAMED_TABLES = [
  ['seasons', 'books'],
  ['episodes', 'chapters'],
] as const;

/**
 * The tables go by their new names, so `chapters` is found only once `episodes` has been renamed.
 */
const RENAMED_COLUMNS = [
  {
    from: 'season_id',
    to: 'book_id',
    tables: [
      'chapters',
      'characters',
      'locations',
      'props',
      'costume_items',
      'worn_props',
      'makeup_specs',
      'light_rigs',
      'camera_presets',
      'sound_cues',
      'vfx_setups',
      'post_process_configs',
      'material_presets',
    ],
  },
  { from: 'episode_id', to: 'chapter_id', tables: ['scenes', 'writing_conversations', 'decision_logs'] },
];

function renameColumn(raw: Database, table: string, from: string, to: string): void {
  // A table that the file lacks gives an empty set here, so it is passed over without an error.
  const columns = columnsOf(raw, table);
  if (columns.has(from) && !columns.has(to)) raw.exec(`ALTER TABLE ${table} RENAME COLUMN ${from} TO ${to}`);
}

/** Series were once made of seasons and episodes. A file that holds both names keeps both. */
export function migrateLegacyBookChapterNames(raw: Database): void {
  for (const [from, to] of RENAMED_TABLES) {
    if (tableExists(raw, from) && !tableExists(raw, to)) raw.exec(`ALTER TABLE ${from} RENAME TO ${to}`);
  }
  for (const { from, to, tables } of RENAMED_COLUMNS) {
    for (const table of tables) renameColumn(raw, table, from, to);
  }
}

const RENAMED_VARIANT_TABLES = [
  ['entity_version_reasons', 'entity_variant_reasons'],
  ['version_mints', 'variant_mints'],
] as const;

export function migrateVariantVocabularyNames(raw: Database): void {
  for (const [from, to] of RENAMED_VARIANT_TABLES) {
    if (!tableExists(raw, from)) continue;
    if (!tableExists(raw, to)) {
      raw.exec(`ALTER TABLE ${from} RENAME TO ${to}`);
      continue;
    }
    // Rows are never merged: an empty old table is dropped below, while a single row stops the
    // upgrade.
    const rows = rowCount(raw, from);
    if (rows > 0) {
      throw new Error(
        `33-04 migration refused: both \`${from}\` (${rows} rows) and \`${to}\` (${rowCount(raw, to)} rows) exist. Renaming would fail and dropping would destroy data. Resolve by hand — the rows in \`${from}\` predate this build's vocabulary and nothing reads them under that name any more.`,
      );
    }
    raw.exec(`DROP TABLE ${from}`);
  }
  // Follows the loop because it looks the column up under the table's new name.
  renameColumn(raw, 'variant_mints', 'version_event_id', 'variant_event_id');
}
