export * from './clusters';
export * from './engines';
export * from './prompt';
