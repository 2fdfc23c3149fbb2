import type { CharacterTie } from './character';

/** What an editor of a character changes beside its fields. Each tie names both its ends. */
export interface CharacterListEdits {
  addSkills?: { name: string; level: string }[];
  removeSkills?: string[];
  /** A tie that exists takes the details that are given, and keeps its others. */
  addTies?: CharacterTie[];
  removeTies?: Pick<CharacterTie, 'from' | 'to' | 'type'>[];
}
