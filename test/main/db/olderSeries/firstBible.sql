-- The first story bible: nine kinds of subject, two kinds of citation, ties without meaning, saves without an author.
CREATE TABLE character_profiles (
  name TEXT PRIMARY KEY,
  full_name TEXT NOT NULL DEFAULT '', age TEXT NOT NULL DEFAULT '', role TEXT NOT NULL DEFAULT '',
  occupation TEXT NOT NULL DEFAULT '', build TEXT NOT NULL DEFAULT '', distinctive_features TEXT NOT NULL DEFAULT '',
  movement_style TEXT NOT NULL DEFAULT '', wardrobe_tendency TEXT NOT NULL DEFAULT '',
  core_motivation TEXT NOT NULL DEFAULT '', greatest_fear TEXT NOT NULL DEFAULT '',
  fatal_flaw TEXT NOT NULL DEFAULT '', moral_code TEXT NOT NULL DEFAULT '',
  defense_mechanisms TEXT NOT NULL DEFAULT '', vocabulary_level TEXT NOT NULL DEFAULT '',
  humor_style TEXT NOT NULL DEFAULT '', stress_response TEXT NOT NULL DEFAULT '',
  primary_language TEXT NOT NULL DEFAULT '', psychology TEXT NOT NULL DEFAULT '',
  arc_start_state TEXT NOT NULL DEFAULT '', arc_growth_direction TEXT NOT NULL DEFAULT '',
  arc_end_state TEXT NOT NULL DEFAULT '', current_status TEXT NOT NULL DEFAULT '', secrets TEXT NOT NULL DEFAULT '',
  running_threads TEXT NOT NULL DEFAULT '', speech_patterns TEXT NOT NULL DEFAULT '[]',
  verbal_tics TEXT NOT NULL DEFAULT '[]', sample_lines TEXT NOT NULL DEFAULT '[]',
  additional_languages TEXT NOT NULL DEFAULT '[]',
  created_at TEXT NOT NULL DEFAULT (datetime('now')), updated_at TEXT NOT NULL DEFAULT (datetime('now'))
);
CREATE TABLE chapter_states (
  chapter_number INTEGER PRIMARY KEY, character_states TEXT NOT NULL DEFAULT '{}',
  open_questions TEXT NOT NULL DEFAULT '[]', immediate_consequences TEXT NOT NULL DEFAULT '[]',
  created_at TEXT NOT NULL DEFAULT (datetime('now')), updated_at TEXT NOT NULL DEFAULT (datetime('now'))
);
CREATE VIRTUAL TABLE search_index USING fts5(
  entity_type UNINDEXED, entity_key UNINDEXED, title, body, tokenize = 'porter unicode61'
);
CREATE TABLE character_relationships (
  from_ref TEXT NOT NULL, to_ref TEXT NOT NULL, rel_type TEXT NOT NULL,
  relation TEXT NOT NULL DEFAULT '', since TEXT NOT NULL DEFAULT '', history TEXT NOT NULL DEFAULT '',
  dynamic TEXT NOT NULL DEFAULT '', speaks_to_them TEXT NOT NULL DEFAULT '', reason TEXT NOT NULL DEFAULT '',
  created_at TEXT NOT NULL DEFAULT (datetime('now')), updated_at TEXT NOT NULL DEFAULT (datetime('now')),
  PRIMARY KEY (from_ref, to_ref, rel_type)
);
CREATE TABLE relationship_types (
  type TEXT PRIMARY KEY, label TEXT NOT NULL, builtin INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL DEFAULT (datetime('now')), updated_at TEXT NOT NULL DEFAULT (datetime('now'))
);
CREATE TABLE bible_facts (
  id TEXT PRIMARY KEY,
  subject_kind TEXT NOT NULL CHECK (subject_kind IN ('character', 'location', 'story_arc', 'setup_payoff',
    'chapter_state', 'series_bible', 'role', 'reference', 'draft', 'relationship')),
  subject_ref TEXT NOT NULL, field TEXT NOT NULL, asserted_value TEXT NOT NULL DEFAULT '',
  origin TEXT NOT NULL CHECK (origin IN ('authored', 'imported', 'revealed', 'inferred')),
  confidence TEXT NOT NULL DEFAULT 'medium' CHECK (confidence IN ('high', 'medium', 'low')),
  reasoning TEXT NOT NULL DEFAULT '', ratified INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL DEFAULT (datetime('now')), updated_at TEXT NOT NULL DEFAULT (datetime('now')),
  UNIQUE (subject_kind, subject_ref, field)
);
CREATE INDEX idx_bible_facts_subject ON bible_facts(subject_kind, subject_ref);
CREATE TABLE bible_fact_evidence (
  id TEXT PRIMARY KEY, fact_id TEXT NOT NULL REFERENCES bible_facts(id) ON DELETE CASCADE,
  document_id TEXT, chunk_id TEXT, candidate_id TEXT, quote TEXT NOT NULL DEFAULT '',
  char_start INTEGER, char_end INTEGER,
  locator TEXT NOT NULL DEFAULT 'exact' CHECK (locator IN ('exact', 'chunk')),
  created_at TEXT NOT NULL DEFAULT (datetime('now'))
);
CREATE TABLE superseded_records (
  id TEXT PRIMARY KEY, subject_kind TEXT NOT NULL CHECK (subject_kind IN ('character', 'location')),
  subject_ref TEXT NOT NULL, field TEXT NOT NULL, superseded_value TEXT NOT NULL DEFAULT '',
  origin TEXT CHECK (origin IS NULL OR origin IN ('authored', 'imported', 'revealed', 'inferred')),
  confidence TEXT CHECK (confidence IS NULL OR confidence IN ('high', 'medium', 'low')),
  reasoning TEXT, ratified INTEGER, in_canon INTEGER, source_fact_id TEXT,
  superseded_at TEXT NOT NULL DEFAULT (datetime('now')),
  superseded_by TEXT NOT NULL CHECK (superseded_by IN ('human', 'tool')),
  created_at TEXT NOT NULL DEFAULT (datetime('now'))
);
CREATE TABLE superseded_record_evidence (
  id TEXT PRIMARY KEY, record_id TEXT NOT NULL REFERENCES superseded_records(id) ON DELETE CASCADE,
  document_id TEXT, chunk_id TEXT, candidate_id TEXT, quote TEXT NOT NULL DEFAULT '',
  char_start INTEGER, char_end INTEGER,
  locator TEXT NOT NULL DEFAULT 'exact' CHECK (locator IN ('exact', 'chunk', 'context')),
  created_at TEXT NOT NULL DEFAULT (datetime('now'))
);
CREATE TABLE record_saves (
  id TEXT PRIMARY KEY, subject_kind TEXT NOT NULL, subject_ref TEXT NOT NULL, snapshot TEXT NOT NULL,
  changed_fields TEXT NOT NULL DEFAULT '[]',
  source TEXT NOT NULL CHECK (source IN ('yours', 'imported', 'tool', 'restored')),
  saved_at TEXT NOT NULL, created_at TEXT NOT NULL DEFAULT (datetime('now'))
);
CREATE TABLE citation_review_queue (
  id TEXT PRIMARY KEY, claim_key TEXT NOT NULL UNIQUE, evidence_id TEXT, fact_id TEXT, subject_kind TEXT NOT NULL,
  subject_ref TEXT NOT NULL, field TEXT NOT NULL, candidate_id TEXT, document_id TEXT, chunk_id TEXT,
  claim TEXT NOT NULL, char_start INTEGER, char_end INTEGER, state TEXT NOT NULL DEFAULT 'open',
  rescan_claim TEXT, rescan_provider TEXT, rescan_at TEXT, resolved_char_start INTEGER, resolved_char_end INTEGER,
  created_at TEXT NOT NULL DEFAULT (datetime('now')), updated_at TEXT NOT NULL DEFAULT (datetime('now'))
);

