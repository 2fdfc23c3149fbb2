import type {
  Gender,
  KinshipTerm,
  PronounSet,
  RelationshipCategory,
  RelationshipType,
} from '../types/records/vocabulary';

/** The type of a tie that the author has no word for yet; what it means stands in the tie's `relation` text. */
const OTHER_REL_TYPE = 'OTHER';

const directed = (
  type: string,
  label: string,
  category: RelationshipCategory,
  implies: string | null,
  inverseType: string | null = null,
): RelationshipType => ({ type, label, category, symmetric: false, inverseType, implies, builtin: true });

const mutual = (
  type: string,
  label: string,
  category: RelationshipCategory,
  implies: string | null,
): RelationshipType => ({ type, label, category, symmetric: true, inverseType: null, implies, builtin: true });

export const RELATIONSHIP_TYPE_SEEDS: readonly RelationshipType[] = [
  directed('PARENT_OF', 'Parent', 'kinship', 'RELATIVE_OF', 'CHILD_OF'),
  directed('CHILD_OF', 'Child', 'kinship', 'RELATIVE_OF', 'PARENT_OF'),
  mutual('SIBLING_OF', 'Sibling', 'kinship', 'RELATIVE_OF'),
  mutual('SPOUSE_OF', 'Spouse', 'kinship', 'RELATIVE_OF'),
  mutual('RELATIVE_OF', 'Relative', 'kinship', 'KNOWS'),
  directed('LOVES', 'Loves', 'romantic', 'KNOWS'),
  mutual('BETROTHED_TO', 'Betrothed', 'romantic', 'KNOWS'),
  directed('WORKS_FOR', 'Works for', 'professional', 'KNOWS', 'EMPLOYS'),
  directed('EMPLOYS', 'Employs', 'professional', 'KNOWS', 'WORKS_FOR'),
  mutual('COLLEAGUE_OF', 'Works with', 'professional', 'KNOWS'),
  directed('CLIENT_OF', 'Client of', 'professional', 'KNOWS', 'SERVES'),
  directed('SERVES', 'Serves', 'professional', 'KNOWS', 'CLIENT_OF'),
  directed('MENTOR_OF', 'Mentor of', 'professional', 'KNOWS', 'STUDENT_OF'),
  directed('STUDENT_OF', 'Student of', 'professional', 'KNOWS', 'MENTOR_OF'),
  mutual('FRIEND_OF', 'Friend', 'social', 'KNOWS'),
  mutual('ALLY_OF', 'Ally', 'social', 'KNOWS'),
  mutual('KNOWS', 'Knows', 'social', null),
  mutual('ENEMY_OF', 'Enemy', 'antagonistic', 'KNOWS'),
  mutual('RIVAL_OF', 'Rival', 'antagonistic', 'KNOWS'),
  directed('SUSPECTS', 'Suspects', 'antagonistic', 'KNOWS'),
  directed(OTHER_REL_TYPE, 'Other', 'other', null),
];

/** Types that left the vocabulary, each with the one that its ties moved to. */
export const RETIRED_RELATIONSHIP_TYPES: readonly { from: string; to: string }[] = [
  { from: 'FAMILY_OF', to: 'RELATIVE_OF' },
];

const gender = (token: string, label: string): Gender => ({ gender: token, label, builtin: true });

/** An empty gender means that the text never said; that differs from `PREFER_NOT_TO_SAY`, so there is no "unknown". */
export const GENDER_SEEDS: readonly Gender[] = [
  gender('FEMALE', 'Female'),
  gender('MALE', 'Male'),
  gender('NON_BINARY', 'Non-binary'),
  gender('AGENDER', 'Agender'),
  gender('GENDERFLUID', 'Genderfluid'),
  gender('GENDERQUEER', 'Genderqueer'),
  gender('BIGENDER', 'Bigender'),
  gender('DEMIBOY', 'Demiboy'),
  gender('DEMIGIRL', 'Demigirl'),
  gender('QUESTIONING', 'Questioning'),
  gender('OTHER', 'Other'),
  gender('PREFER_NOT_TO_SAY', 'Prefer not to say'),
];

const pronouns = (
  set: string,
  subject: string,
  object: string,
  possessive: string,
  reflexive: string,
  label = `${subject}/${object}`,
): PronounSet => ({ set, label, subject, object, possessive, reflexive, builtin: true });

export const PRONOUN_SET_SEEDS: readonly PronounSet[] = [
  pronouns('SHE_HER', 'she', 'her', 'hers', 'herself'),
  pronouns('HE_HIM', 'he', 'him', 'his', 'himself'),
  pronouns('THEY_THEM', 'they', 'them', 'theirs', 'themselves'),
  pronouns('ZE_HIR', 'ze', 'hir', 'hirs', 'hirself'),
  pronouns('XE_XEM', 'xe', 'xem', 'xyrs', 'xemself'),
  pronouns('IT_ITS', 'it', 'it', 'its', 'itself', 'it/its'),
];

const term = (relType: string, of: string, word: string): KinshipTerm => ({
  relType,
  gender: of,
  term: word,
  builtin: true,
});

export const KINSHIP_TERM_SEEDS: readonly KinshipTerm[] = [
  term('SPOUSE_OF', 'FEMALE', 'Wife'),
  term('SPOUSE_OF', 'MALE', 'Husband'),
  term('PARENT_OF', 'FEMALE', 'Mother'),
  term('PARENT_OF', 'MALE', 'Father'),
  term('CHILD_OF', 'FEMALE', 'Daughter'),
  term('CHILD_OF', 'MALE', 'Son'),
  term('SIBLING_OF', 'FEMALE', 'Sister'),
  term('SIBLING_OF', 'MALE', 'Brother'),
];
