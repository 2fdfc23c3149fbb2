import { useState } from 'react';
import {
  type Skill,
  skillEdits,
  tieEdits,
  unlessEmpty,
  withEndRenamed,
  withSkill,
} from '../../../../shared/records/characterLists';
import type { CharacterTie } from '../../../../shared/types/records/character';
import { type Request, useRequest } from '../../../hooks/useRequest';
import { useUnsavedPart } from '../../../hooks/useUnsavedParts';

/** A list as it is stored and as the author has made it. It is offered for editing once `request` has its answer. */
export interface StagedList<Entry> {
  request: Request<unknown>;
  saved: Entry[];
  staged: Entry[];
  stage(change: (last: Entry[]) => Entry[]): void;
}

export interface StagedSkills extends StagedList<Skill> {
  /** What stands in the add boxes. A Save before "Add" takes it along. */
  pending: Skill;
  setPending(skill: Skill): void;
}

export const NO_SKILL: Skill = { name: '', level: '' };

function useStagedSkills(name: string | undefined): StagedSkills {
  const request = useRequest(async () => (name === undefined ? null : taleweft.writing.getCharacterSkills(name)), []);
  const [changedSkills, setChangedSkills] = useState<Skill[]>();
  const [pending, setPending] = useState(NO_SKILL);
  const saved = request.data ?? [];
  const stage: StagedSkills['stage'] = (change) => setChangedSkills((last = saved) => change(last));
  return { request, saved, staged: changedSkills ?? saved, stage, pending, setPending };
}

/** Ties name the character as it was called when they were read or staged. A Save that fails may have renamed it. */
interface NamedTies {
  selfName: string;
  ties: CharacterTie[];
}

function useStagedTies(selfName = ''): StagedList<CharacterTie> {
  const request = useRequest(
    async () => (selfName ? { selfName, ties: await taleweft.writing.getCharacterRelationships(selfName) } : null),
    [],
  );
  const [changedTies, setChangedTies] = useState<NamedTies>();
  const current = (named: NamedTies | null) => (named ? withEndRenamed(named.ties, named.selfName, selfName) : []);
  return {
    request,
    saved: current(request.data),
    staged: current(changedTies ?? request.data),
    stage: (change) => setChangedTies((last) => ({ selfName, ties: change(current(last ?? request.data)) })),
  };
}

/** The skills and ties of a character for one opening of its editor; a new character has none. */
export function useStagedLists(storedName: string | undefined) {
  const skills = useStagedSkills(storedName);
  const ties = useStagedTies(storedName);

  /** What a Save sends under the name that the character has by then. */
  function editsAs(name: string) {
    const renamed = (list: CharacterTie[]) => withEndRenamed(list, storedName ?? name, name);
    return unlessEmpty({
      ...skillEdits(skills.saved, withSkill(skills.staged, skills.pending)),
      ...tieEdits(renamed(ties.saved), renamed(ties.staged)),
    });
  }
  useUnsavedPart(editsAs(storedName ?? '') !== undefined);
  return { skills, ties, editsAs };
}
