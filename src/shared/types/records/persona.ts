import type { CharacterRecord } from './character';
import type { SecretProfile } from './records';

/** The fields of a character that describe a body. Two faces of one person have one each. */
export const BODY_FIELDS = [
  'build',
  'distinctiveFeatures',
  'movementStyle',
  'wardrobeTendency',
] as const satisfies readonly (keyof CharacterRecord)[];

export interface BodyDetail {
  field: (typeof BODY_FIELDS)[number];
  value: string;
}

/** What a secret says that made somebody think of the pair. */
export type SecretEvidence = Pick<SecretProfile, 'name' | 'content' | 'keeper' | 'keptFrom' | 'knownBy'>;

/** Two characters who may be one person. Nothing is linked until the author says so. */
export interface PersonaProposal {
  refA: string;
  refB: string;
  /** Strong when both have a body of their own. */
  grade: 'strong' | 'weak';
  bodyA: number;
  bodyB: number;
  bodyDetailsA: BodyDetail[];
  bodyDetailsB: BodyDetail[];
  secrets: string[];
  /** One for each name of `secrets`, in the same order. */
  secretEvidence: SecretEvidence[];
}

/** What became of each secret about an identity: it proposes a pair, or there is a reason why it can't. */
export const PERSONA_OUTCOMES = [
  'proposed',
  'noRow',
  'oneNameOnly',
  'sameName',
  'ambiguous',
  'alreadyLinked',
  'alreadyRuled',
] as const;
export type PersonaOutcome = (typeof PERSONA_OUTCOMES)[number];

export interface PersonaCandidateReport extends Record<PersonaOutcome, number> {
  /** The outcomes add up to this. */
  secretsExamined: number;
  distinctPairs: number;
  proposals: PersonaProposal[];
}
