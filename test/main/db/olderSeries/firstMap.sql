-- A place lay on one local map at most, and every list of kinds was closed.
CREATE TABLE map_places (
  id TEXT PRIMARY KEY, name TEXT NOT NULL UNIQUE,
  place_kind TEXT NOT NULL CHECK (place_kind IN ('region', 'settlement', 'landmark', 'feature', 'other')),
  lat REAL, lon REAL, uncertain INTEGER NOT NULL DEFAULT 0,
  position_source TEXT NOT NULL CHECK (position_source IN ('derived', 'anchored', 'manual', 'imported')),
  description TEXT NOT NULL DEFAULT '',
  created_at TEXT NOT NULL DEFAULT (datetime('now')), updated_at TEXT NOT NULL DEFAULT (datetime('now')),
  frame_id TEXT, frame_x REAL, frame_y REAL
);
CREATE TABLE place_relations (
  id TEXT PRIMARY KEY, from_ref TEXT NOT NULL, to_ref TEXT NOT NULL,
  relation_kind TEXT NOT NULL CHECK (relation_kind IN ('near', 'within', 'direction', 'distance')),
  bearing TEXT, distance_label TEXT, created_at TEXT NOT NULL DEFAULT (datetime('now')),
  UNIQUE (from_ref, to_ref, relation_kind)
);
CREATE TABLE map_frames (
  id TEXT PRIMARY KEY, name TEXT NOT NULL,
  frame_kind TEXT NOT NULL CHECK (frame_kind IN ('region', 'town', 'battlemap', 'vessel')),
  parent_frame_id TEXT, anchor_tx REAL NOT NULL DEFAULT 0, anchor_ty REAL NOT NULL DEFAULT 0,
  anchor_scale REAL NOT NULL DEFAULT 1, anchor_rotation_deg REAL NOT NULL DEFAULT 0, root_lat REAL, root_lon REAL,
  created_at TEXT NOT NULL DEFAULT (datetime('now')), updated_at TEXT NOT NULL DEFAULT (datetime('now'))
);
CREATE TABLE story_events (
  id TEXT PRIMARY KEY, seq_index REAL NOT NULL, title TEXT NOT NULL DEFAULT '', description TEXT NOT NULL DEFAULT '',
  time_anchor TEXT, anchor_kind TEXT CHECK (anchor_kind IN ('absolute_date', 'relative_label')), duration TEXT,
  uncertain INTEGER NOT NULL DEFAULT 0, occurred_kind TEXT, occurred_ref TEXT, reveal_chapter INTEGER,
  created_at TEXT NOT NULL DEFAULT (datetime('now')), updated_at TEXT NOT NULL DEFAULT (datetime('now'))
);
CREATE TABLE graph_layout (
  node_id TEXT PRIMARY KEY, x REAL NOT NULL, y REAL NOT NULL, updated_at TEXT NOT NULL DEFAULT (datetime('now'))
);
CREATE VIRTUAL TABLE search_index USING fts5(
  entity_type UNINDEXED, entity_key UNINDEXED, title, body, tokenize = 'porter unicode61'
);
CREATE TRIGGER place_relations_ai AFTER INSERT ON place_relations BEGIN
  INSERT INTO search_index (entity_type, entity_key, title, body)
  SELECT 'location', name, name, description FROM map_places WHERE name IN (new.from_ref, new.to_ref);
END;

INSERT INTO map_places (id, name, place_kind, lat, lon, position_source, frame_id, frame_x, frame_y) VALUES
  ('p1', 'Quay', 'landmark', 54.5, 18.5, 'manual', 'm1', 3, 4), ('p2', 'Salt Isle', 'region', NULL, NULL, 'derived', NULL, NULL, NULL);
INSERT INTO place_relations (id, from_ref, to_ref, relation_kind) VALUES ('r1', 'Quay', 'Salt Isle', 'near');
INSERT INTO map_frames (id, name, frame_kind) VALUES ('m1', 'Harbour', 'town');
INSERT INTO story_events (id, seq_index, title) VALUES ('authored:b', 10, 'Storm'), ('authored:a', 10, 'Landfall');
INSERT INTO graph_layout VALUES
  ('Character:Mara', 1, 2, '2025-01-01'), ('Character:Otto', 3, 4, '2025-01-02'), ('Character:Ines', 5, 6, '2025-01-02');
