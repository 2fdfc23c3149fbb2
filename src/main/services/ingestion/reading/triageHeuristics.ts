import type { TriageType, TriageWorth } from '../../../../shared/types/ingestion/ingestion';
import { isTurnStart } from '../intake/dialogueTurns';

/** The free first look at a chunk. It spares the model only what is plainly a list or chaff. */

const TURN_FRACTION_TRANSCRIPT = 0.2;
const ALPHA_RATIO_FLOOR = 0.5;
const MIN_STOP_WORDS = 2;
const MIN_PROSE_CHARS = 40;
const TERMINAL_PUNCT_PROSE = 0.5;
const FIRST_PERSON_MUSING = 0.06;
const BULLET_NOTE_FRACTION = 0.3;
const DEFAULT_ESCALATE_BELOW = 0.6;

const TERMINAL_PUNCT = new Set(`.!?"')”’`);
const FIRST_PERSON = new Set("i i'm i've i'd i'll me my mine myself".split(' '));
const STOP_WORDS = new Set(
  'the a an and or but of to in on at for with is was were are be it that this as by from they he she'.split(' '),
);
const BULLET_RE = /^\s*(?:[-*•]|\d+[.)])\s/;

const WORTH_BY_TYPE: Record<TriageType, TriageWorth> = {
  book_prose: 'high',
  musing: 'medium',
  transcript: 'medium',
  note: 'low',
  boilerplate: 'skip',
};

interface TriageSignals {
  terminalPunctFrac: number;
  firstPersonFrac: number;
  /** Of lines that begin somebody's turn in a chat or an interview. */
  turnFrac: number;
  bulletSymbolFrac: number;
  /** Of letters in any script. */
  alphaRatio: number;
  stopWordCount: number;
  /** The stop words are English: a text in another script isn't chaff for lacking them. */
  inAnotherScript: boolean;
}

export interface HeuristicTriage {
  type: TriageType;
  worth: TriageWorth;
  confidence: number;
  signals: TriageSignals;
}

export const isWorthReading = (worth: string): boolean => worth === 'high' || worth === 'medium';

const clamp = (value: number): number => Math.min(Math.max(value, 0), 1);
const shareOf = <T>(elements: readonly T[], holds: (each: T) => boolean): number =>
  elements.filter(holds).length / (elements.length || 1);
const lengthOfRuns = (text: string, run: RegExp): number => text.length - text.replace(run, '').length;

/** Measures by what prose, notes, a chat and chaff differ. */
function computeSignals(text: string): TriageSignals {
  const lines = text.split('\n').filter((line) => line.trim() !== '');
  const words: string[] = text.toLowerCase().match(/[a-z']+/g) ?? [];
  const letters = lengthOfRuns(text, /[\p{L}\p{M}]+/gu);
  return {
    terminalPunctFrac: shareOf(lines, (line) => TERMINAL_PUNCT.has(line.trimEnd().slice(-1))),
    firstPersonFrac: shareOf(words, (word) => FIRST_PERSON.has(word)),
    turnFrac: shareOf(lines, isTurnStart),
    bulletSymbolFrac: shareOf(lines, (line) => BULLET_RE.test(line)),
    alphaRatio: letters / (text.length || 1),
    stopWordCount: words.filter((word) => STOP_WORDS.has(word)).length,
    inAnotherScript: lengthOfRuns(text, /[A-Za-z]+/g) * 2 < letters,
  };
}

/** The kind of text that the signals speak for, and how surely, from 0 to 1. */
function judge(text: string, isMarkedTranscript: boolean, signals: TriageSignals): [TriageType, confidence: number] {
  const { turnFrac, alphaRatio, bulletSymbolFrac, terminalPunctFrac, firstPersonFrac } = signals;
  if (turnFrac > TURN_FRACTION_TRANSCRIPT || isMarkedTranscript) {
    const margin = clamp((turnFrac - TURN_FRACTION_TRANSCRIPT) / (1 - TURN_FRACTION_TRANSCRIPT));
    return ['transcript', 0.55 + 0.4 * margin + (isMarkedTranscript ? 0.05 : 0)];
  }
  const lacksStopWords = signals.stopWordCount < MIN_STOP_WORDS && !signals.inAnotherScript;
  if (alphaRatio < ALPHA_RATIO_FLOOR || lacksStopWords || text.trim().length < MIN_PROSE_CHARS) {
    return ['boilerplate', 0.5 + (ALPHA_RATIO_FLOOR - alphaRatio)];
  }
  if (bulletSymbolFrac >= BULLET_NOTE_FRACTION && terminalPunctFrac < TERMINAL_PUNCT_PROSE) {
    return ['note', 0.45 + 0.4 * bulletSymbolFrac];
  }
  if (firstPersonFrac >= FIRST_PERSON_MUSING && terminalPunctFrac >= TERMINAL_PUNCT_PROSE / 2) {
    return ['musing', 0.4 + 2 * firstPersonFrac];
  }
  return ['book_prose', terminalPunctFrac >= TERMINAL_PUNCT_PROSE ? terminalPunctFrac : 0.3];
}

/** Labels a passage without a model. */
export function classifyChunkHeuristics({ text, segmentKind }: { text: string; segmentKind: string }): HeuristicTriage {
  const signals = computeSignals(text);
  const [type, confidence] = judge(text, segmentKind === 'transcript', signals);
  return { type, worth: WORTH_BY_TYPE[type], confidence: clamp(confidence), signals };
}

/** Whether a chunk goes on to the model. */
export const escalates = ({ worth, confidence }: HeuristicTriage, below = DEFAULT_ESCALATE_BELOW): boolean =>
  isWorthReading(worth) || confidence < below;
