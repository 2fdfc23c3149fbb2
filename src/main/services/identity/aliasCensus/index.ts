export * from './bodies';
export * from './contestedScalars';
export * from './corpus';
export * from './storageAudit';
