export * from './catalog';
export * from './library';
export * from './suggestions';
