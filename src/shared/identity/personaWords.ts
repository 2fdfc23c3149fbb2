import { counted } from '../common/counted';
import type { BodyDetail, PersonaCandidateReport, PersonaProposal } from '../types/records/persona';

export const BODY_LABEL: Record<BodyDetail['field'], string> = {
  build: 'Build',
  distinctiveFeatures: 'Distinctive features',
  movementStyle: 'Movement',
  wardrobeTendency: 'Wardrobe',
};

/** What the author can answer to a suggested pair: that they are one, or one of the three rulings. */
export type PersonaAnswer = 'same' | 'different' | 'unsettled' | 'deferred';

export function answeredLine(answer: PersonaAnswer, face: string, ownName: string): string {
  switch (answer) {
    case 'same':
      return `“${face}” and “${ownName}” are now recorded as one person wearing two faces — your assertion, not the tool's. Neither row changed.`;
    case 'different':
      return `Recorded: “${face}” and “${ownName}” are two different people. Neither row changed.`;
    case 'unsettled':
      return `Recorded: your book does not settle whether “${face}” and “${ownName}” are one person — a decision, not a gap. You can change it whenever you like.`;
    case 'deferred':
      return `Set aside. “${face}” will stop being suggested here; find it again under “things you set aside” below whenever you want to.`;
  }
}

/** The two faces of a proposal, `ownName` first. */
export function sidesOf(proposal: PersonaProposal, ownName: string) {
  const a = { name: proposal.refA, described: proposal.bodyA, details: proposal.bodyDetailsA };
  const b = { name: proposal.refB, described: proposal.bodyB, details: proposal.bodyDetailsB };
  return a.name === ownName ? ([a, b] as const) : ([b, a] as const);
}

export function gradeLine(proposal: PersonaProposal, ownName: string): string {
  const [mine, theirs] = sidesOf(proposal, ownName);
  const details = `(${mine.described} and ${theirs.described} details)`;
  return proposal.grade === 'strong'
    ? `Both faces have a described body ${details} — two bodies, one person is what a face usually looks like.`
    : `Only one side has a described body ${details}, so there is less here to tell them apart by.`;
}

export function nothingSuggestedLine({ secretsExamined, sameName, ambiguous }: PersonaCandidateReport): string {
  return [
    `Read ${counted(secretsExamined, 'identity-typed secret')} in this series and found none naming this character alongside a different one that you have not answered yet.`,
    sameName > 0 && `${sameName} named the same person twice (a spelling to merge, not a second face).`,
    ambiguous > 0 && `${ambiguous} named three or more people, so no pair was chosen.`,
  ]
    .filter(Boolean)
    .join(' ');
}

export const pairLabel = ({ refA, refB }: { refA: string; refB: string }): string => `${refA} ↔ ${refB}`;

export function otherPairsLine(pairs: readonly PersonaProposal[]): string {
  const [verb, pronoun] = pairs.length === 1 ? ['names', 'it'] : ['name', 'them'];
  return `${counted(pairs.length, 'other pair')} in this series ${verb} two characters this one is not part of. Open either name to read ${pronoun}: ${pairs.map(pairLabel).join(' · ')}. Suggestions, not findings — the same caution as above applies to every one.`;
}
