import type { KinshipTerm, RelationshipType } from '../types/records/vocabulary';

/** Stored tokens of Latin labels have no accents. Of a Cyrillic label, nothing would be left by that rule. */
const OTHER_SCRIPT = /(?!\p{Script=Latin})\p{L}/u;

/** What records store for a label of the vocabularies: "she/her" is `SHE_HER`. A label without letters has none. */
export const vocabToken = (label: string): string =>
  label
    .trim()
    .toUpperCase()
    .replace(OTHER_SCRIPT.test(label) ? /[^\p{L}\p{M}\p{N}]+/gu : /[^A-Z0-9]+/g, '_')
    .replace(/^_|_$/g, '');

/** A type's token where its label isn't at hand: "PARENT_OF" reads "parent of". */
export const typeInWords = (type: string): string => type.replaceAll('_', ' ').toLowerCase();

/** The gendered words of ties, by the type and the gender of the end that is worded. */
export type KinshipTermMap = ReadonlyMap<string, string>;

const termKey = (relType: string, gender: string): string => `${relType}|${gender}`;

export const mapKinshipTerms = (terms: readonly KinshipTerm[]): KinshipTermMap =>
  new Map(terms.filter(({ term }) => term !== '').map(({ relType, gender, term }) => [termKey(relType, gender), term]));

export const kinshipTerm = (
  relType: string,
  subjectGender: string,
  terms: KinshipTermMap,
  neutralLabel: string,
): string => (subjectGender && terms.get(termKey(relType, subjectGender))) || neutralLabel;

/** Whether a stored tie of this type says something from the end that it points to as well. */
export const readsFromBothEnds = (type: Pick<RelationshipType, 'symmetric' | 'inverseType'>): boolean =>
  type.symmetric || Boolean(type.inverseType);

/**
 * The type under which a stored tie reads from one of its ends. The word for that end comes after this: from the
 * father's end a stored `CHILD_OF` is `PARENT_OF`, and only then "Father"; the other way round he would be "Son".
 */
export function relationshipTypeFor(
  side: 'from' | 'to',
  storedType: string,
  type: Pick<RelationshipType, 'symmetric' | 'inverseType'> | null | undefined,
): string {
  if (side === 'from' || !type || type.symmetric) return storedType;
  return type.inverseType || storedType;
}

export interface TieEnd {
  name: string;
  gender: string;
}

/** A label that says what somebody does, like "Knows" or "Works for", and not what they are, like "Boss" or "Nemesis". */
const IS_DEED = /^\p{L}*[^\sisu]s(?= |$)(?!.* of$)/iu;

/** Some labels, like "Mentor of", bring their own "of". */
export const tieInWords = (from: string, word: string, to: string): string =>
  IS_DEED.test(word)
    ? `${from} ${word.charAt(0).toLowerCase()}${word.slice(1)} ${to}`
    : `${from} is the ${word.replace(/ of$/i, '')} of ${to}`;

/** A tie that the author can choose by reading it. */
export interface TieSentence {
  key: string;
  type: string;
  from: string;
  to: string;
  label: string;
}

/** Every way to tie two characters; a type that reads from one end only is offered in both directions. */
export function tieSentences(
  a: TieEnd,
  b: TieEnd,
  types: readonly RelationshipType[],
  terms: KinshipTermMap,
): TieSentence[] {
  const sentence = (type: RelationshipType, subject: TieEnd, object: TieEnd, direction: 'f' | 'r'): TieSentence => ({
    key: `${type.type}|${direction}`,
    type: type.type,
    from: subject.name,
    to: object.name,
    label: tieInWords(subject.name, kinshipTerm(type.type, subject.gender, terms, type.label), object.name),
  });
  return types.flatMap((type) =>
    readsFromBothEnds(type) ? [sentence(type, a, b, 'f')] : [sentence(type, a, b, 'f'), sentence(type, b, a, 'r')],
  );
}

type ImplyingTypes = ReadonlyMap<string, Pick<RelationshipType, 'implies'>>;

/** The weaker types that a tie of this type says as well, nearest first. An author's types may imply each other. */
export function impliedTypes(type: string, types: ImplyingTypes): string[] {
  const metTypes = new Set([type]);
  let weaker = types.get(type)?.implies;
  while (weaker && !metTypes.has(weaker)) {
    metTypes.add(weaker);
    weaker = types.get(weaker)?.implies;
  }
  return [...metTypes].slice(1);
}

/** The ties of one pair without those that another of them says already. Only the display folds: each keeps its row. */
export function collapseImplied<Tie extends { type: string }>(ties: readonly Tie[], types: ImplyingTypes): Tie[] {
  const implied = new Set(ties.flatMap((tie) => impliedTypes(tie.type, types)));
  const telling = ties.filter((tie) => !implied.has(tie.type));
  return telling.length > 0 ? telling : [...ties];
}
