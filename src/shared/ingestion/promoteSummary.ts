import { groupBy } from '../common/groupBy';
import type { PromotionSummary } from '../types/ingestion/promotion';

const NAMED_DECLINES = 5;

type Summary = Partial<PromotionSummary>;

function heldBack({ declined = [] }: Summary): string {
  if (declined.length === 0) return '';
  const named = declined.slice(0, NAMED_DECLINES).map(({ detail, label, reason }) => detail || `${label} — ${reason}`);
  const rest = declined.length - named.length;
  return `${declined.length} held back. ${named.join(' ')}${rest > 0 ? ` (and ${rest} more — this run's log lists them.)` : ''}`;
}

function unaccounted({ batchSize = 0, promoted = 0, declined = [] }: Summary): string {
  const rest = batchSize - promoted - declined.length;
  if (rest <= 0) return '';
  return `${rest} were not written and were not skipped — the adapter declined them; they stay approved and can promote on a later run.`;
}

/** What a promotion came to, in the same words on the task's card and on the review page. */
export function promoteSummarySentence(summary?: Summary | null): string {
  if (!summary?.batchSize) return 'Nothing to promote — no approved candidate is waiting.';
  const { batchSize, promoted = 0 } = summary;
  const [never, failed] = [neverPromoted(summary), failures(summary)];
  return [
    promoted === batchSize ? `Promoted all ${batchSize}.` : `Promoted ${promoted} of ${batchSize}.`,
    never,
    failed,
    heldBack(summary),
    never || failed ? '' : unaccounted(summary),
  ]
    .filter(Boolean)
    .join(' ');
}

function failures({ errors = [], errorsByType = {} }: Summary): string {
  if (errors.length === 0) return '';
  const named = Array.from(
    groupBy(errors, ({ candidateType }) => candidateType),
    ([type, [first]]) => `${type} (${errorsByType[type] ?? 1}) — ${first?.message}`,
  );
  return `${errors.length} failed (retryable): ${named.join('; ')}.`;
}

function neverPromoted({ skippedByType = {}, skippedReasons = {} }: Summary): string {
  const skipped = Object.values(skippedByType).reduce((sum, count) => sum + count, 0);
  if (skipped === 0) return '';
  const named = Object.entries(skippedByType).map(
    ([type, count]) => `${type} (${count}) — ${skippedReasons[type] ?? 'no adapter is registered for this type'}`,
  );
  return `${skipped} can never promote: ${named.join('; ')}. These will not change on a re-run.`;
}
