import type { Database } from 'better-sqlite3';
import { RESCAN_MODEL_UNRECORDED } from '../../../shared/facts/citationReview';
import { IMPORTED_PLACE_PREFIX } from '../../../shared/types/map/places';
import { declaredTable } from './declared';
import { columnsOf, tableExists } from './probes';
import { addMissingColumns } from './tables';

/** A place once lay on one local map at most, and its own row said where. */
export function migrateFrameMembership(raw: Database): void {
  const columns = ['frame_id', 'frame_x', 'frame_y', 'frame_position_source'];
  const present = columnsOf(raw, 'map_places');
  if (present.has('frame_id')) {
    const values = columns.map((column) => (present.has(column) ? column : 'NULL'));
    raw.exec(
      `INSERT OR IGNORE INTO map_place_frames (${columns.join(', ')}, place_id)
       SELECT ${values.join(', ')}, id FROM map_places WHERE frame_id IS NOT NULL`,
    );
  }
  for (const column of columns) if (present.has(column)) raw.exec(`ALTER TABLE map_places DROP COLUMN ${column}`);
}

/** That an imported town was taken off its map once showed only in its being on none. */
export function rememberPlacesTakenOff(raw: Database): void {
  raw.exec(`
    UPDATE map_places SET off_frames = (
      SELECT json_group_array(DISTINCT frame_id) FROM map_place_frames WHERE place_id LIKE '${IMPORTED_PLACE_PREFIX}%')
    WHERE id LIKE '${IMPORTED_PLACE_PREFIX}%' AND id NOT IN (SELECT place_id FROM map_place_frames)`);
}

/** Says of every save that is silent about it who made it and how, as far as its source tells. */
export function migrateRecordSaveProvenance(raw: Database): void {
  if (!tableExists(raw, 'record_saves')) return;
  addMissingColumns(raw, [declaredTable('record_saves')]);
  raw.exec(`
    UPDATE record_saves SET
      who = CASE source WHEN 'tool' THEN 'tool' WHEN 'imported' THEN 'unknown' ELSE 'author' END,
      method = CASE
        WHEN source = 'tool' THEN 'derived'
        WHEN source IN ('imported', 'restored') THEN source
        WHEN act IS NOT NULL THEN 'act'
        ELSE 'writers_room'
      END
    WHERE who IS NULL OR method IS NULL`);
}

/** Before there were verdicts, looking at a claim meant accepting it. */
export function acceptReviewedClaims(raw: Database): void {
  raw.exec("UPDATE citation_review_queue SET verdict = 'accepted' WHERE state = 'reviewed'");
}

/** A claim once held one answer of another model itself, without that model's name. */
export function copyRescanAnswers(raw: Database): void {
  raw
    .prepare(
      `INSERT OR IGNORE INTO citation_rescan_answers (id, row_id, model, provider, claim, at)
       SELECT lower(hex(randomblob(16))), id, ?, coalesce(rescan_provider, ''), rescan_claim, rescan_at
       FROM citation_review_queue WHERE rescan_at IS NOT NULL`,
    )
    .run(RESCAN_MODEL_UNRECORDED);
}

export function migrateVariantDispositionValue(raw: Database): void {
  raw.exec("UPDATE ingestion_runs SET disposition = 'variant' WHERE disposition = 'version'");
}

/**
 * What detection had handed over of a text was once seen from its chapters alone, and a text was taken for the later
 * draft of another when it came from the same file.
 */
export function rememberDetectedChapters(raw: Database): void {
  raw.exec(`
    UPDATE documents SET chapter_starts = found.starts
    FROM (
      SELECT document_id, json_group_array(char_start) AS starts FROM chapters
      WHERE char_start IS NOT NULL AND detection_source <> 'promoted' GROUP BY document_id) found
    WHERE found.document_id = documents.id;
    UPDATE documents SET replaced_by = latest.id
    FROM (
      SELECT id, source_path, max(rowid) AS place FROM documents WHERE chapter_starts <> '[]' GROUP BY source_path) latest
    WHERE latest.source_path = documents.source_path AND latest.place > documents.rowid`);
}
