import { useState } from 'react';
import { useAction } from '../../../../hooks/useAction';
import { useRequest } from '../../../../hooks/useRequest';
import { useTicks } from '../../../shared/lists/useTicks';

/** What an action came to: what went through, and what didn't. */
export interface Outcome {
  done?: string[];
  refused?: string[];
}

/** The proposals of one panel and its actions, one at a time. Each ends with a new reading, and with no tick left. */
export function useProposals<Report>(ask: () => Promise<Report>) {
  const report = useRequest(ask, []);
  const [outcome, setOutcome] = useState<Outcome>({});
  const [ticked, setTicked] = useState<ReadonlySet<string>>(new Set());
  const action = useAction(async (act: () => Promise<Outcome>) => {
    setOutcome({});
    try {
      setOutcome(await act());
    } finally {
      setTicked(new Set());
      report.reload();
    }
  });
  return {
    report,
    /** In the order in which they were ticked. */
    ticked,
    setTicked,
    outcome: action.failure ? { refused: [action.failure] } : outcome,
    // Until the new reading is there, a row may offer what has just been done.
    busy: action.busy || report.loading,
    run: action.run,
  };
}

/** The ticks of the rows that can be acted on; no other row takes one. */
export function useProposalTicks<Row>(
  selectable: readonly Row[],
  rowKey: (row: Row) => string,
  { ticked, setTicked }: Pick<ReturnType<typeof useProposals>, 'ticked' | 'setTicked'>,
) {
  const byKey = new Map(selectable.map((row) => [rowKey(row), row]));
  const keepSelectable = (keys: ReadonlySet<string>): void =>
    setTicked(new Set([...keys].filter((key) => byKey.has(key))));
  const ticks = useTicks({ rows: selectable, rowKey, heldBy: [ticked, keepSelectable] });
  return { ...ticks, inTickOrder: [...ticked].flatMap((key) => byKey.get(key) ?? []) };
}
