export { applyMerges, verifyMergeByQuery } from './apply';
export { listIdentityDecisions, rollbackMerges } from './rollback';
