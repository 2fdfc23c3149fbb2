import { eq } from 'drizzle-orm';
import { byName } from '../../../../../shared/common/collator';
import { normalizeName } from '../../../../../shared/identity/names';
import {
  type CharacterRefResolution,
  NAME_MATCHES,
  type NameMatch,
} from '../../../../../shared/types/records/character';
import { schema } from '../../../database';
import { countRows } from '../../common/countRows';
import { listCharacterNames } from './characterProfiles';

/** Names are compared exactly: one that differs in a letter's case is another person. */
export const characterRefExists = (name: string): boolean =>
  countRows(schema.characterProfiles, eq(schema.characterProfiles.name, name)) > 0;

/** How closely a typed text means a stored name, if at all. */
function classifyNameMatch(typed: string, stored: string): NameMatch | null {
  if (typed === stored) return 'exact';
  const [asked, held] = [normalizeName(typed), normalizeName(stored)];
  if (asked === '' || !held.includes(asked)) return null;
  return asked === held ? 'normalized' : 'partial';
}

const closeness = (match: NameMatch): number => NAME_MATCHES.indexOf(match);

/** The stored names that a typed text may mean. It offers and never corrects: only one sure match can be chosen ahead. */
export function resolveCharacterRef(text: string): CharacterRefResolution {
  const typed = text.trim();
  const candidates = (typed === '' ? [] : listCharacterNames())
    .flatMap((name) => {
      const matchClass = classifyNameMatch(typed, name);
      return matchClass ? [{ name, matchClass }] : [];
    })
    .sort((one, other) => closeness(one.matchClass) - closeness(other.matchClass) || byName(one, other));
  const sure = candidates.filter(({ matchClass }) => matchClass !== 'partial');
  return {
    typed,
    matchClass: candidates[0]?.matchClass ?? 'none',
    candidates,
    autoSelectable: sure.length === 1 ? (sure[0]?.name ?? null) : null,
  };
}
