/*
 * Builds, with one SQL script on the open database, the old department tables and a few rows in
 * them, as the state that the next opening of the series has to deal with. The script leaves
 * foreign keys off on this connection, so a caller that needs them must reopen the series or
 * switch them on. The exported name serves both as a prop's name and as the title of its search
 * entry, so a check can look for it in either place.
 */
import { getRawDatabase } from '../../../db/database';

/** A prop of the asset catalogue, which is no prop of the story. */
export const GHOST = 'SM_Carbuncle_Prop';

/**
 * Ends the column list of two tables, so the inserts below can leave both times out.
 */
const TIMES = `created_at TEXT NOT NULL DEFAULT (datetime('now')), updated_at TEXT NOT NULL DEFAULT (datetime('now'))`;

/** Gives the open series the tables of a screenplay's departments. The scene and the character of its rows don't exist. */
export function seedLegacyDepartmentTables(): void {
  // Foreign keys go off first, because the rows name scene s-1 and character c-1, which the script
  // does not insert. The tables differ on purpose in what they hold: props gets two rows, while
  // material_presets, costume_items and worn_props stay empty.
  getRawDatabase().exec(`
    PRAGMA foreign_keys = OFF;
    CREATE TABLE props (
      id TEXT PRIMARY KEY, name TEXT NOT NULL, description TEXT, category TEXT NOT NULL DEFAULT 'decoration',
      unreal_path TEXT, thumbnail_path TEXT, tags TEXT NOT NULL DEFAULT '[]', material_override TEXT,
      scale REAL NOT NULL DEFAULT 1.0, notes TEXT, status TEXT NOT NULL DEFAULT 'cataloged', book_id TEXT, ${TIMES});
    CREATE TABLE scene_props (
      id TEXT PRIMARY KEY, scene_id TEXT NOT NULL, prop_id TEXT NOT NULL REFERENCES props(id), actor_name TEXT,
      notes TEXT, created_at TEXT NOT NULL DEFAULT (datetime('now')));
    CREATE TABLE material_presets (id TEXT PRIMARY KEY, name TEXT NOT NULL);
    CREATE TABLE costume_items (id TEXT PRIMARY KEY, name TEXT NOT NULL);
    CREATE TABLE worn_props (id TEXT PRIMARY KEY, name TEXT NOT NULL);
    CREATE TABLE makeup_specs (id TEXT PRIMARY KEY, name TEXT NOT NULL);
    CREATE TABLE department_conversations (
      id TEXT PRIMARY KEY, department TEXT NOT NULL, context_id TEXT NOT NULL, messages TEXT NOT NULL DEFAULT '[]');
    DROP TABLE character_appearances;
    CREATE TABLE character_appearances (
      id TEXT PRIMARY KEY, scene_id TEXT NOT NULL REFERENCES scenes(id),
      character_id TEXT NOT NULL REFERENCES characters(id), costume_item_ids TEXT NOT NULL DEFAULT '[]',
      worn_prop_ids TEXT NOT NULL DEFAULT '[]', makeup_spec_id TEXT REFERENCES makeup_specs(id), notes TEXT,
      status TEXT NOT NULL DEFAULT 'planned', ${TIMES});

    INSERT INTO props (id, name, description) VALUES ('ue-1', '${GHOST}', 'a UE static mesh'), ('ue-2', 'Deerstalker (hero)', NULL);
    INSERT INTO scene_props (id, scene_id, prop_id) VALUES ('sp-1', 's-1', 'ue-1');
    INSERT INTO makeup_specs VALUES ('mk-1', 'Bruise #3');
    INSERT INTO character_appearances (id, scene_id, character_id, makeup_spec_id) VALUES ('ca-1', 's-1', 'c-1', 'mk-1');
    INSERT INTO search_index (entity_type, entity_key, title, body) VALUES ('prop', 'ue-1', '${GHOST}', 'a UE static mesh');
  `);
}
