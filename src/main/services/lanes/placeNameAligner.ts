import type Anthropic from '@anthropic-ai/sdk';
import { inGroupsOf } from '../../../shared/common/inGroupsOf';
import { asList, isRecord, textOrNull } from '../../../shared/common/unknownValues';
import type { AlignmentProposal } from '../../../shared/types/ai/lanes';
import type { LaneTool } from '../ai/structuredOutput';
import { type Answer, claudePath, geminiPath, LaneEngine, localPath, type StructuredLane } from './laneRequest';
import type { LocalEngineOptions } from './localPass';

type Names = readonly string[];

/** Proposes which names of an imported map are places of the bible under another spelling. */
export interface PlaceNameAligner {
  /**
   * `onAnswers` gets the proposals of each request as it ends, so that a later failure doesn't lose what was paid for.
   * `onUnanswered` hears when requests ended without a usable answer.
   */
  align(
    importNames: Names,
    bibleNames: Names,
    onAnswers?: (proposals: AlignmentProposal[]) => void,
    onUnanswered?: (unanswered: number, requests: number) => void,
  ): Promise<AlignmentProposal[]>;
}

export const MAX_TOKENS = 4096;
const MOST_NAMES_IN_ONE_REQUEST = 300;
/** Few enough for the answer to fit even when every one of them has a match. */
const IMPORTED_NAMES_PER_GROUP = 100;

export const ALIGNMENTS_TOOL: LaneTool = {
  name: 'record_place_alignments',
  description:
    'Record which imported place names are aliases of existing story-bible place names, drawn only from the two lists.',
  input_schema: {
    type: 'object',
    additionalProperties: false,
    required: ['alignments'],
    properties: {
      alignments: {
        type: 'array',
        description: 'Zero or more alias pairs. Empty when no imported name confidently matches a bible place.',
        items: {
          type: 'object',
          additionalProperties: false,
          required: ['import_name', 'bible_name'],
          properties: {
            import_name: { type: 'string', description: 'The exact name from the IMPORTED list.' },
            bible_name: { type: 'string', description: 'The exact name from the BIBLE list that it aliases.' },
          },
        },
      },
    },
  },
};

export const INSTRUCTIONS = `You align place names from an imported fantasy map with an author's story-bible places. You are given two lists: IMPORTED names, from a map export, and BIBLE names, the author's canonical places.

Call \`record_place_alignments\` exactly once. Put a pair (\`import_name\`, \`bible_name\`) into \`alignments\` only when an imported name is confidently the SAME place as a bible name under a different spelling: punctuation, apostrophes, hyphenation, spacing, articles ("The Keep" and "Keep") or minor transliteration variants.

Rules:
- Use the EXACT strings from the lists. Never invent a name.
- Never pair names that merely sound alike but may well be different places: two towns can share a root word.
- At most one bible name per imported name.
- When unsure, leave the pair out. A missed alignment can still be made later; a wrong merge corrupts the bible.
- Most imported names have no match. When nothing aligns, return an empty \`alignments\` array.`;

const bulletList = (names: Names): string[] => names.map((name) => `- ${name}`);

const renderLists = (importNames: Names, bibleNames: Names): string =>
  ['IMPORTED names:', ...bulletList(importNames), '', 'BIBLE names:', ...bulletList(bibleNames)].join('\n');

function toProposal(raw: unknown): AlignmentProposal | null {
  if (!isRecord(raw)) return null;
  const importName = textOrNull(raw.import_name);
  const bibleName = textOrNull(raw.bible_name);
  return importName && bibleName ? { importName, bibleName } : null;
}

/** Keeps the first proposal for each imported name, provided that it pairs two different names of the two lists. */
export function sanitizeProposals(
  proposals: readonly AlignmentProposal[],
  importNames: Names,
  bibleNames: Names,
): AlignmentProposal[] {
  const unpaired = new Set(importNames);
  const inBible = new Set(bibleNames);
  return proposals.filter(
    ({ importName, bibleName }) => importName !== bibleName && inBible.has(bibleName) && unpaired.delete(importName),
  );
}

const LANE: StructuredLane<{ importNames: Names; bibleNames: Names }> = {
  tool: ALIGNMENTS_TOOL,
  instructions: INSTRUCTIONS,
  render: ({ importNames, bibleNames }) => renderLists(importNames, bibleNames),
  outputTokens: () => MAX_TOKENS,
  idOf: () => 'place-align',
  stage: 'place-align-local',
  label: 'place alignment',
  cutWarning: (provider) =>
    provider === 'ollama'
      ? '[place-align-local] the answer hit the output budget — proposals DISCARDED rather than banked partial'
      : '[terrain] name alignment hit the output budget — proposals DISCARDED rather than banked partial',
};

class AlignerEngine extends LaneEngine implements PlaceNameAligner {
  async align(
    importNames: Names,
    bibleNames: Names,
    onAnswers?: (proposals: AlignmentProposal[]) => void,
    onUnanswered?: (unanswered: number, requests: number) => void,
  ): Promise<AlignmentProposal[]> {
    if (importNames.length === 0 || bibleNames.length === 0) return [];
    const isLong = importNames.length + bibleNames.length > MOST_NAMES_IN_ONE_REQUEST;
    const groups = isLong ? inGroupsOf(importNames, IMPORTED_NAMES_PER_GROUP) : [importNames];
    const readProposals = (answers: Answer[]) => {
      const proposals = answers.flatMap(({ alignments }) => asList(alignments)).flatMap((raw) => toProposal(raw) ?? []);
      return sanitizeProposals(proposals, importNames, bibleNames);
    };
    const lists = groups.map((group) => ({ importNames: group, bibleNames }));
    const answers = await this.ask(LANE, lists, (answer) => onAnswers?.(readProposals([answer])));
    if (answers.length < lists.length) onUnanswered?.(lists.length - answers.length, lists.length);
    return readProposals(answers);
  }
}

export class ClaudePlaceNameAligner extends AlignerEngine {
  constructor(client?: Anthropic) {
    super(claudePath(client));
  }
}

export class GeminiPlaceNameAligner extends AlignerEngine {
  constructor(apiKey?: string) {
    super(geminiPath(apiKey));
  }
}

export class OllamaPlaceNameAligner extends AlignerEngine {
  constructor(opts?: LocalEngineOptions) {
    super(localPath(opts));
  }
}

/** Answers from a script, for the self-checks of the terrain import. */
export class StubPlaceNameAligner implements PlaceNameAligner {
  constructor(private readonly proposals: readonly AlignmentProposal[]) {}

  async align(importNames: Names, bibleNames: Names): Promise<AlignmentProposal[]> {
    return sanitizeProposals(this.proposals, importNames, bibleNames);
  }
}
