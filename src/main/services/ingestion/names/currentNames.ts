import { groupBy } from '../../../../shared/common/groupBy';
import { asText, isOneOf } from '../../../../shared/common/unknownValues';
import type { CataloguedKind } from '../../../../shared/facts/bibleFields';
import { CARRIED_SITES, fieldOfColumn, KIND_OF_NAMING_TABLE, SITES } from '../../../../shared/identity/nameSites';
import { partedTest } from '../../../../shared/identity/partedNames';
import { survivingNames } from '../../../../shared/identity/survivingNames';
import { MERGE_SUBJECT_KINDS, type MergeSubjectKind } from '../../../../shared/types/identity/identity';
import { listDecidedSpellings, listSpellings } from '../../../db/queries/facts/spellings';
import { listRejections } from '../../../db/queries/identity/ledger';
import { listMergeCanonicals } from '../../../db/queries/map/containmentEdges';
import type { Named } from '../findings/itemMerge';
import { storedRowOf } from '../findings/recordFields';

/**
 * A manuscript goes on calling somebody by the name that the author has merged into another, or replaced. In the bible
 * it means the record of today: a new one beside it would be asked about all over again.
 */

/** What the names in a candidate's fields are names of. */
const NAMES_IN: Record<string, Record<string, readonly MergeSubjectKind[]>> = {
  character: { name: ['character'] },
  location: { name: ['location'] },
  prop: { name: ['prop'] },
  relationship: { from: ['character'], to: ['character'] },
  skill: { character: ['character'] },
  containment: { child: ['location'], parent: ['location'] },
};
for (const { table, column, kinds } of [...SITES, ...CARRIED_SITES]) {
  const type = KIND_OF_NAMING_TABLE[table];
  if (type) NAMES_IN[type] = { ...NAMES_IN[type], [fieldOfColumn(column)]: kinds };
}

export const holdsNames = (type: string, field: string): boolean => NAMES_IN[type]?.[field] !== undefined;

export const hasRecord = (kinds: readonly CataloguedKind[], name: string): boolean =>
  kinds.some((kind) => storedRowOf(kind, name));

/** The one name among these, if there is no other. */
const onlyOne = (names: readonly string[]): string | undefined => (new Set(names).size === 1 ? names[0] : undefined);

/** Names that are only spelled otherwise, but for those that she has called another subject. */
function spelledLike(kind: CataloguedKind, name: string, spellings: readonly string[]): readonly string[] {
  if (spellings.length === 0 || !isOneOf(MERGE_SUBJECT_KINDS, kind)) return spellings;
  const areParted = partedTest(listRejections(kind));
  return spellings.filter((other) => !areParted(name, other));
}

/**
 * The record whose name is only spelled otherwise. Of two that she keeps apart, the one with the same letters is meant; where nobody can
 * tell, neither.
 */
export function recordSpelledLike(kinds: readonly CataloguedKind[], name: string): string | undefined {
  const spellings = kinds.flatMap((kind) =>
    spelledLike(kind, name, listSpellings(kind, name)).filter((other) => storedRowOf(kind, other)),
  );
  const letters = (text: string): string => text.normalize().toLowerCase();
  return onlyOne(spellings) ?? onlyOne(spellings.filter((other) => letters(other) === letters(name)));
}

/** Who bears these former names by now. */
const successorsOf = (kind: MergeSubjectKind, formerNames: readonly string[]): string[] =>
  formerNames.flatMap((former) => {
    const latest = latestName(kind, former);
    return latest === former ? [] : latest;
  });

/** Who is meant today by a name: whoever bears it, then whom she has made of its bearer, then whoever is only spelled otherwise. */
export function currentName(kinds: readonly MergeSubjectKind[], name: string): string {
  if (name === '' || hasRecord(kinds, name)) return name;
  const decided = listDecidedSpellings(name);
  const [successor] = kinds.flatMap((kind) => successorsOf(kind, decided.includes(name) ? [name] : []));
  return (
    successor ??
    recordSpelledLike(kinds, name) ??
    onlyOne(kinds.flatMap((kind) => successorsOf(kind, spelledLike(kind, name, decided)))) ??
    name
  );
}

/** Whom she has made of somebody by merges and renames. The name itself, where nobody stands at their end. */
export function latestName(kind: MergeSubjectKind, name: string): string {
  const merges = listMergeCanonicals(kind);
  const last = merges.findLastIndex(({ losingRef }) => losingRef === name);
  if (last < 0) return name;
  // In the order of the decisions: names that were swapped would lead back and forth for ever.
  const survivor = merges
    .slice(last)
    .reduce((at, { losingRef, canonicalRef }) => (at === losingRef ? canonicalRef : at), name);
  return storedRowOf(kind, survivor) ? survivor : name;
}

/** For each name, those that she has merged into it, or that it has replaced. */
export function listFormerNames(kind: MergeSubjectKind): Map<string, string[]> {
  const survivors = groupBy(survivingNames(listMergeCanonicals(kind)), ([, now]) => now);
  return new Map([...survivors].map(([now, pairs]) => [now, pairs.map(([former]) => former)]));
}

/** A finding with the names of today in all its fields, or with those that `nameNow` answers. */
export function underCurrentNames<Found extends Named>(candidate: Found, nameNow = currentName): Found {
  const { candidateType: type } = candidate;
  const goesByName = isOneOf(MERGE_SUBJECT_KINDS, type);
  const payload = { ...candidate.payload };
  if (goesByName) payload.name = asText(payload.name) || candidate.title;
  for (const [field, kinds] of Object.entries(NAMES_IN[type] ?? {})) {
    const today = (name: unknown) => (typeof name === 'string' ? nameNow(kinds, name) : name);
    const value = payload[field];
    if (value !== undefined) payload[field] = Array.isArray(value) ? [...new Set(value.map(today))] : today(value);
  }
  return { ...candidate, payload, title: goesByName ? asText(payload.name) : candidate.title };
}
