import { byName } from '../../../../shared/common/collator';
import { groupBy } from '../../../../shared/common/groupBy';
import { type LinkedPair, orderedPair } from '../../../../shared/records/variantGroups';
import type { CharacterRecord } from '../../../../shared/types/records/character';
import {
  BODY_FIELDS,
  type BodyDetail,
  PERSONA_OUTCOMES,
  type PersonaCandidateReport,
  type PersonaOutcome,
  type PersonaProposal,
  type SecretEvidence,
} from '../../../../shared/types/records/persona';
import type { SecretProfile } from '../../../../shared/types/records/records';
import { listCharacterProfiles } from '../../../db/queries/records/characters/characterProfiles';
import { listSecretProfiles } from '../../../db/queries/records/secretProfiles';
import { listVariantLinks, listVariantRulings } from '../../../db/queries/records/variants/entityVariants';
import { isSameName } from './sameName';

/**
 * Pairs of characters who may be two faces of one person, because a secret about an identity names them both. It only
 * suggests: whatever the author has linked or ruled on is hers, and doesn't come up again.
 */

const IDENTITY_SECRET = /hidden identity|concealed identity|\bidentity\b/i;

/** Shorter names stand inside too many other words. */
const MIN_NAME_LENGTH = 4;

/** What the series holds about its people, as the stores give it. */
interface Cast {
  characters: readonly CharacterRecord[];
  secrets: readonly SecretProfile[];
  links: readonly LinkedPair[];
  rulings: readonly LinkedPair[];
}

const isAboutIdentity = ({ name, secretType }: SecretProfile): boolean =>
  IDENTITY_SECRET.test(secretType) || IDENTITY_SECRET.test(name);

/** Finds known names in texts: by how they begin, since thousands of them can't be searched for one by one. */
function nameFinder(names: readonly string[]): (text: string) => string[] {
  const beginning = groupBy(names, (name) => name.slice(0, MIN_NAME_LENGTH));
  return (text) => {
    const matches: string[] = [];
    for (let place = 0; place < text.length; place += 1) {
      const possible = beginning.get(text.slice(place, place + MIN_NAME_LENGTH));
      if (possible) matches.push(...possible.filter((name) => text.startsWith(name, place)));
    }
    return matches;
  };
}

/** One name for each person, the longest. Two forms of a name are one person also when only a third connects them. */
function peopleCalled(names: readonly string[]): string[] {
  let people: string[][] = [];
  for (const name of names) {
    const alike = people.filter((forms) => forms.some((form) => isSameName(form, name)));
    people = [...people.filter((forms) => !alike.includes(forms)), [...alike.flat(), name]];
  }
  const longest = (nameA: string, nameB: string) =>
    (nameA.length === nameB.length ? nameA < nameB : nameA.length > nameB.length) ? nameA : nameB;
  return people.map((forms) => forms.reduce(longest));
}

/** The two people a secret speaks of, or why it proposes nobody: of three, nobody can tell which two are one. */
function facesIn(
  { name, content, keeper }: SecretProfile,
  namesIn: (text: string) => string[],
): [string, string] | PersonaOutcome {
  const names = new Set([...namesIn(`${name} ${content}`), ...namesIn(keeper)]);
  if (names.size === 0) return 'noRow';
  if (names.size === 1) return 'oneNameOnly';
  const [faceA, faceB, ...otherPeople] = peopleCalled([...names]);
  if (faceA === undefined || faceB === undefined) return 'sameName';
  return otherPeople.length > 0 ? 'ambiguous' : orderedPair(faceA, faceB);
}

const bodyDetails = (character: CharacterRecord | undefined): BodyDetail[] =>
  BODY_FIELDS.map((field) => ({ field, value: character?.[field].trim() ?? '' })).filter(({ value }) => value !== '');

const evidenceOf = ({ name, content, keeper, keptFrom, knownBy }: SecretProfile): SecretEvidence => ({
  name,
  content,
  keeper,
  keptFrom,
  knownBy,
});

function propose(
  [refA, refB]: [string, string],
  secrets: SecretProfile[],
  characters: Map<string, CharacterRecord>,
): PersonaProposal {
  const [bodyDetailsA, bodyDetailsB] = [bodyDetails(characters.get(refA)), bodyDetails(characters.get(refB))];
  const secretEvidence = secrets.map(evidenceOf).sort(byName);
  return {
    refA,
    refB,
    grade: bodyDetailsA.length > 0 && bodyDetailsB.length > 0 ? 'strong' : 'weak',
    bodyA: bodyDetailsA.length,
    bodyB: bodyDetailsB.length,
    bodyDetailsA,
    bodyDetailsB,
    secrets: secretEvidence.map(({ name }) => name),
    secretEvidence,
  };
}

function strongestFirst(a: PersonaProposal, b: PersonaProposal): number {
  if (a.grade !== b.grade) return a.grade === 'strong' ? -1 : 1;
  return (a.refA === b.refA ? a.refB < b.refB : a.refA < b.refA) ? -1 : 1;
}

const keyOf = (refA: string, refB: string): string => JSON.stringify([refA, refB]);

export function findPersonaCandidates({ characters, secrets, links, rulings }: Cast): PersonaCandidateReport {
  const people = new Map(characters.map((character) => [character.name, character]));
  const namesIn = nameFinder([...people.keys()].filter((name) => name.trim().length >= MIN_NAME_LENGTH));
  const knownOutcomes = new Map<string, PersonaOutcome>([
    ...rulings.map(({ refA, refB }) => [keyOf(refA, refB), 'alreadyRuled'] as const),
    ...links.map(({ refA, refB }) => [keyOf(refA, refB), 'alreadyLinked'] as const),
  ]);
  const counts = Object.fromEntries(PERSONA_OUTCOMES.map((outcome) => [outcome, 0])) as Record<PersonaOutcome, number>;
  const pairs = new Map<string, { faces: [string, string]; secrets: SecretProfile[] }>();
  const identitySecrets = secrets.filter(isAboutIdentity);
  for (const secret of identitySecrets) {
    const faces = facesIn(secret, namesIn);
    if (typeof faces === 'string') {
      counts[faces] += 1;
      continue;
    }
    const key = keyOf(...faces);
    const outcome = knownOutcomes.get(key) ?? 'proposed';
    counts[outcome] += 1;
    if (outcome === 'proposed') pairs.set(key, { faces, secrets: [...(pairs.get(key)?.secrets ?? []), secret] });
  }
  const proposals = [...pairs.values()].map((pair) => propose(pair.faces, pair.secrets, people)).sort(strongestFirst);
  return { secretsExamined: identitySecrets.length, ...counts, distinctPairs: proposals.length, proposals };
}

export const derivePersonaCandidates = (): PersonaCandidateReport =>
  findPersonaCandidates({
    characters: listCharacterProfiles(),
    secrets: listSecretProfiles(),
    links: listVariantLinks('persona'),
    rulings: listVariantRulings('persona'),
  });
