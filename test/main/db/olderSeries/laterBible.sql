-- Canon has come in, but variants are still versions, candidates can't be blocked and a disclosure has no reader.
CREATE TABLE bible_facts (
  id TEXT PRIMARY KEY,
  subject_kind TEXT NOT NULL CHECK (subject_kind IN ('character', 'location', 'story_arc', 'setup_payoff',
    'chapter_state', 'series_bible', 'role', 'reference', 'draft', 'prop', 'secret', 'scene', 'containment')),
  subject_ref TEXT NOT NULL, field TEXT NOT NULL, asserted_value TEXT NOT NULL DEFAULT '',
  origin TEXT NOT NULL CHECK (origin IN ('authored', 'imported', 'revealed', 'inferred')),
  confidence TEXT NOT NULL DEFAULT 'medium' CHECK (confidence IN ('high', 'medium', 'low')),
  reasoning TEXT NOT NULL DEFAULT '', ratified INTEGER NOT NULL DEFAULT 0, in_canon INTEGER NOT NULL DEFAULT 1,
  canon_set_at TEXT, canon_set_by TEXT,
  created_at TEXT NOT NULL DEFAULT (datetime('now')), updated_at TEXT NOT NULL DEFAULT (datetime('now')),
  UNIQUE (subject_kind, subject_ref, field)
);
CREATE TABLE fact_disclosures (
  id TEXT PRIMARY KEY, fact_id TEXT NOT NULL REFERENCES bible_facts(id) ON DELETE CASCADE,
  knower_kind TEXT NOT NULL, knower_ref TEXT NOT NULL DEFAULT '',
  event_kind TEXT NOT NULL CHECK (event_kind IN ('exposed', 'recognized')),
  position_rung TEXT NOT NULL CHECK (position_rung IN ('chapter', 'document', 'authored')),
  position_ref TEXT NOT NULL DEFAULT '', position_offset INTEGER,
  source TEXT NOT NULL CHECK (source IN ('derived', 'authored')), note TEXT NOT NULL DEFAULT '',
  asserted_by TEXT NOT NULL,
  created_at TEXT NOT NULL DEFAULT (datetime('now')), updated_at TEXT NOT NULL DEFAULT (datetime('now'))
);
CREATE UNIQUE INDEX idx_fact_disclosures_row ON fact_disclosures(fact_id, knower_kind, knower_ref, event_kind);
CREATE TABLE entity_version_reasons (
  kind TEXT NOT NULL, ref TEXT NOT NULL, reason TEXT NOT NULL, recorded_by TEXT NOT NULL,
  created_at TEXT NOT NULL DEFAULT (datetime('now')), updated_at TEXT NOT NULL DEFAULT (datetime('now')),
  PRIMARY KEY (kind, ref)
);
CREATE TABLE version_mints (
  source_event_id TEXT PRIMARY KEY, mint_id TEXT NOT NULL, version_event_id TEXT NOT NULL,
  minted_json TEXT NOT NULL DEFAULT '[]', in_canon INTEGER NOT NULL DEFAULT 0, canon_why TEXT NOT NULL DEFAULT '',
  label TEXT NOT NULL DEFAULT '', actor TEXT NOT NULL,
  created_at TEXT NOT NULL DEFAULT (datetime('now')), updated_at TEXT NOT NULL DEFAULT (datetime('now'))
);
CREATE TABLE character_variants (ref_a TEXT NOT NULL, ref_b TEXT NOT NULL, linked_by TEXT NOT NULL);
CREATE TABLE containment_edges (
  id TEXT PRIMARY KEY, child_kind TEXT NOT NULL, child_ref TEXT NOT NULL, parent_kind TEXT NOT NULL,
  parent_ref TEXT NOT NULL, relation TEXT NOT NULL DEFAULT 'within', source TEXT NOT NULL,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  UNIQUE (child_kind, child_ref, parent_kind, parent_ref)
);
CREATE TABLE documents (
  id TEXT PRIMARY KEY, title TEXT NOT NULL, source_path TEXT, kind TEXT NOT NULL DEFAULT 'file', content TEXT NOT NULL,
  content_hash TEXT NOT NULL UNIQUE, byte_size INTEGER NOT NULL DEFAULT 0, codepoint_length INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL DEFAULT (datetime('now'))
);
CREATE TABLE ingestion_chunks (
  id TEXT PRIMARY KEY, document_id TEXT NOT NULL REFERENCES documents(id), ordinal INTEGER NOT NULL,
  char_start INTEGER NOT NULL, char_end INTEGER NOT NULL, text TEXT NOT NULL, chunk_hash TEXT NOT NULL,
  token_estimate INTEGER NOT NULL DEFAULT 0, segment_kind TEXT NOT NULL DEFAULT 'prose',
  header_path TEXT NOT NULL DEFAULT '', created_at TEXT NOT NULL DEFAULT (datetime('now')),
  UNIQUE (document_id, ordinal)
);
CREATE TABLE ingestion_candidates (
  id TEXT PRIMARY KEY, document_id TEXT REFERENCES documents(id), source_chunk_id TEXT REFERENCES ingestion_chunks(id),
  candidate_type TEXT NOT NULL, title TEXT NOT NULL DEFAULT '', payload TEXT NOT NULL DEFAULT '{}',
  quality_grade TEXT NOT NULL DEFAULT 'medium' CHECK (quality_grade IN ('high','medium','low','unrelated')),
  relevance_grade TEXT NOT NULL DEFAULT 'medium' CHECK (relevance_grade IN ('high','medium','low','unrelated')),
  status TEXT NOT NULL DEFAULT 'pending'
    CHECK (status IN ('pending','approved','rejected','likely-unrelated','superseded')),
  rationale TEXT NOT NULL DEFAULT '', promoted_at TEXT,
  created_at TEXT NOT NULL DEFAULT (datetime('now')), updated_at TEXT NOT NULL DEFAULT (datetime('now'))
);
ALTER TABLE ingestion_candidates ADD COLUMN field_provenance TEXT NOT NULL DEFAULT '[]';
ALTER TABLE ingestion_candidates ADD COLUMN run_id TEXT;
CREATE TABLE ingestion_runs (
  id TEXT PRIMARY KEY, document_id TEXT, kind TEXT NOT NULL, hand TEXT NOT NULL DEFAULT '',
  material_kind TEXT NOT NULL DEFAULT '', disposition TEXT NOT NULL DEFAULT '', provider TEXT NOT NULL DEFAULT '',
  models_used TEXT NOT NULL DEFAULT '[]', state TEXT NOT NULL DEFAULT 'running', started_at TEXT NOT NULL,
  finished_at TEXT, error TEXT, log_path TEXT NOT NULL DEFAULT '', chunks INTEGER NOT NULL DEFAULT 0,
  candidates_created INTEGER NOT NULL DEFAULT 0, created_at TEXT NOT NULL DEFAULT (datetime('now'))
);

