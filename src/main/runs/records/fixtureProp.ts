import { PROP_FIELDS } from '../../../shared/facts/bibleFields';
import type { PropProfile } from '../../../shared/types/records';

/** A prop with a value of its own in every field. */
export const fixtureProp = (name: string): PropProfile =>
  Object.assign(
    { name },
    ...PROP_FIELDS.map(({ field, kind }) => ({
      [field]: kind === 'array' ? [`${field}-a`, `${field}-b`] : `${field}-value`,
    })),
  );
