export * from './budgets';
export * from './systemBlocks';
export * from './tool';
