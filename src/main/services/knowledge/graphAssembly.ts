import { byName } from '../../../shared/common/collator';
import { groupBy } from '../../../shared/common/groupBy';
import type { Steps } from '../../../shared/common/steps';
import { arcId, characterNodeId, escId, locId, propId, subId } from '../../../shared/knowledge/graphIds';
import { norm } from '../../../shared/map/movement/presenceLadder';
import { variantBaseName, variantLabelOf } from '../../../shared/records/variantNames';
import type { EdgeKind, GraphMetadata, VariantIdentity, WholeGraph } from '../../../shared/types/knowledge/graphView';
import type { CharacterRecord } from '../../../shared/types/records/character';
import type { KnowledgeLocation, KnowledgeStoryArc, PropProfile } from '../../../shared/types/records/records';
import { currentDatabasePath, runInSeriesContext } from '../../db/database';
import { keptUntilWritten } from '../../db/keptUntilWritten';
import { listPlaces, listRelations } from '../../db/queries/map/mapPlaces';
import { listTraversalEdges } from '../../db/queries/map/traversalEdges';
import { listCharacterProfiles } from '../../db/queries/records/characters/characterProfiles';
import {
  listCharacterRelationships,
  RELATIONSHIP_PROP_COLS,
} from '../../db/queries/records/characters/characterRelationships';
import * as characterVariants from '../../db/queries/records/characters/characterVariants';
import { listLocationContainments } from '../../db/queries/records/locationContainments';
import { listLocationProfiles } from '../../db/queries/records/locationProfiles';
import { listPropProfiles } from '../../db/queries/records/propProfiles';
import { listStoryArcs } from '../../db/queries/records/storyArcs';
import { countEventsByCharacter, countSharedEvents } from '../../db/queries/timeline/eventPresence';
import { readCanonicalNames, variantClassOf } from '../map/places/seedPlaces';
import { finishInSlices, letOthersWork } from '../tasks/inSlices';
import { addEdge, addNode, type Drawing, finishDrawing, newDrawing, pickProps } from './graphDrawing';

const CHARACTER_META_KEYS: (keyof CharacterRecord)[] = [
  'fullName',
  'age',
  'role',
  'occupation',
  'coreMotivation',
  'greatestFear',
  'fatalFlaw',
  'moralCode',
  'currentStatus',
  'secrets',
  'runningThreads',
  'arcStartState',
  'arcGrowthDirection',
  'arcEndState',
];
const LOCATION_META_KEYS: (keyof KnowledgeLocation)[] = [
  'locationType',
  'description',
  'atmosphere',
  'mood',
  'storySignificance',
  'keyFeatures',
];
const ARC_META_KEYS: (keyof KnowledgeStoryArc)[] = [
  'type',
  'summary',
  'setup',
  'crisisPoint',
  'resolution',
  'currentStatus',
];
const PROP_META_KEYS: (keyof PropProfile)[] = [
  'propType',
  'description',
  'narrativeFunction',
  'symbolism',
  'origin',
  'firstAppearance',
  'currentStatus',
  'contents',
  'tags',
];

/** The characters who exist in several versions, by their names. */
function assembleVariantIdentities(): Map<string, VariantIdentity> {
  const groups = characterVariants.groupVariants(characterVariants.listVariantLinks());
  return new Map(
    groups.flatMap((members) =>
      members.map((name) => [
        name,
        {
          label: variantLabelOf(name),
          baseName: variantBaseName(name),
          siblings: members.filter((other) => other !== name),
        },
      ]),
    ),
  );
}

function* drawCharacters(drawing: Drawing): Steps<void> {
  const characters = listCharacterProfiles();
  yield;
  const mentions = countEventsByCharacter();
  const variants = assembleVariantIdentities();
  for (const character of characters.sort(byName)) {
    const { name, role } = character;
    const variant = variants.get(name);
    addNode(drawing, {
      id: characterNodeId(name),
      label: name,
      type: 'Character',
      metadata: pickProps(character, CHARACTER_META_KEYS),
      weightInputs: { rawRole: role.trim(), mentions: mentions.get(name) ?? 0 },
      ...(variant && { variant }),
    });
  }
}

