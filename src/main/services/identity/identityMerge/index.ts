export { applyMerges, verifyMergeByQuery } from './apply';
export { type Replaced, replaceValue } from './restatedFacts';
export { listIdentityDecisions, rollbackMerges } from './rollback';
