import { vocabToken } from '../../../../shared/records/kinship';
import type { BibleActor } from '../../../../shared/types/facts/bible';
import { LENIENT } from '../../../db/queries/records/recordStore';
import { genderExists, pronounSetExists } from '../../../db/queries/records/vocabularies';

/** What a tool said about a character's gender or pronouns in words that the series doesn't have. */
export interface IdentityTokenDrop {
  field: 'gender' | 'pronouns';
  value: string;
}

const registered = { gender: genderExists, pronouns: pronounSetExists };

/** Takes out what a tool can't say. It is never bent to the nearest word, and an author's own words pass as they are. */
export function dropUnregisteredIdentityTokens<Fields extends object>(
  fields: Fields,
  actor: BibleActor,
): { fields: Fields; dropped: IdentityTokenDrop[] } {
  if (actor === 'human') return { fields, dropped: [] };
  const acceptedFields: Fields & Partial<Record<keyof typeof registered, unknown>> = { ...fields };
  const dropped: IdentityTokenDrop[] = [];
  for (const field of ['gender', 'pronouns'] as const) {
    const value = LENIENT.text(acceptedFields[field]);
    if (value === '') continue;
    const token = vocabToken(value);
    if (registered[field](token)) Object.assign(acceptedFields, { [field]: token });
    else {
      delete acceptedFields[field];
      dropped.push({ field, value });
    }
  }
  return { fields: acceptedFields, dropped };
}
