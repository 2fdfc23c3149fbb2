/** What can be done to characters and to the series as a whole, each in its row and in the graph. */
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
export { dropUnregisteredIdentityTokens } from './identityTokens';
export { getSeriesBible, SERIES_BIBLE_SET_COLS, updateSeriesBible } from './seriesBibleGraph';
