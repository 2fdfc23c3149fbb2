/** What can be done to characters and to the series as a whole, each in its row and in the graph. */

export { getSeriesBible, updateSeriesBible } from '../seriesBibleGraph';
export { mergeCharacters } from './characterMerge';
export { addCharacterSkill, getCharacterSkills, removeCharacterSkill } from './characterSkills';
export {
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
} from './characterTies';
export * from './characterVariants';
export { dropUnregisteredIdentityTokens } from './identityTokens';