function drawCharacterTies(drawing: Drawing): void {
  for (const tie of listCharacterRelationships()) {
    addEdge(drawing, 'CHARACTER_REL', characterNodeId(tie.fromRef), characterNodeId(tie.toRef), {
      relType: tie.relType,
      metadata: pickProps(tie, RELATIONSHIP_PROP_COLS),
    });
  }
}

function drawLocations(drawing: Drawing): void {
  for (const location of listLocationProfiles().sort(byName)) {
    const { name, subLocations } = location;
    const id = locId(name);
    addNode(drawing, { id, label: name, type: 'Location', metadata: pickProps(location, LOCATION_META_KEYS) });
    for (const room of subLocations) {
      const roomId = subId(name, room.name);
      addNode(drawing, {
        id: roomId,
        label: room.name,
        type: 'SubLocation',
        metadata: pickProps(room, ['description']),
      });
      addEdge(drawing, 'HAS_SUBLOCATION', id, roomId);
    }
  }
}

type PlaceFinder = (name: string) => string;

/**
 * Finds the node of a place by whatever a scene or a prop calls it: in any case, as on the maps, and by each name that the
 * author has declared to be its own. An alias or a room's name means the one location that has it.
 */
function placeFinder({ nodes }: Drawing): PlaceFinder {
  function indexNames(): PlaceFinder {
    const locations = listLocationProfiles();
    const canonical = readCanonicalNames(locations);
    const ownNames = new Map(locations.map(({ name }) => [norm(name), locId(name)]));
    const otherNames = locations.flatMap(({ name, shortForm, aliases, subLocations }) => [
      ...[shortForm, ...aliases].map((called) => ({ called, id: locId(name) })),
      ...subLocations.map((room) => ({ called: room.name, id: subId(name, room.name) })),
    ]);
    const bearers = groupBy(otherNames, ({ called }) => norm(called));
    function find(key: string): string | undefined {
      const [bearer, another] = new Set(bearers.get(key)?.map(({ id }) => id));
      return ownNames.get(key) ?? (another === undefined ? bearer : undefined);
    }
    return (name) => find(norm(name)) ?? find(variantClassOf(canonical, name)) ?? locId(name);
  }
  let findOther: PlaceFinder | undefined;
  return (name) => {
    if (nodes.has(locId(name))) return locId(name);
    findOther ??= indexNames();
    return findOther(name);
  };
}

function drawLocationTies(drawing: Drawing): void {
  for (const relation of listRelations()) {
    addEdge(drawing, 'PLACE_RELATION', locId(relation.fromRef), locId(relation.toRef), {
      relType: relation.relationKind.toUpperCase(),
      metadata: pickProps(relation, ['bearing', 'distanceLabel']),
    });
  }
  for (const { childRef, parentRef, status } of listLocationContainments()) {
    addEdge(drawing, 'CONTAINS', locId(childRef), locId(parentRef), { relType: status.toUpperCase() || 'WITHIN' });
  }
}

/** A place that only the maps know is in the graph when a passage leads to it. */
function drawPassages(drawing: Drawing): void {
  const passages = listTraversalEdges('location');
  if (passages.length === 0) return;
  const placeKinds = new Map(listPlaces().map(({ name, placeKind }) => [name, placeKind]));
  for (const { refA, refB, connectionKind, note } of passages) {
    for (const name of [refA, refB]) {
      const placeKind = placeKinds.get(name);
      if (placeKind === undefined) continue;
      const metadata = { placeKind, mintedAt: 'traversal tie (map_places)' };
      addNode(drawing, { id: locId(name), label: name, type: 'Location', metadata });
    }
    addEdge(drawing, 'CONNECTS_TO', locId(refA), locId(refB), {
      relType: connectionKind.trim().toUpperCase() || undefined,
      metadata: { connectionKind, note, undirected: true },
    });
  }
}

const isWardrobe = (propType: string): boolean => /\bgarments?\b/i.test(propType);

