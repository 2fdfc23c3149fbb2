import { selectRows } from '../../kit/realSeries';
import { listNames } from './recordTables';

/** Facts whose subject is gone. The pages hide those by a rule of their own, which is what is being measured. */

export const TIE_REF = "from_ref || '|' || to_ref || '|' || rel_type";
export const SKILL_REF = "char_ref || '|' || skill_name";

const NAMED_KINDS = ['character', 'location', 'prop', 'secret', 'story_arc', 'lexicon'] as const;

/** The kinds whose subject can be told to be gone. */
export const ORPHAN_KINDS = [...NAMED_KINDS, 'relationship', 'skill'];

interface OfSubject {
  subjectKind: string;
  subjectRef: string;
}

const selectRefs = (expression: string, table: string): Set<string> =>
  new Set(selectRows<{ ref: string }>(`SELECT ${expression} AS ref FROM ${table}`).map(({ ref }) => ref));

export function orphansAmong<Row extends OfSubject>(rows: Row[]): Row[] {
  const subjects = new Map<string, Set<string>>([
    ...NAMED_KINDS.map((kind) => [kind, new Set(listNames(kind))] as const),
    ['relationship', selectRefs(TIE_REF, 'character_relationships')],
    ['skill', selectRefs(SKILL_REF, 'character_skills')],
  ]);
  return rows.filter(({ subjectKind, subjectRef }) => subjects.get(subjectKind)?.has(subjectRef) === false);
}

export const listOrphanedFacts = (): OfSubject[] =>
  orphansAmong(selectRows('SELECT subject_kind AS subjectKind, subject_ref AS subjectRef FROM bible_facts'));
