export * from './answer';
export * from './plan';
export * from './text';