INSERT INTO bible_facts (id, subject_kind, subject_ref, field, origin, in_canon, canon_set_at, canon_set_by) VALUES
  ('f1', 'prop', 'Chart', 'origin', 'revealed', 0, '2025-03-01', 'human'),
  ('f2', 'character', 'Mara', 'age', 'revealed', 1, NULL, NULL);
INSERT INTO fact_disclosures (id, fact_id, knower_kind, event_kind, position_rung, source, asserted_by)
  VALUES ('d1', 'f1', 'audience', 'exposed', 'authored', 'authored', 'human');
INSERT INTO entity_version_reasons (kind, ref, reason, recorded_by) VALUES ('character', 'Mara', 'She drowned.', 'human');
INSERT INTO version_mints (source_event_id, mint_id, version_event_id, actor) VALUES ('ev1', 'm1', 'ev2', 'tool');
INSERT INTO character_variants VALUES ('Mara', 'Mara (drowned)', 'human');
INSERT INTO containment_edges (id, child_kind, child_ref, parent_kind, parent_ref, source)
  VALUES ('cont:1', 'prop', 'Chart', 'frame', 'Mermaid', 'human');
INSERT INTO documents (id, title, content, content_hash) VALUES ('doc', 'Notes', 'Salt and lanterns.', 'h');
INSERT INTO ingestion_chunks (id, document_id, ordinal, char_start, char_end, text, chunk_hash)
  VALUES ('ch', 'doc', 0, 0, 18, 'Salt and lanterns.', 'h');
INSERT INTO ingestion_candidates (id, document_id, source_chunk_id, candidate_type, status, promoted_at, field_provenance, run_id)
  VALUES ('ca', 'doc', 'ch', 'prop', 'approved', '2025-03-02', '[{"field":"origin"}]', 'run');
INSERT INTO ingestion_runs (id, kind, disposition, started_at) VALUES ('run', 'ingest', 'version', '2025-03-01');
