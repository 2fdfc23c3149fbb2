export * from './citations';
export * from './drives';
export * from './engines';
export * from './items';
export * from './network';
export * from './seeds';
