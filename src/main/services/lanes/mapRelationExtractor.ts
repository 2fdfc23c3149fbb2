import type Anthropic from '@anthropic-ai/sdk';
import { inGroupsOf } from '../../../shared/common/inGroupsOf';
import { asList, isOneOf, isRecord, textOrNull } from '../../../shared/common/unknownValues';
import type { LaneTool } from '../ai/structuredOutput';
import { letOthersWork } from '../tasks/inSlices';
import { type Answer, claudePath, geminiPath, LaneEngine, localPath, type StructuredLane } from './laneRequest';
import type { LocalEngineOptions } from './localPass';

const RELATION_KINDS = ['direction', 'distance', 'near'] as const;

export interface DescribedPlace {
  name: string;
  description: string;
}

export interface RelationHint {
  fromRef: string;
  toRef: string;
  relationKind: (typeof RELATION_KINDS)[number];
  bearing: string | null;
  distanceLabel: string | null;
}

/** Reads out of the places' descriptions where they lie relative to each other. */
export interface RelationExtractor {
  /**
   * `onAnswers` gets the hints of each request as it ends, so that a later failure doesn't lose what was paid for.
   * `onUnanswered` hears when requests ended without a usable answer, such as one that was cut off.
   */
  extract(
    places: readonly DescribedPlace[],
    onAnswers?: (hints: RelationHint[]) => void,
    onUnanswered?: (unanswered: number, requests: number) => void,
  ): Promise<RelationHint[]>;
}

export const MAX_TOKENS = 4096;
const MOST_PLACES_IN_ONE_REQUEST = 200;
/** An answer has room for about a hundred relations, and one that is cut off is lost whole. */
const DESCRIPTIONS_PER_GROUP = 50;

export const RELATIONS_TOOL: LaneTool = {
  name: 'record_spatial_relations',
  description: 'Record relative spatial relations between the named places, drawn only from their text.',
  input_schema: {
    type: 'object',
    additionalProperties: false,
    required: ['relations'],
    properties: {
      relations: {
        type: 'array',
        description: 'Zero or more relative relations. Empty when the text implies no relative placement.',
        items: {
          type: 'object',
          additionalProperties: false,
          required: ['from_ref', 'to_ref', 'relation_kind'],
          properties: {
            from_ref: { type: 'string', description: 'The exact name of the source place. It must be on the list.' },
            to_ref: { type: 'string', description: 'The exact name of the reference place. It must be on the list.' },
            relation_kind: { type: 'string', enum: [...RELATION_KINDS] },
            bearing: { type: 'string', description: 'The compass bearing, if stated, such as "east" or "north-west".' },
            distance_label: {
              type: 'string',
              description: 'The distance in human words, if stated, such as "three days east".',
            },
          },
        },
      },
    },
  },
};

export const INSTRUCTIONS = `You extract RELATIVE spatial relations between places in a story world. You are given a list of places, each with a name and a description.

Call \`record_spatial_relations\` exactly once. For every relation that the descriptions imply between two listed places, put one item into \`relations\`. \`from_ref\` is the place being located and \`to_ref\` the place it is measured from: for "A lies east of B", \`from_ref\` is A, \`to_ref\` is B and the bearing is "east". \`relation_kind\` is:
- "direction" when a compass bearing is given. Set \`bearing\`, and \`distance_label\` too when a distance is stated.
- "distance" when only a distance or a travel time is given. Set \`distance_label\`.
- "near" for adjacency or proximity with neither.

Rules:
- Use the EXACT names from the list. Never invent a place, and never relate to a name that is not on the list.
- State each relation once; do not add its reverse.
- Do not emit containment ("within", "part of"). That is handled elsewhere.
- Judge only the text given, not what you know of real places. When nothing relative is implied, return an empty \`relations\` array.`;

const renderPlaces = (places: readonly DescribedPlace[]): string =>
  ['Places:', ...places.map(({ name, description }) => `- ${name}: ${description || '(no description)'}`)].join('\n');

const namesOf = (places: readonly DescribedPlace[]): Set<string> => new Set(places.map(({ name }) => name));

const joinsKnownPlaces = (fromRef: string, toRef: string, names: ReadonlySet<string>): boolean =>
  fromRef !== toRef && names.has(fromRef) && names.has(toRef);

