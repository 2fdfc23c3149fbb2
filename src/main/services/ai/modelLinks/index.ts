/** Providers retire and rename models: noticing that a chosen one is gone, and what could take its place. */
export * from './check';
export * from './families';
export * from './listing';
export * from './modelGone';
