/**
 * A bundle is one gzip stream of: the magic, the length of the manifest (32 bits, little-endian), the manifest as JSON,
 * and the contents of its entries end to end.
 */

export const BUNDLE_MAGIC = 'TLB1';
export const BUNDLE_FORMAT_VERSION = 1;
export const BUNDLE_EXTENSION = '.kelmobundle';
export const COLLECTION_EXTENSION = '.kelmocollection';
export const BUNDLE_DB_ENTRY = 'taleweft.db';

/** The folders of a series that travel with its database. */
export const BUNDLE_DIRS = ['media', 'screenwriters'];

/** The tables whose rows a bundle counts, with the words for one and for many. */
export const BUNDLE_COUNTED = [
  { table: 'chapters', one: 'chapter or variant', many: 'chapters and variants' },
  { table: 'character_profiles', one: 'character', many: 'characters' },
  { table: 'location_profiles', one: 'location', many: 'locations' },
  { table: 'prop_profiles', one: 'prop', many: 'props' },
  { table: 'story_arcs', one: 'story arc', many: 'story arcs' },
  { table: 'secret_profiles', one: 'secret', many: 'secrets' },
  { table: 'roles', one: 'role', many: 'roles' },
  { table: 'reference_notes', one: 'reference', many: 'references' },
  { table: 'record_saves', one: 'save in History', many: 'saves in History' },
  { table: 'entity_images', one: 'picture', many: 'pictures' },
  { table: 'documents', one: 'manuscript', many: 'manuscripts' },
  { table: 'bible_facts', one: 'fact', many: 'facts' },
];

export const COUNT_TABLES = BUNDLE_COUNTED.map(({ table }) => table);
