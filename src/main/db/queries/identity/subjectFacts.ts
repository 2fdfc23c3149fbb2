import type { BibleSubjectKind, Provenance } from '../../../../shared/types/bible';
import { getRawDatabase } from '../../database';
import { deleteFactsForSubject } from '../facts/bibleFacts';
import { factIdsOf, REF_NAMES_CHARACTER, recordFactChangesOn } from '../facts/factHistory';
import { SUBJECT_ROWS } from '../facts/subjectRows';

/** Files the facts of a subject under another name, with their history and the values that they replaced. */
export function moveSubjectFacts(kind: BibleSubjectKind, from: string, to: string, by: Provenance): void {
  const raw = getRawDatabase();
  const move = (table: 'bible_facts' | 'fact_history' | 'superseded_records') =>
    raw.prepare(`UPDATE ${table} SET subject_ref = ? WHERE subject_kind = ? AND subject_ref = ?`).run(to, kind, from);
  // Facts outlive their record, and a subject can't have two of a field.
  deleteFactsForSubject(kind, to, by);
  recordFactChangesOn(raw, by, factIdsOf(raw, kind, from), () => move('bible_facts'));
  move('fact_history');
  move('superseded_records');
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
