export { applyMerges, verifyMergeByQuery } from './apply';
export { restateFact } from './restatedFacts';
export { listIdentityDecisions, rollbackMerges } from './rollback';
