import { useMemo, useState } from 'react';
import { type CardChoices, NO_CHOICES } from '../../../../shared/identity/queueChoices';
import type { IdentityQueueGroup } from '../../../../shared/types/identity/identity';
import type { IdentityDecision } from '../../../../shared/types/identity/identityActs';
import { useRowAction } from '../../../hooks/useAction';
import { VirtualList } from '../../shared/lists/VirtualList';
import { Failure } from '../../shared/status/Failure';
import { GroupCard } from './GroupCard';

/** What is chosen on each card. It outlasts scrolling and rulings, and ends when its card leaves the list. */
function useCardChoices(groups: readonly IdentityQueueGroup[]) {
  const [byKey, setByKey] = useState<ReadonlyMap<string, CardChoices>>(new Map());
  const listed = new Set(groups.map(({ key }) => key));
  const listedChoices = [...byKey].filter(([key]) => listed.has(key));
  if (listedChoices.length < byKey.size) setByKey(new Map(listedChoices));
  return {
    of: (key: string): CardChoices => byKey.get(key) ?? NO_CHOICES,
    change: (key: string, changes: Partial<CardChoices>): void =>
      setByKey((last) => new Map(last).set(key, { ...(last.get(key) ?? NO_CHOICES), ...changes })),
  };
}

export function GroupList({
  groups,
  onDecide,
}: {
  groups: readonly IdentityQueueGroup[];
  onDecide(key: string, decision: IdentityDecision): Promise<void>;
}) {
  // The same names can be alike in two ways, and one verdict settles both.
  const cards = useMemo(() => [...new Map(groups.map((group) => [group.key, group])).values()], [groups]);
  const choices = useCardChoices(cards);
  const [lastFailed, setLastFailed] = useState<string | null>(null);
  const rulingOn = useRowAction(
    async (key: string, decision: IdentityDecision) => {
      setLastFailed(null);
      try {
        await onDecide(key, decision);
      } catch (problem) {
        setLastFailed(key);
        throw problem;
      }
    },
    (sentence) => sentence || 'The decision could not be completed.',
  );
  // A card has left by the time that the graph fails to follow its decision.
  const isOffCard = lastFailed !== null && !groups.some(({ key }) => key === lastFailed);

  return (
    <>
      {isOffCard && (
        <div className="sticky top-2 z-raised rounded-md bg-bg">
          <Failure sentence={rulingOn(lastFailed).failure} />
        </div>
      )}
      {groups.length > 0 && (
        <VirtualList
          label="Groups awaiting a decision"
          look="lines"
          rowRem={28}
          rows={cards}
          rowKey={({ key }) => key}
          rowEvents={({ members }) => ({ 'aria-label': members.map(({ name }) => name).join(', ') })}
          renderRow={(group) => (
            <GroupCard
              group={group}
              choices={choices.of(group.key)}
              onChoose={(changes) => choices.change(group.key, changes)}
              ruling={rulingOn(group.key)}
            />
          )}
        />
      )}
    </>
  );
}
