import { useState } from 'react';
import { parseStoredTime } from '../../../../shared/common/storedTime';
import {
  findTunable,
  type GrowthReading,
  type TunableValue,
  type TuningReport,
} from '../../../../shared/types/upkeep/tuning';
import { mb } from '../../../../shared/upkeep/sizes';
import { useAction } from '../../../hooks/useAction';
import { useRequest } from '../../../hooks/useRequest';
import { Button } from '../../shared/buttons/Button';
import { Card } from '../../shared/layout/Card';
import { Section } from '../../shared/layout/Section';
import { Stack } from '../../shared/layout/Stack';
import { Failure } from '../../shared/status/Failure';
import { Note } from '../../shared/status/Note';
import { TONE_TEXT } from '../../shared/tones';

const TITLE = 'What Taleweft expects';

const dateOf = (stored: string): string => parseStoredTime(stored).toLocaleDateString();

function growthInWords(growth: GrowthReading): string {
  if (!growth.available) return growth.reason;
  const { samples, firstObservedAt, lastObservedAt, currentBytes, bytesPerDay, projectedBytes90d } = growth;
  return `Measured ${samples} times between ${dateOf(firstObservedAt)} and ${dateOf(lastObservedAt)}. This series holds ${mb(currentBytes)} and is changing by about ${mb(Math.abs(bytesPerDay))} a day${bytesPerDay < 0 ? ' (shrinking)' : ''}, which puts it near ${mb(projectedBytes90d)} in three months.`;
}

function CurrentValue({ tunableId, value, basis, evidenceCount, lastMovedAt }: TunableValue) {
  const tunable = findTunable(tunableId);
  if (!tunable) return null;
  const origin =
    basis === 'default'
      ? '— a starting value, not yet adjusted for this series'
      : `— adjusted on ${evidenceCount} measurements${lastMovedAt ? `, ${dateOf(lastMovedAt)}` : ''}`;
  return (
    <div>
      <Note tone="plain">
        {tunable.label}: {value} {tunable.unit} <span className={TONE_TEXT.muted}>{origin}</span>
      </Note>
      <Note>{tunable.consequence}</Note>
    </div>
  );
}

/** How the open series grows, and the numbers that the application would adjust to it if the author lets it. */
export function GrowthCard({ hasSeries }: { hasSeries: boolean }) {
  const request = useRequest(() => taleweft.tuning.report(), []);
  const [applied, setApplied] = useState<TuningReport | null>(null);
  const apply = useAction(async () => setApplied(await taleweft.tuning.apply()));
  const report = applied ?? request.data;

  if (!report) {
    if (!request.failure) return null;
    // Without a series the failure says just that, in the words of the database.
    return (
      <Card title={TITLE}>
        <Note>Open a series to see this.{hasSeries && ` (${request.failure})`}</Note>
      </Card>
    );
  }

  const { growth, values, proposals, recentMoves } = report;
  const moving = proposals.filter(({ willMove }) => willMove);
  return (
    <Card title={TITLE}>
      <Note tone="plain">{growthInWords(growth)}</Note>
      {values.map((value) => (
        <CurrentValue key={value.tunableId} {...value} />
      ))}
      <Stack>
        {moving.length === 0 && <Note>Nothing to adjust yet. {proposals.map(({ reason }) => reason).join(' ')}</Note>}
        {moving.map(({ tunableId, reason }) => (
          <Note key={tunableId} tone="plain">
            {reason}
          </Note>
        ))}
        {moving.length > 0 && (
          <Button busy={apply.busy && 'Adjusting…'} onClick={() => apply.run()}>
            Let Taleweft adjust these
          </Button>
        )}
        <Failure sentence={apply.failure} />
      </Stack>
      <hr className="border-border" />
      <Section title="Changes Taleweft has made to its own numbers">
        {recentMoves.length === 0 && <Note>Taleweft has not changed any of its own numbers on this series.</Note>}
        {recentMoves.map(({ id, movedAt, reason }) => (
          <Note key={id} tone="plain">{`${parseStoredTime(movedAt).toLocaleString()} — ${reason}`}</Note>
        ))}
      </Section>
      <Note>
        These adjustments only change what Taleweft says and expects. Nothing here deletes anything, and nothing here
        changes what a reading run does or costs.
      </Note>
    </Card>
  );
}