/** A prop is in the graph when somebody or some place there has to do with it. */
function drawProp(drawing: Drawing, prop: PropProfile, placeId: PlaceFinder): void {
  const { name, propType } = prop;
  const id = propId(name);
  const tie = (kind: EdgeKind, relType: string, otherId: string, metadata?: GraphMetadata) => {
    if (drawing.nodes.has(otherId)) {
      addNode(drawing, { id, label: name, type: 'Prop', metadata: pickProps(prop, PROP_META_KEYS) });
    }
    const [source, target] = kind === 'PROP_AT_LOCATION' ? [id, otherId] : [otherId, id];
    addEdge(drawing, kind, source, target, { relType, metadata });
  };
  const tieToPerson = (kind: EdgeKind, relType: string, person: string, metadata?: GraphMetadata) => {
    if (person.trim() !== '') tie(kind, relType, characterNodeId(person.trim()), metadata);
  };

  tieToPerson('PROP_OWNER', 'owner', prop.owner);
  if (isWardrobe(propType)) tieToPerson('WARDROBE', 'wears', prop.owner, { propType });
  tieToPerson('PROP_HOLDER', 'holder', prop.currentHolder);
  if (isWardrobe(propType)) tieToPerson('WARDROBE', 'wears', prop.currentHolder, { propType });
  for (const person of prop.associatedCharacters) tieToPerson('PROP_ASSOCIATED', 'associated', person);
  const whereabouts = prop.lastKnownLocation.trim();
  if (whereabouts !== '') tie('PROP_AT_LOCATION', 'at', placeId(whereabouts));
}

function drawProps(drawing: Drawing, placeId: PlaceFinder): void {
  for (const prop of listPropProfiles()) drawProp(drawing, prop, placeId);
}

/** How often somebody was at a place, by whatever names the scenes call that. */
function* drawCoPresence(drawing: Drawing, placeId: PlaceFinder): Steps<void> {
  const stays = new Map<string, { person: string; place: string; events: number }>();
  for (const { character, location, events } of yield* countSharedEvents()) {
    const [person, place] = [characterNodeId(character), placeId(location)];
    const stay = `${person}|${place}`;
    stays.set(stay, { person, place, events: events + (stays.get(stay)?.events ?? 0) });
  }
  for (const { person, place, events } of stays.values()) {
    addEdge(drawing, 'CO_PRESENT_AT', person, place, { metadata: { events }, rows: events });
    yield;
  }
}

function drawStoryArcs(drawing: Drawing): void {
  for (const arc of listStoryArcs().sort(byName)) {
    const id = arcId(arc.name);
    addNode(drawing, { id, label: arc.name, type: 'StoryArc', metadata: pickProps(arc, ARC_META_KEYS) });
    for (const point of arc.escalationPoints) {
      const { description, episodeNumber: chapter } = point;
      const pointId = escId(arc.name, description, chapter);
      addNode(drawing, {
        id: pointId,
        label: description || `Escalation @ ${chapter}`,
        type: 'EscalationPoint',
        metadata: { ...pickProps(point, ['description']), chapter },
      });
      addEdge(drawing, 'HAS_ESCALATION', id, pointId, { metadata: chapter === 0 ? {} : { chapter } });
    }
  }
}

/** In this order: a place of the bible comes before the same place of the maps, and a prop after those it belongs to. */
const STEPS: ((drawing: Drawing, placeId: PlaceFinder) => Steps<void> | void)[] = [
  ...[drawCharacters, drawCharacterTies, drawLocations, drawLocationTies, drawPassages],
  ...[drawProps, drawCoPresence, drawStoryArcs],
];

/**
 * The whole story as the series tells it. An edge to something that has no record is dangling, and kept apart. The
 * drawing and its audit are asked for together, and share one answer.
 */
export const assembleGraph = keptUntilWritten(
  (): Promise<WholeGraph> =>
    // On a connection of its own: the author may open another series between two steps.
    runInSeriesContext(currentDatabasePath(), async () => {
      const drawing = newDrawing();
      const placeId = placeFinder(drawing);
      for (const draw of STEPS) {
        await letOthersWork();
        const steps = draw(drawing, placeId);
        if (steps) await finishInSlices(steps);
      }
      const graph = finishDrawing(drawing);
      // To write it out for the page takes a turn of its own.
      await letOthersWork();
      return graph;
    }),
);

export async function getWholeGraph(): Promise<Omit<WholeGraph, 'danglingEdges'>> {
  const { nodes, edges, kinds } = await assembleGraph();
  return { nodes, edges, kinds };
}
