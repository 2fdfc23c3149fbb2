import { asList, parseJson } from '../../../../../shared/common/unknownValues';
import type { RawDatabase } from '../../../../db/database';
import { findAnswerObject } from '../../../../services/ingestion/packets/readingPacket/answer';
import { buildExtraction } from '../../../../services/lanes/extraction';

const CANDIDATES_OF_RICHEST_CHUNK = `SELECT candidate_type, title, payload, quality_grade, relevance_grade, rationale,
    field_provenance AS fields
  FROM ingestion_candidates WHERE source_chunk_id = (
    SELECT source_chunk_id FROM ingestion_candidates
    WHERE source_chunk_id IS NOT NULL AND field_provenance NOT IN ('', '[]')
    GROUP BY source_chunk_id HAVING count(*) >= 3 ORDER BY count(*) DESC LIMIT 1)`;

const asPastedReply = (items: object[]): string =>
  [
    'Here is the reading you asked for.',
    '',
    '```json',
    JSON.stringify({ P1: { items, confidence: 'high' } }, null, 2),
    '```',
    'Let me know if you need more.',
  ].join('\n');

const countFields = (items: { fields?: unknown[] }[]): number => items.flatMap(({ fields = [] }) => fields).length;
const titlesOf = (items: { title: string }[]): string => items.map(({ title }) => title).join('|');

/** Whether real candidates come back unchanged from a pasted answer. Null when no chunk has enough cited ones. */
export function tryRoundTrip(raw: RawDatabase, series: string) {
  const before = raw
    .prepare<[], { title: string; payload: string; fields: string | null }>(CANDIDATES_OF_RICHEST_CHUNK)
    .all()
    .map((row) => ({ ...row, payload: JSON.parse(row.payload), fields: asList(parseJson(row.fields ?? '')) }));
  if (before.length === 0) return null;
  const after = buildExtraction('P1', findAnswerObject(asPastedReply(before))?.P1, false).items;
  return {
    series,
    itemsIn: before.length,
    itemsOut: after.length,
    fieldsIn: countFields(before),
    fieldsOut: countFields(after),
    titlesEqual: titlesOf(before) === titlesOf(after),
    payloadsEqual: after.every(({ payload }, at) => JSON.stringify(payload) === JSON.stringify(before[at]?.payload)),
  };
}
