import { groupBy } from '../../../../shared/common/groupBy';
import type { Steps } from '../../../../shared/common/steps';
import type { CitedFact } from '../../../../shared/disclosure/assembly';
import { findNames } from '../../../../shared/disclosure/namesInText';
import { getRawDatabase, type RawDatabase } from '../../database';
import { perConnection } from '../../perConnection';
import { CITES_NOTHING } from '../../tables/checks';

interface Citation {
  subjectRef: string;
  id: string;
  documentId: string | null;
  charStart: number | null;
}

// Plain SQL: the graph as of a chapter reads every fact of the series through it.
const citationsOfSubjects = perConnection((raw: RawDatabase) =>
  raw.prepare<[string, string], Citation>(
    `SELECT fact.subject_ref AS subjectRef, fact.id, document_id AS documentId, char_start AS charStart
     FROM bible_facts AS fact LEFT JOIN bible_fact_evidence ON fact_id = fact.id AND NOT ${CITES_NOTHING}
     WHERE subject_kind = ? AND subject_ref IN (SELECT value FROM json_each(?))
     ORDER BY subject_ref, field`,
  ),
);

/** The facts of each subject by their fields, with where they are cited and nothing of what they say. */
export function listCitedFacts(kind: string, refs: readonly string[]): Map<string, CitedFact[]> {
  const citations = citationsOfSubjects(getRawDatabase()).all(kind, JSON.stringify(refs));
  return new Map(
    Array.from(
      groupBy(citations, ({ subjectRef }) => subjectRef),
      ([ref, ofSubject]) => [
        ref,
        Array.from(
          groupBy(ofSubject, ({ id }) => id),
          ([id, evidence]) => ({ id, evidence }),
        ),
      ],
    ),
  );
}

const citationsOfFacts = perConnection((raw: RawDatabase) =>
  raw.prepare<[string], Omit<Citation, 'subjectRef'>>(
    `SELECT fact_id AS id, document_id AS documentId, char_start AS charStart FROM bible_fact_evidence
     WHERE fact_id IN (SELECT value FROM json_each(?)) AND NOT ${CITES_NOTHING}`,
  ),
);

/** The same for some facts, be they cited or not. */
export function listCitationsOf(factIds: readonly string[]): CitedFact[] {
  const citations = groupBy(citationsOfFacts(getRawDatabase()).all(JSON.stringify(factIds)), ({ id }) => id);
  return factIds.map((id) => ({ id, evidence: citations.get(id) ?? [] }));
}

/** The first place of a text that has it. */
export interface Mention {
  ref: string;
  documentId: string;
  charStart: number;
}

const firstCitations = perConnection((raw: RawDatabase) =>
  raw.prepare<[string, string], Mention>(
    `SELECT subject_ref AS ref, document_id AS documentId, min(char_start) AS charStart
     FROM bible_facts AS fact JOIN bible_fact_evidence ON fact_id = fact.id AND NOT ${CITES_NOTHING}
     WHERE subject_kind = ? AND subject_ref IN (SELECT value FROM json_each(?)) AND char_start IS NOT NULL
     GROUP BY subject_ref, document_id`,
  ),
);

/** Where each text is first quoted for each of these subjects. */
export const listFirstCitations = (kind: string, refs: readonly string[]): Mention[] =>
  firstCitations(getRawDatabase()).all(kind, JSON.stringify(refs));

const chapterTexts = perConnection((raw: RawDatabase) =>
  raw.prepare<[], string>('SELECT DISTINCT document_id FROM chapters WHERE document_id IS NOT NULL').pluck(),
);
const contentOf = perConnection((raw: RawDatabase) =>
  raw.prepare<[string], string | null>('SELECT content FROM documents WHERE id = ?').pluck(),
);

/** By text and name; null where the text doesn't have it. A stored text never changes. */
const knownMentions = perConnection((_: RawDatabase) => new Map<string, Map<string, number | null>>());

/** Where each chapter's text first has each of these names. A text is read once for all that weren't asked for before. */
export function* listFirstMentions(names: readonly string[]): Steps<Mention[]> {
  const mentions: Mention[] = [];
  if (names.length === 0) return mentions;
  for (const documentId of chapterTexts(getRawDatabase()).all()) {
    const known = knownMentions(getRawDatabase()).get(documentId) ?? new Map<string, number | null>();
    knownMentions(getRawDatabase()).set(documentId, known);
    const unknown = names.filter((name) => !known.has(name));
    if (unknown.length > 0) {
      const found = yield* findNames(contentOf(getRawDatabase()).get(documentId) ?? '', unknown);
      for (const name of unknown) known.set(name, found.get(name) ?? null);
    }
    for (const ref of names) {
      const charStart = known.get(ref) ?? null;
      if (charStart !== null) mentions.push({ ref, documentId, charStart });
    }
    yield;
  }
  return mentions;
}

const formerCitations = perConnection((raw: RawDatabase) =>
  raw.prepare<[string, string], Omit<Citation, 'subjectRef' | 'id'>>(
    `SELECT documentId, charStart FROM (
       SELECT value ->> 'document_id' AS documentId, value ->> 'char_start' AS charStart, value ->> 'locator' AS locator
       FROM json_each((
         SELECT body -> 'citations' FROM fact_history WHERE fact_id = ? AND body ->> '$.fact.asserted_value' = ?
         ORDER BY rowid DESC LIMIT 1
       ))
     ) WHERE NOT ${CITES_NOTHING}`,
  ),
);

/** What was cited for a value that a record still shows, though another text's proposal has the place of its fact. */
export const listFormerCitations = (values: readonly { id: string; value: string }[]): CitedFact[] =>
  values.map(({ id, value }) => ({ id, evidence: formerCitations(getRawDatabase()).all(id, value) }));
