import type { BibleSubjectKind } from '../../shared/types/facts/bible';
import { columnNameOf } from './tables/table';

/** The records that can be outside the official world of the series, as a proposal or a variant. */
const SUBJECT_CANON_TABLE_FOR: Partial<Record<BibleSubjectKind, string>> = {
  character: 'character_profiles',
  location: 'location_profiles',
  scene: 'scene_profiles',
  prop: 'prop_profiles',
  secret: 'secret_profiles',
  story_arc: 'story_arcs',
  lexicon: 'lexicon_terms',
};

export const subjectCanonTable = (kind: BibleSubjectKind): string | undefined => SUBJECT_CANON_TABLE_FOR[kind];

export const subjectCanonKinds = (): { kind: BibleSubjectKind; table: string }[] =>
  Object.entries(SUBJECT_CANON_TABLE_FOR).map(([kind, table]) => ({ kind: kind as BibleSubjectKind, table }));

export const subjectCanonTableNames = (): string[] => Object.values(SUBJECT_CANON_TABLE_FOR);

export const SUBJECT_CANON_COLUMNS = ['inCanon', 'canonSetAt', 'canonSetBy'] as const;
const SUBJECT_CANON_SQL_COLUMNS = SUBJECT_CANON_COLUMNS.map(columnNameOf);

/** The columns of a record that say nothing about the subject itself. */
export const NON_DESCRIPTION_SQL_COLUMNS = ['name', 'created_at', 'updated_at', ...SUBJECT_CANON_SQL_COLUMNS];
