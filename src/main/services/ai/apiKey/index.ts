export * from './choice';
export { assertProvider, resolveProviderHost } from './environment';
export * from './keys';
export * from './localRun';
export * from './tiers';
