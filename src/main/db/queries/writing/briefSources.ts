import { and, asc, eq, gte, inArray, lt, sql } from 'drizzle-orm';
import { BRIEF_KIND_ORDER, type BriefCastKind } from '../../../../shared/types/writing/brief';
import { getDatabase, schema } from '../../database';
import { idsIn } from '../common/idLists';

/** What a brief reads for many chapters or many subjects at once. */

const { bibleFactEvidence, bibleFacts, chapters, identityMerges, sceneProfiles } = schema;

export interface ChapterSpan {
  id: string;
  documentId: string | null;
  charStart: number | null;
  charEnd: number | null;
}

export const chapterSpans = (chapterIds: readonly string[]): ChapterSpan[] =>
  getDatabase()
    .select({
      id: chapters.id,
      documentId: chapters.documentId,
      charStart: chapters.charStart,
      charEnd: chapters.charEnd,
    })
    .from(chapters)
    .where(inArray(chapters.id, idsIn(chapterIds)))
    .all();

/** In the order of the prose. */
export function listSceneSummaries(chapterIds: readonly string[]) {
  const { chapterId, name, synopsis, setting, timeOfDay, charStart } = sceneProfiles;
  return getDatabase()
    .select({ chapterId, name, synopsis, setting, timeOfDay })
    .from(sceneProfiles)
    .where(inArray(chapterId, idsIn(chapterIds)))
    .orderBy(asc(charStart), asc(name))
    .all();
}

export type CastCitation = [kind: BriefCastKind, ref: string, charStart: number];

/** One for each passage in a stretch of a document that is quoted for a fact of a character, a location or a prop. */
export const listCastCitations = (documentId: string, start: number, end: number): CastCitation[] =>
  getDatabase()
    .select({ kind: bibleFacts.subjectKind, ref: bibleFacts.subjectRef, charStart: bibleFactEvidence.charStart })
    .from(bibleFactEvidence)
    // A cross join keeps the passages outermost: few of them lie in the stretch, and only those look up their fact.
    .crossJoin(bibleFacts)
    .where(
      and(
        eq(bibleFactEvidence.documentId, documentId),
        gte(bibleFactEvidence.charStart, start),
        lt(bibleFactEvidence.charStart, end),
        eq(bibleFacts.id, bibleFactEvidence.factId),
        inArray(bibleFacts.subjectKind, BRIEF_KIND_ORDER),
      ),
    )
    .values() as CastCitation[];

export const listCanonFacts = (kind: BriefCastKind, refs: readonly string[]) =>
  getDatabase()
    .select({
      ref: bibleFacts.subjectRef,
      field: bibleFacts.field,
      value: bibleFacts.assertedValue,
      origin: bibleFacts.origin,
    })
    .from(bibleFacts)
    .where(
      and(eq(bibleFacts.subjectKind, kind), inArray(bibleFacts.subjectRef, idsIn(refs)), eq(bibleFacts.inCanon, true)),
    )
    .all();

export interface IdentityDecision {
  subjectKind: string;
  losingRef: string;
  canonicalRef: string;
  verdict: string;
}

/** Oldest first, and without what it would take to undo them, which is most of the ledger. */
export function identityDecisions(): IdentityDecision[] {
  const { subjectKind, losingRef, canonicalRef, verdict } = identityMerges;
  return getDatabase()
    .select({ subjectKind, losingRef, canonicalRef, verdict })
    .from(identityMerges)
    .orderBy(sql`rowid`)
    .all();
}
