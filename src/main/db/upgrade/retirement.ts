import { dirname, join } from 'node:path';
import type { Database } from 'better-sqlite3';
import { writeWhole } from '../../files/writeWhole';
import { columnsOf, rowCount, tableExists } from './probes';
import { rebuildTable } from './rebuilds';

/** The departments of a film production. What refers to another table comes before it. */
export const RETIRED_TABLES = [
  'scene_props',
  'props',
  'worn_props',
  'costume_items',
  'makeup_specs',
  'material_presets',
  'department_conversations',
] as const;

/** Links between variants from before one table held them for every kind: the author's own, so they are kept as well. */
const EARLIER_VARIANT_TABLES = ['character_variants', 'event_variants'] as const;

/** Retired earlier still, and without a copy. */
const DISCARDED_TABLES = [
  'cinematic_shots',
  'motion_takes',
  'edit_decisions',
  'render_jobs',
  'color_grades',
  'gesture_clips',
  'instructor_sessions',
];

const COSTUME_COLUMNS = ['costume_item_ids', 'worn_prop_ids', 'makeup_spec_id'];

export function dropDiscardedTables(raw: Database): void {
  for (const table of DISCARDED_TABLES) raw.exec(`DROP TABLE IF EXISTS ${table}`);
  if (columnsOf(raw, 'characters').has('metahuman_blueprint_path')) {
    raw.exec('ALTER TABLE characters DROP COLUMN metahuman_blueprint_path');
  }
}

/** Drops the tables that the application no longer keeps, once a file beside the series holds their rows. */
export function retireDepartmentTables(raw: Database): void {
  const present = [...RETIRED_TABLES, ...EARLIER_VARIANT_TABLES].filter((table) => tableExists(raw, table));
  if (present.length === 0) return;
  const counts = Object.fromEntries(present.map((table) => [table, rowCount(raw, table)]));
  for (const table of present) console.log(`[db] RETIRE ${table} rows=${counts[table]}`);
  if (!raw.memory && !exportRows(raw, counts)) return;

  raw.exec("DELETE FROM search_index WHERE entity_type = 'prop'");
  if (columnsOf(raw, 'character_appearances').has('makeup_spec_id')) {
    rebuildTable(raw, 'character_appearances', { without: COSTUME_COLUMNS });
    console.log('[db] RETIRE character_appearances rebuilt without its costume columns');
  }
  for (const table of present) raw.exec(`DROP TABLE ${table}`);
  console.log(`[db] RETIRE dropped ${present.length} table(s): ${present.join(', ')}`);
}

/** False when the file could not be written; the tables then stay until the next open. */
function exportRows(raw: Database, counts: Record<string, number>): boolean {
  const tables = Object.fromEntries(
    Object.keys(counts)
      .filter((table) => counts[table])
      .map((table) => [table, raw.prepare(`SELECT * FROM ${table}`).all()]),
  );
  const tableCount = Object.keys(tables).length;
  if (tableCount === 0) return true;
  const stamp = new Date().toISOString().replace(/[:.]/g, '-');
  const file = join(dirname(raw.name), `retired-tables-${stamp}.json`);
  try {
    writeWhole(file, JSON.stringify({ retiredAt: new Date().toISOString(), counts, tables }, null, 2));
  } catch (failure) {
    console.log(`[db] RETIRE ABORTED — could not write ${file}: ${failure}`);
    return false;
  }
  console.log(`[db] RETIRE exported ${tableCount} non-empty table(s) → ${file}`);
  return true;
}
