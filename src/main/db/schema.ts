import * as books from './tables/books';

/** Every table of a series database that stores query through the typed handle. */
export const schema = Object.freeze({
  ...books,
});
