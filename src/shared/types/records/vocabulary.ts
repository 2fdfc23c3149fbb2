/** The categories that the built-in types use; an author's own type may hold any other word. */
export type RelationshipCategory = 'kinship' | 'romantic' | 'professional' | 'social' | 'antagonistic' | 'other';

export interface RelationshipType {
  type: string;
  label: string;
  category: RelationshipCategory | (string & {});
  /** One stored tie reads the same from both ends. */
  symmetric: boolean;
  /** The other reading of the same stored tie. */
  inverseType: string | null;
  /** The weaker type that this one says as well. */
  implies: string | null;
  builtin: boolean;
}

export interface Gender {
  gender: string;
  label: string;
  builtin: boolean;
}

export interface PronounForms {
  subject: string;
  object: string;
  possessive: string;
  reflexive: string;
}

export interface PronounSet extends PronounForms {
  set: string;
  label: string;
  builtin: boolean;
}

/** The word for the one end of a tie that has this gender: a `PARENT_OF` who is `FEMALE` is a "Mother". */
export interface KinshipTerm {
  relType: string;
  gender: string;
  term: string;
  builtin: boolean;
}

export interface VocabularyAddResult<Entry> {
  row: Entry;
  /** The word was taken already by an entry that a person reads under another label. */
  collided: boolean;
}
