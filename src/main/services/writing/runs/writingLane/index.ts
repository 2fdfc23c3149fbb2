/** What shapes a call for prose. Nothing here calls a model, touches a file or reads a database. */
export * from './fit';
export * from './prompt';
export * from './sizes';
