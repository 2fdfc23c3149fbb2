export { applyMerges, declinedFields, verifyMergeByQuery } from './apply';
export { moveNameForGood } from './nameMoves';
export { type Replaced, replaceValue } from './restatedFacts';
export { listIdentityDecisions, rollbackMerges } from './rollback';
