import type { Provenance } from '../../../../shared/types/facts/bible';
import { getRawDatabase, hasSeries, type RawDatabase } from '../../database';
import { perConnection } from '../../perConnection';

/** Who wrote the text that a record was read from, as far as the author was asked. */

const KINDS_OF_TEXT = ['notes', 'reference_tables', 'chapter_draft'];

/** How a read of such material is named in a History. */
const methodOfMaterial = (kind: string | null): string => {
  if (kind === 'prose') return 'manuscript';
  return kind && KINDS_OF_TEXT.includes(kind) ? kind : 'imported';
};

/** What is known of the text behind a candidate. */
interface ReadingRow {
  /** Whose text it is, as the run was told: "author" or "ai". */
  runHand: string | null;
  runMaterialKind: string | null;
  documentKind: string | null;
  documentWho: string | null;
  documentWhoName: string | null;
}

function provenanceOfRow(row: ReadingRow): Provenance {
  const method = methodOfMaterial(row.runMaterialKind || row.documentKind);
  const by = (who: Provenance['who'], whoName: string | null = null): Provenance => ({ who, whoName, method });
  const { documentWho, documentWhoName, runHand } = row;
  if (documentWho === 'author') return by('author');
  if (documentWho === 'person' || documentWho === 'llm') return by(documentWho, documentWhoName);
  if (documentWho === 'unknown') return by('unknown');
  if (runHand === 'author') return by('author');
  return by(runHand === 'ai' ? 'llm' : 'unknown');
}

const readingOf = perConnection((raw: RawDatabase) =>
  raw.prepare(
    `SELECT run.hand AS runHand, run.material_kind AS runMaterialKind, document.kind AS documentKind,
       document.who AS documentWho, document.who_name AS documentWhoName
     FROM ingestion_candidates AS candidate
     LEFT JOIN ingestion_runs AS run ON run.id = candidate.run_id
     LEFT JOIN documents AS document ON document.id = coalesce(candidate.document_id, run.document_id)
     WHERE candidate.id = ?`,
  ),
);

/** A series file that was never read into may lack these tables, and a save must not fail for it. */
function whereKnown<T>(query: (raw: RawDatabase) => T | null): T | null {
  if (!hasSeries()) return null;
  try {
    return query(getRawDatabase());
  } catch {
    return null;
  }
}

export const provenanceOfCandidate = (candidateId: string): Provenance | null =>
  whereKnown((raw) => {
    const reading = readingOf(raw).get(candidateId) as ReadingRow | undefined;
    return reading ? provenanceOfRow(reading) : null;
  });

const firstCandidate = perConnection((raw: RawDatabase) => ({
  promoted: raw
    .prepare(
      `SELECT id FROM ingestion_candidates
       WHERE candidate_type = @kind AND title = @ref AND promoted_at IS NOT NULL
         AND id NOT IN (SELECT value FROM json_each(@excluding))
       ORDER BY promoted_at, rowid LIMIT 1`,
    )
    .pluck(),
  cited: raw
    .prepare(
      `SELECT evidence.candidate_id FROM bible_facts AS fact
       JOIN bible_fact_evidence AS evidence ON evidence.fact_id = fact.id
       WHERE fact.subject_kind = @kind AND fact.subject_ref = @ref AND evidence.candidate_id IS NOT NULL
         AND evidence.candidate_id NOT IN (SELECT value FROM json_each(@excluding))
       ORDER BY evidence.rowid LIMIT 1`,
    )
    .pluck(),
}));

/** The text from which a record first came; null when none is known. */
export const provenanceOfFirstText = (kind: string, ref: string, excluding: Iterable<string> = []): Provenance | null =>
  whereKnown((raw) => {
    const subject = { kind, ref, excluding: JSON.stringify([...excluding]) };
    const { promoted, cited } = firstCandidate(raw);
    const candidate = (promoted.get(subject) ?? cited.get(subject)) as string | undefined;
    return candidate === undefined ? null : provenanceOfCandidate(candidate);
  });
