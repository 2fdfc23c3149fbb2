import { useEffect, useRef, useState } from 'react';
import { unwrapIpcMessage } from '../../../../shared/ai/runOutcome';
import { createSerialQueue } from '../../../../shared/common/serialQueue';
import { stillApplies } from '../../../../shared/identity/queueChoices';
import { decisionLogLine, decisionSentence, undoLogLine, verdictWord } from '../../../../shared/identity/queueWords';
import { withTicksMoved } from '../../../../shared/records/briefSelection';
import {
  DECISIONS_SHOWN,
  type IdentityDecisionRow,
  type IdentityQueue,
  type PhoneticReach,
} from '../../../../shared/types/identity/identity';
import type { DecisionOf, IdentityDecision } from '../../../../shared/types/identity/identityActs';
import { useRequest } from '../../../hooks/useRequest';
import { LIST_FIELD } from '../../../stores/recordWrites';
import { noteSeries } from '../../../stores/seriesScope';
import { useWritingStore } from '../../../stores/writingStore';
import { recountBadge } from '../../layout/useNavCounts';
import { say } from '../../shared/status/say';

/**
 * Sends a write when the rulings before it are shown, and shows what it changed. A write is stored as it arrives but
 * answers only when the graph has followed, which takes seconds in a long series: neither the lists nor the next ruling
 * wait for that answer.
 */
export type Rule = <Answer>(write: () => Promise<Answer>, onStored?: () => void) => Promise<Answer>;

const NONE: readonly IdentityDecisionRow[] = [];

/**
 * The writers' room shows the lists that it read last until it has new ones. The brief's ticks are kept by name: left on
 * a name that was merged away, its record would leave the brief unseen.
 */
function showMergeInRoom({ subjectKind, losingRefs, canonicalRef }: DecisionOf<'merge'>): void {
  const field = LIST_FIELD[subjectKind];
  useWritingStore.setState(({ selection, [field]: records }) => ({
    [field]: records.filter(({ name }) => !losingRefs.includes(name)),
    selection: withTicksMoved(selection, subjectKind, losingRefs, canonicalRef),
  }));
}

/** One act may settle several names. */
function sayNewest([newest, ...earlier]: readonly IdentityDecisionRow[]): void {
  if (!newest) return;
  const decisions = [newest, ...earlier.filter(({ runId }) => runId === newest.runId)];
  say(`${verdictWord(newest)}: ${decisions.map(decisionSentence).join(', ')}.`);
}

/** What the identity page shows, and its rulings. */
export function useIdentityQueue() {
  const [inTurn] = useState(createSerialQueue);
  const [sameSeries] = useState(noteSeries);
  const [reach, setReach] = useState<PhoneticReach>('standard');
  const [queue, setQueue] = useState<IdentityQueue | null>(null);
  const [decisions, setDecisions] = useState<IdentityDecisionRow[] | null>(null);
  const [failure, setFailure] = useState<string | null>(null);
  const [log, setLog] = useState<readonly string[]>([]);
  const [rulings, setRulings] = useState(0);
  // A ruling that waited for its turn was pressed on an earlier drawing of the page.
  const newest = useRef({ reach, queue, decisions: NONE, decisionsShown: DECISIONS_SHOWN });
  const triage = useRequest(() => taleweft.writing.countTriage(), [], [reach, rulings]);

  const fail = (problem: unknown): void => setFailure(unwrapIpcMessage(problem) || 'This could not be read.');
  const readDecisions = () => {
    newest.current.decisions = NONE;
    return taleweft.identity.listDecisions(newest.current.decisionsShown).then((rows) => {
      newest.current.decisions = rows;
      setDecisions(rows);
    }, fail);
  };

  async function readLists(): Promise<void> {
    setFailure(null);
    const groups = taleweft.identity.assembleQueue(newest.current.reach).then((answer) => {
      newest.current.queue = answer;
      setQueue(answer);
    }, fail);
    // They are there, and drawn, while the names are still being compared.
    await Promise.all([groups, readDecisions()]);
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: only another reach asks again
  useEffect(() => {
    newest.current.reach = reach;
    void inTurn(readLists);
  }, [reach]);

  async function showChanges(): Promise<void> {
    await readLists();
    setRulings((count) => count + 1);
    recountBadge('pendingIdentity');
  }

  const rule: Rule = async (write, onStored = () => sayNewest(newest.current.decisions)) => {
    const [answer] = await inTurn(async () => {
      if (!sameSeries()) throw new Error('Another series has been opened.');
      const underWay = write();
      let isRefused = false;
      // Its failure is heard by the caller, once the lists are read.
      underWay.catch(() => {
        isRefused = true;
      });
      await showChanges();
      if (!isRefused && sameSeries()) onStored();
      return [underWay] as const;
    });
    return answer;
  };

  const addToLog = (line: string): void => setLog((lines) => [line, ...lines]);

  async function decide(key: string, decision: IdentityDecision): Promise<void> {
    const outcome = await rule(
      async () => {
        if (stillApplies(decision, key, newest.current.queue?.pending ?? [])) return taleweft.identity.decide(decision);
        throw new Error('The ruling before this one changed the group, so nothing was decided. Look at it again.');
      },
      () => {
        if (decision.verdict === 'merge') showMergeInRoom(decision);
        sayNewest(newest.current.decisions);
      },
    );
    addToLog(decisionLogLine(outcome));
  }

  async function undo(row: IdentityDecisionRow): Promise<void> {
    const { runId, losingRef, undoneWithRun } = row;
    const target = undoneWithRun ? { runId } : { runId, losingRef };
    const outcome = await rule(
      () => taleweft.identity.rollbackRun(target),
      () => say(`Undone: ${decisionSentence(row)}.`),
    );
    addToLog(undoLogLine(losingRef, outcome));
    // Before it writes, it compares the drafts that tell of the name, and the lists may have been read by then.
    if (sameSeries()) await inTurn(showChanges);
  }

  return {
    queue,
    decisions,
    failure,
    log,
    reach,
    /** Rises with every ruling. */
    rulings,
    /** Null when it could not be counted. */
    triageCounts: triage.failure ? null : triage.data,
    setReach,
    rule,
    decide,
    undo,
    refreshDecisions: () => void inTurn(readDecisions),
    /** Null when all of them are listed. */
    showEarlier:
      decisions && decisions.length >= newest.current.decisionsShown
        ? () => {
            newest.current.decisionsShown += DECISIONS_SHOWN;
            void inTurn(readDecisions);
          }
        : null,
  };
}
