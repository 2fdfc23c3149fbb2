export * from './answer';
export * from './batchExtractors';
export * from './localExtractor';
export * from './passes';
