import { citedAtOf, citedRangeOf, type SceneSpan } from '../../../../shared/identity/citedRanges';
import type { CitedRange } from '../../../../shared/types/identity/identityActs';
import { getRawDatabase } from '../../database';

/** What the ranges are read from, and who writes it. */
export const CITED_AT_INPUTS = [
  {
    table: 'bible_fact_evidence',
    columns: ['document_id', 'char_start'],
    writer: "the promotion path, from the extractor's citation (18-05)",
  },
  {
    table: 'scene_profiles',
    columns: ['document_id', 'char_start', 'char_end'],
    writer: 'the promotion path (scene profiles carry their own codepoint range)',
  },
  {
    table: 'story_events',
    columns: ['occurred_kind', 'occurred_ref'],
    writer: "deriveTimeline (occurred_kind='scene', occurred_ref = the scene name)",
  },
] as const;

function readIfThere<Row>(query: string, ...values: string[]): Row[] {
  try {
    return getRawDatabase()
      .prepare<string[], Row>(query)
      .all(...values);
  } catch {
    // Reports read copies of older series as they are, and one without these columns has nothing to place.
    return [];
  }
}

export const readSceneSpans = (): SceneSpan[] =>
  readIfThere<SceneSpan>(
    `SELECT scene.document_id AS documentId, scene.char_start AS charStart, scene.char_end AS charEnd,
       event.id AS eventId, event.seq_index AS seqIndex, scene.name AS sceneName
     FROM scene_profiles AS scene
     JOIN story_events AS event ON event.occurred_kind = 'scene' AND event.occurred_ref = scene.name
     WHERE scene.document_id IS NOT NULL`,
  ).filter(({ charStart, charEnd }) => Number.isFinite(charStart) && Number.isFinite(charEnd) && charEnd >= charStart);

/** The range of one name; whoever asks for many reads the spans once. */
export function readCitedAt(subjectKind: string, ref: string, spans: readonly SceneSpan[]): CitedRange {
  const citations = readIfThere<{ documentId: string | null; charStart: number; charEnd: number | null }>(
    `SELECT cited.document_id AS documentId, cited.char_start AS charStart, cited.char_end AS charEnd
     FROM bible_facts AS fact JOIN bible_fact_evidence AS cited ON cited.fact_id = fact.id
     WHERE fact.subject_kind = ? AND fact.subject_ref = ? AND cited.char_start IS NOT NULL`,
    subjectKind,
    ref,
  );
  const hits = citations.flatMap((cited) => citedAtOf(spans, cited.documentId, cited.charStart, cited.charEnd) ?? []);
  return citedRangeOf(ref, hits, citations.length - hits.length);
}

export function citedAtFor(
  subjectKind: string,
  keep: string,
  absorb: string,
): { keep: CitedRange; absorb: CitedRange } {
  const spans = readSceneSpans();
  return { keep: readCitedAt(subjectKind, keep, spans), absorb: readCitedAt(subjectKind, absorb, spans) };
}
