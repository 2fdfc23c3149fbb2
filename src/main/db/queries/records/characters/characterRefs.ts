import { eq } from 'drizzle-orm';
import { inListOrder } from '../../../../../shared/common/collator';
import { groupBy } from '../../../../../shared/common/groupBy';
import { normalizeName } from '../../../../../shared/identity/names';
import type { NameReader } from '../../../../../shared/timeline/sceneCast';
import {
  type CharacterRefResolution,
  NAME_MATCHES,
  type NameMatch,
} from '../../../../../shared/types/records/character';
import { schema } from '../../../database';
import { countRows } from '../../common/countRows';
import { listAliasedCharacters, listCharacterNames } from './characterProfiles';

/** Names are compared exactly: one that differs in a letter's case is another person. */
export const characterRefExists = (name: string): boolean =>
  countRows(schema.characterProfiles, eq(schema.characterProfiles.name, name)) > 0;

/** Reads the names that a scene calls people by: another name of exactly one character means that one. */
export function characterNameReader(): NameReader {
  const names = new Set(listCharacterNames());
  const bearers = groupBy(
    listAliasedCharacters().flatMap(({ name, aliases }) => aliases.map((alias) => ({ name, alias: alias.trim() }))),
    ({ alias }) => alias,
  );
  return (usedName) => {
    const [bearer, another] = names.has(usedName) ? [] : new Set(bearers.get(usedName)?.map(({ name }) => name));
    return bearer === undefined || another !== undefined ? usedName : bearer;
  };
}

/** How closely a typed text means a stored name, if at all. */
function classifyNameMatch(typedName: string, storedName: string): NameMatch | null {
  if (typedName === storedName) return 'exact';
  const [typedForm, storedForm] = [normalizeName(typedName), normalizeName(storedName)];
  if (typedForm === '' || !storedForm.includes(typedForm)) return null;
  return typedForm === storedForm ? 'normalized' : 'partial';
}

const closeness = (match: NameMatch): number => NAME_MATCHES.indexOf(match);

/**
 * The characters that a typed text may mean, be it by another name of theirs. It offers and never corrects: only one sure
 * match can be chosen ahead.
 */
export function resolveCharacterRef(text: string): CharacterRefResolution {
  const typed = text.trim();
  const aliasesOf = new Map(listAliasedCharacters().map(({ name, aliases }) => [name, aliases]));
  const candidates = (typed === '' ? [] : listCharacterNames())
    .flatMap((name) => {
      const matches = [name, ...(aliasesOf.get(name) ?? [])].map((known) => classifyNameMatch(typed, known));
      const matchClass = NAME_MATCHES.find((match) => matches.includes(match));
      return matchClass ? [{ name, matchClass }] : [];
    })
    .sort((one, other) => closeness(one.matchClass) - closeness(other.matchClass) || inListOrder(one, other));
  const sure = candidates.filter(({ matchClass }) => matchClass !== 'partial');
  return {
    typed,
    matchClass: candidates[0]?.matchClass ?? 'none',
    candidates,
    autoSelectable: sure.length === 1 ? (sure[0]?.name ?? null) : null,
  };
}
