import { BRIEF_NO_TARGET, type BriefCastDepth, DEFAULT_BRIEF_OPTIONS } from '../../../../shared/types/writing/brief';
import { nextStandardWindow } from '../../../services/ai/ollama/ollamaContext/sizing';
import { assembleBriefFor } from '../../../services/writing/brief';
import {
  unitOutputTokens,
  WRITING_UNIT_ORDER,
  writingContextDemand,
  writingFit,
} from '../../../services/writing/runs/writingLane';

/** A floor is the smallest context window, in tokens, that holds a call and its answer. */

export const MEASURED_LOCAL_WINDOW = 32768;
const CALL = { systemChars: 600, instructionChars: 200 };

/** Worked out without the services, whose figure it checks. */
const independentFloor = (promptChars: number, outputTokens: number): number =>
  Math.ceil((promptChars / 4) * 1.25) + outputTokens;

export function verdictOf(floor: number): string {
  if (floor <= MEASURED_LOCAL_WINDOW) return 'FITS';
  const window = nextStandardWindow(floor);
  return window === null ? 'UNREACHABLE' : `needs ${window}`;
}

/** The brief of a section of the series in force, with its floor for each unit. */
export function measureBrief(castDepth: BriefCastDepth, sectionId: string = BRIEF_NO_TARGET) {
  const { report } = assembleBriefFor(sectionId, null, { ...DEFAULT_BRIEF_OPTIONS, castDepth });
  const castChars = report.sections.find(({ section }) => section === 'cast')?.characters ?? 0;
  const promptChars = CALL.systemChars + CALL.instructionChars + report.characters;
  const floors = WRITING_UNIT_ORDER.map((unit) => {
    const demand = writingContextDemand({ ...CALL, briefChars: report.characters, unit });
    const { floor, fits } = writingFit({ demand, window: MEASURED_LOCAL_WINDOW });
    const [byHand, withoutCast] = [promptChars, promptChars - castChars].map((characters) =>
      independentFloor(characters, unitOutputTokens(unit)),
    );
    return { unit, floor, fits, byHand, withoutCast };
  });
  return { ...report, castChars, floors };
}

export type MeasuredBrief = ReturnType<typeof measureBrief>;
