import { asText, isOneOf } from '../../../../shared/common/unknownValues';
import { isCatalogued } from '../../../../shared/facts/bibleFields';
import { CARRIED_SITES, fieldOfColumn, KIND_OF_NAMING_TABLE, SITES } from '../../../../shared/identity/nameSites';
import { MERGE_SUBJECT_KINDS, type MergeSubjectKind } from '../../../../shared/types/identity/identity';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import { listMergeCanonicals } from '../../../db/queries/map/containmentEdges';
import { type ChangedNames, underNames } from '../chapters/changedNames';
import { identityKey } from '../reading/itemMerge';
import { SET_COLS } from './adapter';
import { presentFields, storedRowOf } from './enrichment';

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

/** As given, then with the other apostrophe and with accents as signs of their own or not: an AI writes now one, now another. */
const spellingsOf = (name: string): Set<string> =>
  new Set(
    [name, name.replaceAll('’', "'"), name.replaceAll("'", '’')].flatMap((text) => [
      text,
      text.normalize('NFC'),
      text.normalize('NFD'),
    ]),
  );

/** A record that bears the name is the one that is meant, whoever had it before. */
export function currentName(kinds: readonly MergeSubjectKind[], name: string): string {
  if (name === '') return name;
  for (const spelling of spellingsOf(name)) {
    if (kinds.some((kind) => storedRowOf(kind, spelling))) return spelling;
    const now = kinds.map((kind) => latestName(kind, spelling)).find((latest) => latest !== spelling);
    if (now !== undefined) return now;
  }
  return name;
}

export function latestName(kind: MergeSubjectKind, name: string): string {
  const merges = listMergeCanonicals(kind);
  const last = merges.findLastIndex(({ losingRef }) => losingRef === name);
  if (last < 0) return name;
  // In the order of the decisions: names that were swapped would lead back and forth for ever.
  const now = merges
    .slice(last)
    .reduce((at, { losingRef, canonicalRef }) => (at === losingRef ? canonicalRef : at), name);
  return storedRowOf(kind, now) ? now : name;
}

/**
 * Who is meant today by a name that only a draft has. Where the author has merged Beth into Beth Lane, and renamed her Ros
 * Lane when the draft did, its "Ros" is nobody else. `names` are those of the draft that she has changed in the bible too.
 */
export function nameReader(names: ChangedNames): typeof currentName {
  return (kinds, name) => {
    const now = currentName(kinds, name);
    const former = underNames(names, name);
    if (now !== name || former === name || kinds.some((kind) => storedRowOf(kind, name))) return now;
    const through = currentName(kinds, former);
    return through === former ? name : through;
  };
}

/** A scene "Ros at the mill" is the bible's "Beth at the mill": a rename leaves the titles of scenes as they are. */
function underHeldTitle(candidate: IngestionCandidate, names: ChangedNames): IngestionCandidate {
  const { candidateType: type, title, payload } = candidate;
  if (names.size === 0 || !isCatalogued(type)) return candidate;
  const held = (ref: string): string => {
    const former = underNames(names, ref);
    return !storedRowOf(type, ref) && storedRowOf(type, former) ? former : ref;
  };
  const key = type === 'setup_payoff' ? 'setup' : 'name';
  const named = payload[key] ? { ...payload, [key]: held(asText(payload[key])) } : payload;
  return { ...candidate, title: held(title), payload: named };
}

type Named = Pick<IngestionCandidate, 'candidateType' | 'title' | 'payload'>;

export function underCurrentNames<Found extends Named>(candidate: Found, nameNow = currentName): Found {
  const { candidateType: type } = candidate;
  const goesByName = isOneOf(MERGE_SUBJECT_KINDS, type);
  const payload = { ...candidate.payload };
  if (goesByName) payload.name = asText(payload.name) || candidate.title;
  for (const [field, kinds] of Object.entries(NAMES_IN[type] ?? {})) {
    const today = (name: unknown) => (typeof name === 'string' ? nameNow(kinds, name) : name);
    const said = payload[field];
    if (said !== undefined) payload[field] = Array.isArray(said) ? [...new Set(said.map(today))] : today(said);
  }
  return { ...candidate, payload, title: goesByName ? asText(payload.name) : candidate.title };
}

/**
 * Hands on the candidates of one promotion under the names of today. Where a reading tells of one subject under two
 * names, the first value of a field stands: or the two would write over each other every time.
 */
export function currentNamesReader(
  draftNames: (documentId: string | null) => ChangedNames,
): (candidate: IngestionCandidate) => IngestionCandidate {
  const told = new Map<string, { toldAs: string; fields: string[] }>();
  return (candidate) => {
    const names = draftNames(candidate.documentId);
    const renamed = underHeldTitle(underCurrentNames(candidate, nameReader(names)), names);
    const [toldAs, subject] = [identityKey(candidate), `${candidate.runId} ${identityKey(renamed)}`];
    const earlier = told.get(subject);
    const isToldAgain = earlier !== undefined && earlier.toldAs !== toldAs;
    const columns = isCatalogued(candidate.candidateType) ? SET_COLS[candidate.candidateType] : [];
    const fields = Object.keys(presentFields(renamed.payload, columns));
    told.set(subject, { toldAs: earlier?.toldAs ?? toldAs, fields: [...(earlier?.fields ?? []), ...fields] });
    if (!isToldAgain) return renamed;
    const isNew = ([field]: [string, unknown]) => !earlier.fields.includes(field);
    return { ...renamed, payload: Object.fromEntries(Object.entries(renamed.payload).filter(isNew)) };
  };
}
