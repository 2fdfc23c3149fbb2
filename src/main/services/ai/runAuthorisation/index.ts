export * from './door';
export * from './headlessAsks';
export * from './spendQuestion';
