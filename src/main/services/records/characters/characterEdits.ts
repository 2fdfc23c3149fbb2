import type { BibleActor } from '../../../../shared/types/facts/bible';
import type { SaveSource } from '../../../../shared/types/facts/history';
import type { CharacterRecord } from '../../../../shared/types/records/character';
import type { CharacterListEdits } from '../../../../shared/types/records/characterEdits';
import { hasSeries } from '../../../db/database';
import { listDurableRelationshipsFor } from '../../../db/queries/records/characters/characterRelationships';
import type { Given } from '../../../db/queries/records/recordStore';
import type { GraphClient } from '../../graph/GraphClient';
import type { ImageSave } from '../../pictures/recordPictures';
import { saveEdits } from '../editorSave';
import { addCharacterSkillRows, removeCharacterSkillRows, skillRefusal } from './characterSkills';
import { updateCharacterRows } from './characters';
import { addCharacterRelationshipRows, removeCharacterRelationshipRows, tieRefusal } from './characterTies';

/** Refuses skills and ties that can't be added, before anything is written. */
function checkCharacterLists(name: string, { addSkills = [], addTies = [] }: CharacterListEdits): void {
  if (!hasSeries()) return;
  const refusal =
    (addSkills.length > 0 ? skillRefusal(name) : null) ??
    addTies.map(({ from, to, type }) => tieRefusal(from, to, type)?.problem).find((problem) => problem);
  if (refusal) throw new Error(refusal);
}

/** What is removed goes first, so that one save can take a tie away and make it anew. */
export function applyCharacterListsRows(
  graph: GraphClient,
  name: string,
  edits: CharacterListEdits,
  actor: BibleActor = 'human',
): void {
  checkCharacterLists(name, edits);
  const { addSkills = [], removeSkills = [], addTies = [], removeTies = [] } = edits;
  for (const skill of removeSkills) removeCharacterSkillRows(graph, name, skill);
  for (const { from, to, type } of removeTies) removeCharacterRelationshipRows(graph, from, to, type);
  for (const skill of addSkills) addCharacterSkillRows(graph, name, skill.name, skill.level, actor);
  for (const { from, to, type, ...details } of addTies) {
    addCharacterRelationshipRows(graph, from, to, type, actor, details);
  }
}

/** The other ends of the character's ties, those of the edits among them: a save of it is in their History too. */
export function tieCounterparties(name: string, { addTies = [], removeTies = [] }: CharacterListEdits = {}): string[] {
  const counterparties = new Set<string>();
  for (const { from, to } of [...listDurableRelationshipsFor(name), ...addTies, ...removeTies]) {
    if (from === name && to !== name) counterparties.add(to);
    else if (to === name && from !== name) counterparties.add(from);
  }
  return [...counterparties];
}

/** The character editor's Save: the fields, the skills, the ties and the pictures together. */
export async function saveCharacterEdits(
  graph: GraphClient,
  name: string,
  data: Given<CharacterRecord>,
  edits: CharacterListEdits = {},
  source?: SaveSource,
  images?: ImageSave,
): Promise<void> {
  const { addTies = [], removeTies = [] } = edits;
  await saveEdits(
    'character',
    name,
    () => {
      updateCharacterRows(graph, name, data, 'human');
      applyCharacterListsRows(graph, name, edits);
    },
    { images, source, alsoRefs: [...addTies, ...removeTies].flatMap(({ from, to }) => [from, to]) },
  );
}
