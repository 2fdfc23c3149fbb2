export { applyMerges, verifyMergeByQuery } from './apply';
export { replaceValue } from './restatedFacts';
export { listIdentityDecisions, rollbackMerges } from './rollback';
