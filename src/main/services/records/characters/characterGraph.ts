/** What can be done to characters and to the series as a whole, each in its row and in the graph. */

export {
  listAllDurableRelationships,
  listDurableRelationshipsFor,
} from '../../../db/queries/records/characters/characterRelationships';
export { getSeriesBible, SERIES_BIBLE_SET_COLS, updateSeriesBible } from '../seriesBibleGraph';
export { applyCharacterLists, checkCharacterLists } from './characterEdits';
export { mergeCharacters } from './characterMerge';
export { addCharacterSkill, getCharacterSkills, removeCharacterSkill, writeSkillEdge } from './characterSkills';
export {
  CHARACTER_SET_COLS,
  createCharacter,
  deleteCharacter,
  getCharacter,
  getCharacters,
  updateCharacter,
} from './characters';
export {
  addCharacterRelationship,
  getCharacterRelationships,
  removeCharacterRelationship,
  writeRelationshipEdge,
} from './characterTies';
export * from './characterVariants';
export { dropUnregisteredIdentityTokens } from './identityTokens';