export function toHint(raw: unknown, names: ReadonlySet<string>): RelationHint | null {
  if (!isRecord(raw) || !isOneOf(RELATION_KINDS, raw.relation_kind)) return null;
  const fromRef = textOrNull(raw.from_ref);
  const toRef = textOrNull(raw.to_ref);
  if (!fromRef || !toRef || !joinsKnownPlaces(fromRef, toRef, names)) return null;
  return {
    fromRef,
    toRef,
    relationKind: raw.relation_kind,
    bearing: textOrNull(raw.bearing),
    distanceLabel: textOrNull(raw.distance_label),
  };
}

/** How many lists `groupPlaces` would make. */
export const countRequests = (world: { places: number; described: number }): number =>
  world.places <= MOST_PLACES_IN_ONE_REQUEST ? 1 : Math.ceil(world.described / DESCRIPTIONS_PER_GROUP);

/**
 * The lists to send. In a large world each description is sent once, and beside it the bare names of the places that
 * it mentions, so that no relation is lost between two groups.
 */
export async function groupPlaces(places: readonly DescribedPlace[]): Promise<(readonly DescribedPlace[])[]> {
  if (places.length <= MOST_PLACES_IN_ONE_REQUEST) return [places];
  const placeWords = places.map(({ name }) => ({ name, words: name.toLowerCase().replace(/^the\s+/, '') }));
  const described = places.filter(({ description }) => description);
  const lists: DescribedPlace[][] = [];
  for (const group of inGroupsOf(described, DESCRIPTIONS_PER_GROUP)) {
    const groupNames = namesOf(group);
    const text = group.map(({ description }) => description.toLowerCase()).join('\n');
    const mentioned = placeWords.filter(({ name, words }) => !groupNames.has(name) && text.includes(words));
    lists.push([...group, ...mentioned.map(({ name }) => ({ name, description: '' }))]);
    await letOthersWork();
  }
  return lists;
}

const LANE: StructuredLane<readonly DescribedPlace[]> = {
  tool: RELATIONS_TOOL,
  instructions: INSTRUCTIONS,
  render: renderPlaces,
  outputTokens: () => MAX_TOKENS,
  idOf: () => 'map-relations',
  stage: 'map-relations-local',
  label: 'map relations',
  cutWarning: (provider) =>
    provider === 'ollama'
      ? '[map-relations-local] the answer hit the output budget — hints DISCARDED rather than banked partial'
      : '[map] relation extraction hit the output budget — hints DISCARDED rather than banked partial',
};

class RelationEngine extends LaneEngine implements RelationExtractor {
  async extract(
    places: readonly DescribedPlace[],
    onAnswers?: (hints: RelationHint[]) => void,
    onUnanswered?: (unanswered: number, requests: number) => void,
  ): Promise<RelationHint[]> {
    if (places.length < 2) return [];
    const names = namesOf(places);
    const readHints = ({ relations }: Answer) => asList(relations).flatMap((raw) => toHint(raw, names) ?? []);
    const lists = await groupPlaces(places);
    const replies = await this.ask(LANE, lists, (answer) => onAnswers?.(readHints(answer)));
    // An empty list says that there is no relation. Without a list nothing was said.
    const answers = replies.filter(({ relations }) => Array.isArray(relations));
    if (answers.length < lists.length) onUnanswered?.(lists.length - answers.length, lists.length);
    return answers.flatMap(readHints);
  }
}

export class ClaudeRelationExtractor extends RelationEngine {
  constructor(client?: Anthropic) {
    super(claudePath(client));
  }
}

export class GeminiRelationExtractor extends RelationEngine {
  constructor(apiKey?: string) {
    super(geminiPath(apiKey));
  }
}

export class OllamaRelationExtractor extends RelationEngine {
  constructor(opts?: LocalEngineOptions) {
    super(localPath(opts));
  }
}

/** Answers from a script, for the self-checks of the map. */
export class StubRelationExtractor implements RelationExtractor {
  constructor(private readonly hints: readonly RelationHint[]) {}

  async extract(places: readonly DescribedPlace[]): Promise<RelationHint[]> {
    const names = namesOf(places);
    return this.hints.filter(({ fromRef, toRef }) => joinsKnownPlaces(fromRef, toRef, names));
  }
}
