import type { ContextDemand } from '../../../../../shared/types/ai/localModels';
import { BRIEF_CAST_DEPTH_LABEL, type BriefCastDepth } from '../../../../../shared/types/writing/brief';
import type { WritingFitRemedy, WritingUnit } from '../../../../../shared/types/writing/writingRun';
import { nextStandardWindow, requiredContext } from '../../../ai/ollama/ollamaContext/sizing';
import { unitOutputTokens } from './sizes';

/** From the shallowest brief to the deepest. */
export const CAST_DEPTH_ORDER = Object.keys(BRIEF_CAST_DEPTH_LABEL) as BriefCastDepth[];

/** The answer is reckoned at the unit's standard length, whatever a call asks for. */
export const writingContextDemand = (call: {
  systemChars: number;
  briefChars: number;
  instructionChars: number;
  unit: WritingUnit;
}): ContextDemand => ({
  schemaChars: 0,
  systemChars: call.systemChars,
  inputChars: call.briefChars + call.instructionChars,
  outputTokens: unitOutputTokens(call.unit),
});

interface FitInput {
  demand: ContextDemand;
  window: number;
  castDepth?: BriefCastDepth;
  briefCharsByDepth?: Partial<Record<BriefCastDepth, number>>;
  instructionChars?: number;
}

export interface WritingFitVerdict {
  fits: boolean;
  floor: number;
  window: number;
  remedies: WritingFitRemedy[];
  /** It doesn't fit, and nothing would make it. */
  exhausted: boolean;
}

function shallowerBriefs(input: FitInput): WritingFitRemedy[] {
  const { demand, window, castDepth, briefCharsByDepth, instructionChars = 0 } = input;
  if (!castDepth) return [];
  return CAST_DEPTH_ORDER.slice(0, CAST_DEPTH_ORDER.indexOf(castDepth)).flatMap((depth): WritingFitRemedy[] => {
    const briefChars = briefCharsByDepth?.[depth];
    if (briefChars === undefined) return [];
    const floor = requiredContext({ ...demand, inputChars: briefChars + instructionChars });
    const detail = `${BRIEF_CAST_DEPTH_LABEL[depth]} — ${floor} tokens`;
    return floor <= window ? [{ kind: 'cast-depth', to: depth, floor, detail }] : [];
  });
}

function largerWindow(floor: number): WritingFitRemedy[] {
  const bigger = nextStandardWindow(floor);
  const detail = `a model served at ${bigger} tokens — the floor does not change, the window does`;
  return bigger === null ? [] : [{ kind: 'window', to: String(bigger), floor, detail }];
}

/** A brief that doesn't fit is refused, never cut: a model that is given too much reads only the end of it. */
export function writingFit(input: FitInput): WritingFitVerdict {
  const { window } = input;
  const floor = requiredContext(input.demand);
  const fits = floor <= window;
  const remedies = fits ? [] : [...shallowerBriefs(input), ...largerWindow(floor)];
  return { fits, floor, window, remedies, exhausted: !fits && remedies.length === 0 };
}

export function refusalMessage({ fits, floor, window, remedies, exhausted }: WritingFitVerdict): string {
  if (fits) return '';
  const wayOut = exhausted
    ? 'Neither a shallower brief nor a larger standard window closes the gap, and there is only one size of piece to ask for, so this brief cannot be written locally as it stands.'
    : `Reachable instead: ${remedies.map(({ detail }) => detail).join(' · ')}.`;
  return `This needs ${floor} tokens of context and the model is serving ${window}. Nothing was sent — trimming the brief to fit would mean the model reads only the end of it. ${wayOut}`;
}
