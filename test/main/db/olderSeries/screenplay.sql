-- A series from when books were seasons of a screenplay, with the departments of a film production.
CREATE TABLE seasons (
  id TEXT PRIMARY KEY, number INTEGER NOT NULL, title TEXT NOT NULL, status TEXT NOT NULL DEFAULT 'draft',
  created_at TEXT NOT NULL DEFAULT (datetime('now')), updated_at TEXT NOT NULL DEFAULT (datetime('now'))
);
CREATE TABLE episodes (
  id TEXT PRIMARY KEY, season_id TEXT NOT NULL REFERENCES seasons(id), number INTEGER NOT NULL, title TEXT NOT NULL,
  synopsis TEXT NOT NULL DEFAULT '', status TEXT NOT NULL DEFAULT 'draft', screenplay_path TEXT,
  duration_estimate_sec INTEGER,
  created_at TEXT NOT NULL DEFAULT (datetime('now')), updated_at TEXT NOT NULL DEFAULT (datetime('now'))
);
CREATE TABLE characters (
  id TEXT PRIMARY KEY, season_id TEXT NOT NULL REFERENCES seasons(id), name TEXT NOT NULL, full_name TEXT, age TEXT,
  description TEXT, primary_language TEXT NOT NULL DEFAULT 'en', metahuman_blueprint_path TEXT,
  created_at TEXT NOT NULL DEFAULT (datetime('now')), updated_at TEXT NOT NULL DEFAULT (datetime('now'))
);
CREATE TABLE scenes (
  id TEXT PRIMARY KEY, episode_id TEXT NOT NULL REFERENCES episodes(id), scene_number INTEGER NOT NULL,
  slug_line TEXT NOT NULL, location_type TEXT NOT NULL, primary_location TEXT NOT NULL, sub_location TEXT,
  time_of_day TEXT NOT NULL, status TEXT NOT NULL DEFAULT 'draft', level_path TEXT, sequence_path TEXT,
  duration_estimate_frames INTEGER, sort_order INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL DEFAULT (datetime('now')), updated_at TEXT NOT NULL DEFAULT (datetime('now'))
);
CREATE TABLE dialog_lines (
  id TEXT PRIMARY KEY, scene_id TEXT NOT NULL REFERENCES scenes(id), character_id TEXT REFERENCES characters(id),
  character_name TEXT NOT NULL, text TEXT NOT NULL, parenthetical TEXT, language TEXT NOT NULL DEFAULT 'en',
  sort_order INTEGER NOT NULL DEFAULT 0, duration_estimate_frames INTEGER
);
CREATE TABLE props (id TEXT PRIMARY KEY, name TEXT NOT NULL, season_id TEXT);
CREATE TABLE scene_props (id TEXT PRIMARY KEY, scene_id TEXT NOT NULL, prop_id TEXT NOT NULL REFERENCES props(id));
CREATE TABLE makeup_specs (id TEXT PRIMARY KEY, name TEXT NOT NULL);
CREATE TABLE character_appearances (
  id TEXT PRIMARY KEY, scene_id TEXT NOT NULL REFERENCES scenes(id),
  character_id TEXT NOT NULL REFERENCES characters(id), costume_item_ids TEXT NOT NULL DEFAULT '[]',
  worn_prop_ids TEXT NOT NULL DEFAULT '[]', makeup_spec_id TEXT REFERENCES makeup_specs(id), notes TEXT,
  status TEXT NOT NULL DEFAULT 'planned',
  created_at TEXT NOT NULL DEFAULT (datetime('now')), updated_at TEXT NOT NULL DEFAULT (datetime('now'))
);
CREATE TABLE cinematic_shots (id TEXT PRIMARY KEY);
CREATE VIRTUAL TABLE search_index USING fts5(
  entity_type UNINDEXED, entity_key UNINDEXED, title, body, tokenize = 'porter unicode61'
);
CREATE TRIGGER dialog_lines_ad AFTER DELETE ON dialog_lines BEGIN
  DELETE FROM search_index WHERE entity_type = 'dialog' AND entity_key = old.id;
END;
CREATE TRIGGER props_ai AFTER INSERT ON props BEGIN
  INSERT INTO search_index (entity_type, entity_key, title, body) VALUES ('prop', new.id, new.name, new.season_id);
END;

INSERT INTO seasons (id, number, title) VALUES ('s1', 1, 'The Salt Road');
INSERT INTO episodes (id, season_id, number, title) VALUES ('e1', 's1', 1, 'Landfall'), ('e2', 's1', 2, 'The Pilot');
INSERT INTO characters (id, season_id, name) VALUES ('c1', 's1', 'Mara');
INSERT INTO scenes (id, episode_id, scene_number, slug_line, location_type, primary_location, time_of_day)
  VALUES ('n1', 'e1', 1, 'EXT. QUAY - DAWN', 'EXT', 'Quay', 'DAWN');
INSERT INTO dialog_lines (id, scene_id, character_id, character_name, text)
  VALUES ('d1', 'n1', 'c1', 'Mara', 'Hold the lantern higher.');
INSERT INTO props (id, name, season_id) VALUES ('p1', 'Lantern', 's1'), ('p2', 'Chart', 's1');
INSERT INTO scene_props VALUES ('sp1', 'n1', 'p1');
INSERT INTO makeup_specs VALUES ('m1', 'Bruise');
INSERT INTO character_appearances (id, scene_id, character_id, makeup_spec_id) VALUES ('a1', 'n1', 'c1', 'm1');
INSERT INTO cinematic_shots VALUES ('x1');
