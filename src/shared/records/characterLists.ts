import { groupBy } from '../common/groupBy';
import type { CharacterTie, TieDetails } from '../types/records/character';
import type { CharacterListEdits } from '../types/records/characterEdits';
import type { RelationshipType } from '../types/records/vocabulary';
import { collapseImplied, type KinshipTermMap, kinshipTerm, relationshipTypeFor, type TieEnd } from './kinship';

/** A character's skills and ties as an editor stages them, and what its Save sends of them. */

export interface Skill {
  name: string;
  level: string;
}

export const TIE_DETAILS: { detail: keyof TieDetails; label: string }[] = [
  { detail: 'relation', label: 'What the tie is' },
  { detail: 'since', label: 'Since when' },
  { detail: 'history', label: 'Shared past' },
  { detail: 'dynamic', label: 'How it feels' },
  { detail: 'speaksToThem', label: 'How they address each other' },
  { detail: 'reason', label: 'Why it endures' },
];

/** There is one skill for each name: a skill that is entered again moves to the end with its new level. */
export function withSkill(skills: readonly Skill[], typed: Skill): Skill[] {
  const name = typed.name.trim();
  if (name === '') return [...skills];
  return [...skills.filter((skill) => skill.name !== name), { name, level: typed.level.trim() }];
}

export const removedSkills = (saved: readonly Skill[], staged: readonly Skill[]): Skill[] =>
  saved.filter(({ name }) => !staged.some((skill) => skill.name === name));

export const isSkillSaved = (saved: readonly Skill[], { name, level }: Skill): boolean =>
  saved.some((skill) => skill.name === name && skill.level === level);

export const skillEdits = (saved: readonly Skill[], staged: readonly Skill[]) => ({
  addSkills: staged.filter((skill) => !isSkillSaved(saved, skill)),
  removeSkills: removedSkills(saved, staged).map(({ name }) => name),
});

/** A name may hold any sign, so no separator would do. */
export const tieKey = ({ from, to, type }: CharacterTie): string => JSON.stringify([from, to, type]);

export const bareTie = ({ from, to, type }: CharacterTie): CharacterTie => ({ from, to, type });

export function removedTies(saved: readonly CharacterTie[], staged: readonly CharacterTie[]): CharacterTie[] {
  const stagedKeys = new Set(staged.map(tieKey));
  return saved.filter((tie) => !stagedKeys.has(tieKey(tie)));
}

/** A new tie travels whole, a saved one with only the details that changed: those become the author's word. */
export function tieEdits(saved: readonly CharacterTie[], staged: readonly CharacterTie[]) {
  const savedByKey = new Map(saved.map((tie) => [tieKey(tie), tie]));
  const newTies = staged.filter((tie) => !savedByKey.has(tieKey(tie)));
  const changedTies = staged.flatMap((tie) => {
    const savedTie = savedByKey.get(tieKey(tie));
    const details = TIE_DETAILS.map(({ detail }) => [detail, tie[detail] ?? ''] as const).filter(
      ([detail, text]) => savedTie && text !== (savedTie[detail] ?? ''),
    );
    return details.length > 0 ? [{ ...bareTie(tie), ...Object.fromEntries(details) }] : [];
  });
  return { addTies: [...newTies, ...changedTies], removeTies: removedTies(saved, staged).map(bareTie) };
}

export function withEndRenamed(ties: readonly CharacterTie[], oldName: string, newName: string): CharacterTie[] {
  const renamed = (end: string): string => (end === oldName ? newName : end);
  return ties.map((tie) => ({ ...tie, from: renamed(tie.from), to: renamed(tie.to) }));
}

export const unlessEmpty = (edits: Required<CharacterListEdits>): CharacterListEdits | undefined =>
  Object.values(edits).some((list) => list.length > 0) ? edits : undefined;

type TypesByToken = ReadonlyMap<string, RelationshipType>;

export const otherEnd = (tie: CharacterTie, own: string): string => (tie.from === own ? tie.to : tie.from);

/** Without the ties that another with the same character says already. */
export const shownTies = (ties: readonly CharacterTie[], ownName: string, types: TypesByToken): CharacterTie[] =>
  [...groupBy(ties, (tie) => otherEnd(tie, ownName)).values()].flatMap((pair) => collapseImplied(pair, types));

/** What `self` is in the tie: "Mother", from whichever end it was stored. */
export function tieWord(tie: CharacterTie, self: TieEnd, types: TypesByToken, terms: KinshipTermMap): string {
  const storedType = types.get(tie.type);
  const sideType = relationshipTypeFor(tie.from === self.name ? 'from' : 'to', tie.type, storedType);
  return kinshipTerm(sideType, self.gender, terms, (types.get(sideType) ?? storedType)?.label ?? sideType);
}
