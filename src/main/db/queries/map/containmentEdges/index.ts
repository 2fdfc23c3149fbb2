export * from './carrierMemberships';
export * from './containmentView';
export * from './edges';
