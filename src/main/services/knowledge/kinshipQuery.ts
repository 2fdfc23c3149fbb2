import { inNameOrder } from '../../../shared/common/collator';
import { groupBy } from '../../../shared/common/groupBy';
import { matchesQuery } from '../../../shared/common/listSearch';
import {
  impliedTypes,
  type KinshipTermMap,
  kinshipTerm,
  readsFromBothEnds,
  relationshipTypeFor,
} from '../../../shared/records/kinship';
import type {
  KinshipAudit,
  KinshipFilter,
  KinshipHop,
  KinshipMatch,
  KinshipPath,
  KinshipQueryResult,
  KinshipQuerySpec,
  KinshipStep,
  KinshipUnknown,
} from '../../../shared/types/knowledge/kinshipQuery';
import type { CharacterRelationship } from '../../../shared/types/records/character';
import type { RelationshipType } from '../../../shared/types/records/vocabulary';
import {
  type CharacterIdentity,
  listCharacterIdentities,
} from '../../db/queries/records/characters/characterIdentities';
import { listCharacterRelationships } from '../../db/queries/records/characters/characterRelationships';
import { kinshipTermMap, listRelationshipTypes } from '../../db/queries/records/vocabularies';

const DEFAULT_MAX_PATHS = 5000;

type Types = ReadonlyMap<string, RelationshipType>;
/** A stored tie as it is walked from one of its ends. */
type ReadTie = Omit<KinshipHop, 'term'>;

const inOrder = (texts: Iterable<string>): string[] => [...new Set(texts)].sort(inNameOrder);

type SortKey = string | number;

const compareKeys = (key: SortKey, otherKey: SortKey): number =>
  typeof key === 'number' ? key - Number(otherKey) : inNameOrder(key, String(otherKey));

function sortedBy<Item>(items: Iterable<Item>, keysOf: (item: Item) => SortKey[]): Item[] {
  const keyed = [...items].map((item) => ({ item, keys: keysOf(item) }));
  keyed.sort((entry, otherEntry) => {
    const orders = entry.keys.map((key, place) => compareKeys(key, otherEntry.keys[place] as SortKey));
    return orders.find((order) => order !== 0) ?? 0;
  });
  return keyed.map(({ item }) => item);
}

/** A type that says nothing from its other end is walked forwards only: being loved is another question than loving. */
const runsBothWays = (type: RelationshipType | undefined): boolean => !type || readsFromBothEnds(type);

/** A tie may be stored from both of its ends, since each row says how that end addresses the other. It is walked once. */
function tiesByStart(ties: CharacterRelationship[], types: Types): Map<string, ReadTie[]> {
  const tieByKey = new Map<string, ReadTie>();
  function add(tie: ReadTie): void {
    const key = JSON.stringify([tie.from, tie.to, tie.readType]);
    if (!tieByKey.has(key)) tieByKey.set(key, tie);
  }
  for (const { fromRef: from, toRef: to, relType } of ties) add({ from, to, storedType: relType, readType: relType });
  for (const { fromRef, toRef, relType: storedType } of ties) {
    const type = types.get(storedType);
    if (!runsBothWays(type)) continue;
    add({ from: toRef, to: fromRef, storedType, readType: relationshipTypeFor('to', storedType, type) });
  }
  return groupBy(tieByKey.values(), ({ from }) => from);
}

/** What the text never said can't be checked, and that isn't a no. But a no elsewhere settles it. */
function judge(
  { name, gender, occupation }: CharacterIdentity,
  filter: KinshipFilter | null,
): boolean | KinshipUnknown {
  let unknown: KinshipUnknown | null = null;
  if (filter?.gender) {
    if (gender === '') unknown = 'gender-unknown';
    else if (gender !== filter.gender) return false;
  }
  if (filter?.occupationContains) {
    if (occupation === '') unknown ??= 'occupation-unknown';
    else if (!matchesQuery([occupation], filter.occupationContains)) return false;
  }
  if (filter?.nameContains && !matchesQuery([name], filter.nameContains)) return false;
  return unknown ?? true;
}

function stepMatchesType(readType: string, { types: wantedTypes, category, followImplied }: KinshipStep, types: Types) {
  if (category && types.get(readType)?.category !== category) return false;
  if (wantedTypes.length === 0 || wantedTypes.includes(readType)) return true;
  return followImplied && impliedTypes(readType, types).some((type) => wantedTypes.includes(type));
}

const signature = ({ hops }: KinshipPath): string => hops.map(({ readType, to }) => `${readType}>${to}`).join('|');
const leadsThrough = ({ start, hops }: KinshipPath, name: string): boolean =>
  start === name || hops.some((hop) => hop.to === name);

/** The whole cast with its ties, read once for a question. */
interface Cast {
  people: Map<string, CharacterIdentity>;
  types: Types;
  terms: KinshipTermMap;
  ties: CharacterRelationship[];
  walkable: Map<string, ReadTie[]>;
}

