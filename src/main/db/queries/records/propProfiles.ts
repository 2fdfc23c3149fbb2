import { PROP_FIELDS } from '../../../../shared/facts/bibleFields';
import type { PropProfile } from '../../../../shared/types/records/records';
import { schema } from '../../database';
import { cataloguedFields, recordStore, STRICT } from './recordStore';

export const {
  get: getPropProfile,
  list: listPropProfiles,
  upsert: upsertPropProfile,
  update: updatePropProfile,
  remove: deletePropProfile,
} = recordStore<PropProfile>()({ table: schema.propProfiles, fields: cataloguedFields(PROP_FIELDS, STRICT) });
