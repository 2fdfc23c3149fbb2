import { groupBy } from '../../../../shared/common/groupBy';
import { messageOf } from '../../../../shared/common/unknownValues';
import type { TaskStage } from '../../../../shared/tasks/taskNarration';
import { isAbortError, type LaneProgress, throwIfCancelled } from '../laneProgress';
import { addUsage, type TokenUsage, ZERO_USAGE } from '../tokenUsage';

/** A lane stops after so many answers in a row that used up their budget without becoming readable. */
const BUDGET_EXHAUSTION_LIMIT = 5;

export interface SequentialOptions extends Pick<LaneProgress, 'signal' | 'onProgress'> {
  model?: string;
  /** The lane's key in progress and log lines. */
  stage: TaskStage;
  /** The word for this pass, like "extraction" or "re-ask". */
  label: string;
  /** Unloads the model; waited for once, however the pass ends. */
  release?: () => Promise<void> | void;
}

/** Stores a result before the next question is asked. When it fails, so does the pass. */
export type OnResult<Value> = (value: Value) => Promise<void> | void;

export interface SequentialOutcome<Value> {
  /** Null drops the item, for the reason in `error`. */
  value: Value | null;
  error: string | null;
  usage: TokenUsage;
  promptChars: number;
  budgetExhausted?: boolean;
}

export interface DroppedItem {
  id: string;
  reason: string;
}

export interface SequentialResult<Value> {
  results: Value[];
  failures: DroppedItem[];
  usage: TokenUsage;
  promptChars: number;
}

/** Whether a structured call stopped at its output budget before there was anything to read. */
export const budgetExhausted = (result: { json: unknown; outputTruncated: boolean }): boolean =>
  result.json === null && result.outputTruncated;

const exhaustedMessage = ({ model = 'This model', label }: SequentialOptions): string =>
  `${model} used its entire ${label} answer budget ${BUDGET_EXHAUSTION_LIMIT} times in a row without finishing a single answer. That is what a model that reasons before it replies looks like when its thinking cannot be turned off — not a hard passage. Stopping now rather than reading the rest of your notes the same way. Try a model without a "thinking" capability, or one whose thinking this daemon can disable.`;

function outcomeOfFailure(failure: unknown): SequentialOutcome<never> {
  if (isAbortError(failure)) throw failure;
  return { value: null, error: messageOf(failure), usage: ZERO_USAGE, promptChars: 0 };
}

/** Walks a lane's items one at a time, as a local model answers them. An item that fails is dropped with its reason. */
export async function runSequential<Item, Value>(
  items: readonly Item[],
  idOf: (item: Item) => string,
  step: (item: Item, index: number) => Promise<SequentialOutcome<Value>>,
  options: SequentialOptions & { onResult?: OnResult<Value> },
): Promise<SequentialResult<Value>> {
  const { signal, onProgress, stage, label, release } = options;
  const total = items.length;
  const pass: SequentialResult<Value> = { results: [], failures: [], usage: ZERO_USAGE, promptChars: 0 };
  // A step that throws before its first wait is dropped like any other.
  const attempt: typeof step = async (item, index) => step(item, index);
  let exhaustedInARow = 0;
  try {
    for (const [index, item] of items.entries()) {
      throwIfCancelled(signal, `${label} cancelled after ${index} of ${total}`);
      const id = idOf(item);
      const outcome = await attempt(item, index).catch(outcomeOfFailure);
      pass.usage = addUsage(pass.usage, outcome.usage);
      pass.promptChars += outcome.promptChars;
      if (outcome.value === null) {
        const reason = outcome.error ?? 'no answer';
        pass.failures.push({ id, reason });
        console.warn(`[${stage}] ${id}: ${reason} — dropped`);
      } else {
        pass.results.push(outcome.value);
        await options.onResult?.(outcome.value);
      }
      exhaustedInARow = outcome.budgetExhausted ? exhaustedInARow + 1 : 0;
      if (exhaustedInARow >= BUDGET_EXHAUSTION_LIMIT) throw new Error(exhaustedMessage(options));
      const done = index + 1;
      const dropped = pass.failures.length > 0 ? ` (${pass.failures.length} dropped)` : '';
      onProgress?.(stage, `${label} ${done}/${total}${dropped}`, undefined, { done, total });
    }
    return pass;
  } finally {
    await release?.();
  }
}

/** One line for the author, the most frequent reason first. */
export const summariseFailures = (failures: readonly DroppedItem[]): string =>
  [...groupBy(failures, ({ reason }) => reason)]
    .sort(([, some], [, others]) => others.length - some.length)
    .map(([reason, { length }]) => (length > 1 ? `${length}× ${reason}` : reason))
    .join(' · ');

/** For the log, where the estimate that sizes the windows can be held against it. */
export const measuredCharsPerToken = (promptChars: number, usage: TokenUsage): number | null =>
  promptChars > 0 && usage.inputTokens > 0 ? promptChars / usage.inputTokens : null;

export function logCharsPerToken(
  stage: TaskStage,
  model: string,
  { promptChars, usage }: SequentialResult<unknown>,
  estimate?: number,
): void {
  const measured = measuredCharsPerToken(promptChars, usage);
  if (measured === null) return;
  const estimateNote = estimate === undefined ? '' : ` (estimate in use: ${estimate})`;
  console.log(`[${stage}] measured chars/token = ${measured.toFixed(2)} on ${model}${estimateNote}`);
}
