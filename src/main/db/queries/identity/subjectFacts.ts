import { and, eq } from 'drizzle-orm';
import type { BibleSubjectKind, Provenance } from '../../../../shared/types/facts/bible';
import { getDatabase, getRawDatabase, schema } from '../../database';
import { deleteFactsForSubject } from '../facts/bibleFacts';
import { makeClaimKey } from '../facts/citationReviewQueue';
import { factIdsOf, REF_NAMES_CHARACTER, recordFactChangesOn } from '../facts/factHistory';
import { SUBJECT_ROWS } from '../facts/subjectRows';

/** A claim's key holds its subject's name: under the old key, a claim that was judged would be queued once more. */
function moveQueuedClaims(kind: BibleSubjectKind, from: string, to: string): void {
  const queue = schema.citationReviewQueue;
  const claims = getDatabase()
    .update(queue)
    .set({ subjectRef: to })
    .where(and(eq(queue.subjectKind, kind), eq(queue.subjectRef, from)))
    .returning()
    .all();
  // No claim is ever deleted, so one from an earlier holder of the name may have the key already. A claim that kept the
  // key of an earlier name for that reason keeps it here too, or it could never get it back.
  const setKey = getRawDatabase().prepare(
    'UPDATE OR IGNORE citation_review_queue SET claim_key = ? WHERE id = ? AND claim_key = ?',
  );
  for (const { id, documentId, field, claim } of claims) {
    const keyUnder = (name: string) => makeClaimKey(documentId, kind, name, field, claim);
    setKey.run(keyUnder(to), id, keyUnder(from));
  }
}

/** Files the facts of a subject under another name, with their history, their claims and the values that they replaced. */
export function moveSubjectFacts(kind: BibleSubjectKind, from: string, to: string, by: Provenance): void {
  const raw = getRawDatabase();
  const move = (table: 'bible_facts' | 'fact_history' | 'superseded_records') =>
    raw.prepare(`UPDATE ${table} SET subject_ref = ? WHERE subject_kind = ? AND subject_ref = ?`).run(to, kind, from);
  // Facts outlive their record, and a subject can't have two of a field.
  deleteFactsForSubject(kind, to, by);
  recordFactChangesOn(raw, by, factIdsOf(raw, kind, from), () => move('bible_facts'));
  move('fact_history');
  move('superseded_records');
  moveQueuedClaims(kind, from, to);
}

interface JoinedSubject {
  kind: 'relationship' | 'skill';
  ref: string;
}

/** `from|to|TYPE` or `character|skill` with another name for one character. */
function renamedIn({ kind, ref }: JoinedSubject, from: string, to: string): string {
  const renamed = ref.startsWith(`${from}|`) ? to + ref.slice(from.length) : ref;
  const typeAt = renamed.lastIndexOf('|');
  if (kind === 'skill' || !renamed.slice(0, typeAt).endsWith(`|${from}`)) return renamed;
  return renamed.slice(0, typeAt - from.length) + to + renamed.slice(typeAt);
}

/** As `moveSubjectFacts`, for the ties and skills that a character no longer has. */
export function moveLeftoverTieAndSkillFacts(from: string, to: string, by: Provenance): void {
  const subjects = getRawDatabase()
    .prepare(`SELECT DISTINCT subject_kind AS kind, subject_ref AS ref FROM bible_facts WHERE ${REF_NAMES_CHARACTER}`)
    .all({ name: from }) as JoinedSubject[];
  for (const subject of subjects) {
    const { kind, ref } = subject;
    const renamed = renamedIn(subject, from, to);
    if (renamed !== ref && !SUBJECT_ROWS[kind]?.(ref)) moveSubjectFacts(kind, ref, renamed, by);
  }
}