function readCast(): Cast {
  const types = new Map(listRelationshipTypes().map((type) => [type.type, type]));
  const ties = listCharacterRelationships();
  return {
    people: new Map(listCharacterIdentities().map((person) => [person.name, person])),
    types,
    terms: kinshipTermMap(),
    ties,
    walkable: tiesByStart(ties, types),
  };
}

const personOf = ({ people }: Cast, name: string): CharacterIdentity =>
  people.get(name) ?? { name, gender: '', occupation: '' };

/** What the character is whom the tie is read from, to the one it leads to. */
const wordFor = (cast: Cast, { from, readType }: ReadTie): string =>
  kinshipTerm(readType, personOf(cast, from).gender, cast.terms, cast.types.get(readType)?.label ?? readType);

/** The ties of a character that a step follows. */
const tiesToFollow = ({ walkable, types }: Cast, name: string, step: KinshipStep): ReadTie[] =>
  (walkable.get(name) ?? []).filter((tie) => stepMatchesType(tie.readType, step, types));

type Test = (name: string, filter: KinshipFilter | null) => boolean;

/** Everyone who may start, with the word for what the required tie makes them. */
function findStarts(cast: Cast, { start, startTie }: KinshipQuerySpec, passesTest: Test): Map<string, string> {
  const starts = new Map<string, string>();
  for (const name of inOrder([...cast.people.keys()].filter((name) => passesTest(name, start)))) {
    const [tie] = startTie ? sortedBy(tiesToFollow(cast, name, startTie), ({ readType, to }) => [readType, to]) : [];
    if (tie) starts.set(name, wordFor(cast, tie));
    else if (!startTie) starts.set(name, '');
  }
  return starts;
}

interface Walk {
  paths: KinshipPath[];
  cyclesBroken: number;
  pathsTruncated: number;
}

function followStep(cast: Cast, paths: KinshipPath[], step: KinshipStep, cap: number, passesTest: Test): Walk {
  const walk: Walk = { paths: [], cyclesBroken: 0, pathsTruncated: 0 };
  for (const path of paths) {
    for (const tie of tiesToFollow(cast, path.end, step)) {
      if (leadsThrough(path, tie.to)) walk.cyclesBroken += 1;
      else if (!passesTest(tie.to, step.where)) continue;
      else if (walk.paths.length >= cap) walk.pathsTruncated += 1;
      else walk.paths.push({ ...path, hops: [...path.hops, { ...tie, term: wordFor(cast, tie) }], end: tie.to });
    }
  }
  return walk;
}

/** Answers a question over the ties of the cast, and says what it could not check, follow or carry on. */
export function assembleKinshipQuery(spec: KinshipQuerySpec): KinshipQueryResult {
  const cast = readCast();
  const unresolved = new Map<string, KinshipAudit['unresolved'][number]>();
  const testAt =
    (step: number): Test =>
    (name, filter) => {
      const verdict = judge(personOf(cast, name), filter);
      if (typeof verdict === 'boolean') return verdict;
      unresolved.set(JSON.stringify([name, step, verdict]), { name, step, reason: verdict });
      return false;
    };

  const starts = findStarts(cast, spec, testAt(0));
  const cap = spec.maxPaths > 0 ? spec.maxPaths : DEFAULT_MAX_PATHS;
  const walks: Walk[] = [];
  let paths: KinshipPath[] = [...starts.keys()].map((name) => ({ start: name, hops: [], end: name }));
  const funnel = [paths.length];
  for (const [place, step] of spec.steps.entries()) {
    const walk = followStep(cast, paths, step, cap, testAt(place + 1));
    walks.push(walk);
    paths = walk.paths;
    funnel.push(paths.length);
    if (paths.length === 0) break;
  }

  // The starts stand in order, and a step keeps the order of the paths that it carries on.
  const matches = new Map<string, KinshipMatch>();
  for (const path of paths) {
    const match = matches.get(path.start);
    if (match) match.paths.push(path);
    else matches.set(path.start, { name: path.start, term: starts.get(path.start) ?? '', paths: [path] });
  }

  const { people, types, ties } = cast;
  const sum = (count: 'cyclesBroken' | 'pathsTruncated') => walks.reduce((total, walk) => total + walk[count], 0);
  return {
    matches: [...matches.values()].map((match) => ({
      ...match,
      paths: sortedBy(match.paths, (path) => [signature(path)]),
    })),
    audit: {
      charactersConsidered: people.size,
      tiesInCorpus: ties.length,
      unresolved: sortedBy(unresolved.values(), ({ name, step, reason }) => [name, step, reason]),
      unresolvedCount: new Set([...unresolved.values()].map(({ name }) => name)).size,
      danglingRefs: inOrder(ties.flatMap(({ fromRef, toRef }) => [fromRef, toRef]).filter((name) => !people.has(name))),
      unregisteredTypes: inOrder(ties.map((tie) => tie.relType).filter((type) => !types.has(type))),
      cyclesBroken: sum('cyclesBroken'),
      pathsTruncated: sum('pathsTruncated'),
      backwardSkipped: ties.filter((tie) => !runsBothWays(types.get(tie.relType))).length,
      funnel,
    },
  };
}
