import { SECRET_FIELDS } from '../../../../shared/facts/bibleFields';
import type { SecretProfile } from '../../../../shared/types/records/records';
import { schema } from '../../database';
import { cataloguedFields, recordStore, STRICT } from './recordStore';

export const {
  get: getSecretProfile,
  list: listSecretProfiles,
  upsert: upsertSecretProfile,
  update: updateSecretProfile,
} = recordStore<SecretProfile>()({ table: schema.secretProfiles, fields: cataloguedFields(SECRET_FIELDS, STRICT) });