INSERT INTO character_profiles (name, role, occupation) VALUES ('Mara', 'protagonist', 'smuggler'), ('Otto', '', '');
-- Made by a version that had aliases already, so it names a column that this file lacks.
CREATE TRIGGER character_profiles_ai AFTER INSERT ON character_profiles BEGIN
  INSERT INTO search_index (entity_type, entity_key, title, body)
  VALUES ('character_profile', new.name, new.name, new.aliases || ' ' || new.full_name);
END;
INSERT INTO chapter_states (chapter_number, open_questions) VALUES (7, '["Who lit the lantern?"]');
INSERT INTO search_index VALUES ('chapter_state', 7, 'Chapter 7', '{} ["Who lit the lantern?"] []');
INSERT INTO relationship_types (type, label, builtin) VALUES ('FAMILY_OF', 'Family', 1), ('SAILED_WITH', 'Shipmate', 0);
INSERT INTO character_relationships (from_ref, to_ref, rel_type, relation) VALUES
  ('Mara', 'Otto', 'FAMILY_OF', 'brother'),
  ('Otto', 'Ines', 'FAMILY_OF', 'cousin'),
  ('Otto', 'Ines', 'RELATIVE_OF', 'second cousin'),
  ('Ines', 'Mara', 'OWES', '');
INSERT INTO bible_facts (id, subject_kind, subject_ref, field, asserted_value, origin) VALUES
  ('f1', 'character', 'Mara', 'occupation', 'smuggler', 'revealed'),
  ('f2', 'relationship', 'Mara|Otto|FAMILY_OF', 'relation', 'brother', 'revealed'),
  ('f3', 'relationship', 'Otto|Ines|FAMILY_OF', 'relation', 'cousin', 'revealed'),
  ('f4', 'relationship', 'Otto|Ines|RELATIVE_OF', 'relation', 'second cousin', 'revealed'),
  ('f5', 'relationship', 'Ines|Mara|familyXof', 'relation', 'not that type', 'revealed');
INSERT INTO bible_fact_evidence (id, fact_id, quote) VALUES
  ('q1', 'f1', 'She ran salt.'), ('q2', 'f2', 'her brother'), ('q3', 'f3', 'his cousin'), ('q4', 'f1', 'salt again');
INSERT INTO superseded_records (id, subject_kind, subject_ref, field, superseded_value, superseded_by)
  VALUES ('r1', 'character', 'Mara', 'occupation', 'pilot', 'human');
INSERT INTO superseded_record_evidence (id, record_id, quote) VALUES ('re1', 'r1', 'Mara took the helm.');
INSERT INTO record_saves (id, subject_kind, subject_ref, snapshot, source, saved_at) VALUES
  ('v1', 'character', 'Mara', '{}', 'imported', '2025-01-01'), ('v2', 'character', 'Mara', '{}', 'tool', '2025-01-02'),
  ('v3', 'character', 'Mara', '{}', 'yours', '2025-01-03'), ('v4', 'character', 'Mara', '{}', 'restored', '2025-01-04');
INSERT INTO citation_review_queue (id, claim_key, subject_kind, subject_ref, field, claim, state, rescan_claim, rescan_at)
  VALUES ('k1', 'k1', 'character', 'Mara', 'age', 'Thirty, maybe.', 'reviewed', 'thirty', '2025-02-01'),
         ('k2', 'k2', 'character', 'Mara', 'build', 'Tall.', 'open', NULL, NULL);
