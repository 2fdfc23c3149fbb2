/*
 * Assembles the identity queue from a copy of a series and prints it: totals first, then the
 * refusal classes by size, then the first groups in queue order.
 */
import { groupBy } from '../../../../shared/common/groupBy';
import { groupTag } from '../../../../shared/identity/planReport';
import type { IdentityQueueGroup } from '../../../../shared/types/identity/identity';
import { assembleIdentityQueue } from '../../../services/identity/identityQueue';
import { readCopyThroughStores } from '../../kit/realSeries';

/**
 * Limits the groups that are listed; the totals and class counts cover the whole queue.
 */
const SHOWN = 25;

/**
 * Gives two lines for a group. A member with 3 facts and 5 citations reads `"Bob"(3f/5p)`.
 */
function groupLines(group: IdentityQueueGroup): string[] {
  const members = group.members.map(({ name, facts, citations }) => `"${name}"(${facts}f/${citations}p)`);
  return [
    `  ${groupTag(group)} ${group.subjectKind}: ${members.join(' ≟ ')}`,
    `      → ${group.refusalClass ?? 'auto'}: ${group.reason}`,
  ];
}

/** Prints the identity queue of a series, and leaves its file as it is. */
export async function runIdentityQueueDump(dbPath: string): Promise<0> {
  const { pending, decided, missingTables } = await readCopyThroughStores(dbPath, () => assembleIdentityQueue());
  // A group without a refusal class is counted under a label of its own, so the class counts add
  // up to `pending`. The spread makes an array, which the sort below may reorder. With 30 pending
  // groups, 25 are listed and 5 reported as not shown.
  const classes = [...groupBy(pending, ({ refusalClass }) => refusalClass ?? 'auto-safe (tool would merge)')];
  const lines = [
    `IDENTITY_QUEUE ${dbPath}`,
    `  pending=${pending.length}  decided=${decided}`,
    ...(missingTables.length > 0 ? [`  (absent tables: ${missingTables.join(', ')})`] : []),
    ...classes
      .sort(([, one], [, other]) => other.length - one.length)
      .map(([name, { length }]) => `    ${String(length).padStart(4)}  ${name}`),
    ...pending.slice(0, SHOWN).flatMap(groupLines),
    ...(pending.length > SHOWN ? [`  … ${pending.length - SHOWN} more NOT shown (cap ${SHOWN})`] : []),
  ];
  console.log(lines.join('\n'));
  return 0;
}
