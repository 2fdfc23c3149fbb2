import { useState } from 'react';
import { type PolicyDescription, REFUSAL_TEXT, type RetentionResult } from '../../../../shared/types/upkeep/storage';
import { useAction } from '../../../hooks/useAction';
import { useRequest } from '../../../hooks/useRequest';
import { Button } from '../../shared/buttons/Button';
import { ConfirmDialog } from '../../shared/dialogs/ConfirmDialog';
import { Card } from '../../shared/layout/Card';
import { Section } from '../../shared/layout/Section';
import { Stack } from '../../shared/layout/Stack';
import { Toolbar } from '../../shared/layout/Toolbar';
import { Failure } from '../../shared/status/Failure';
import { Note } from '../../shared/status/Note';
import { ResultLine } from '../../shared/status/ResultLine';

const grouped = (count: number): string => count.toLocaleString();

function PruneOutcome({ result: { dryRun, deleted, scanned, kept, refusals } }: { result: RetentionResult }) {
  return (
    <Stack>
      {dryRun ? (
        <Note role="status">{`Would remove ${grouped(deleted)} of ${grouped(scanned)}, keeping ${grouped(kept)}.`}</Note>
      ) : (
        <ResultLine ok>
          {`Removed ${grouped(deleted)}, kept ${grouped(kept)}. Run Compact to return the space to your disk.`}
        </ResultLine>
      )}
      {refusals.map(({ reason, count }) => (
        <Note key={reason}>{`${grouped(count)} ${REFUSAL_TEXT[reason] ?? reason}.`}</Note>
      ))}
    </Stack>
  );
}

/** Thins the history of the open series. Nothing can be removed before it was counted. */
export function PruneCard({ seriesId, onPruned }: { seriesId: string | null; onPruned(): void }) {
  const policies = useRequest(() => taleweft.storage.policies(), []).data ?? [];
  const [results, setResults] = useState<Record<string, RetentionResult>>({});
  const [plan, setPlan] = useState<(PolicyDescription & { count: number }) | null>(null);
  const { run, busy, failure } = useAction(async (policy: string, dryRun: boolean) => {
    if (seriesId === null) return;
    const result = await taleweft.storage.prune(seriesId, policy, dryRun);
    setResults((earlier) => ({ ...earlier, [policy]: result }));
    if (!dryRun) onPruned();
  });

  return (
    <Card title="Tidying history">
      <Stack>
        <Note>
          Taleweft keeps everything by default, and it will not thin anything out on its own. These are the only two
          things it can thin, and each one counts first and asks second.
        </Note>
        {seriesId === null && (
          <Note tone="warning">
            Open a series to see what could be tidied — history is only ever tidied in the series you have open.
          </Note>
        )}
      </Stack>
      {policies.map((described) => {
        const { policy, label, description, keep, unit } = described;
        const result = results[policy];
        const keeps = keep === null ? 'keeps everything' : `keeps ${grouped(keep)} ${unit}`;
        return (
          <Section key={policy} title={label} actions={<Note>{keeps}</Note>}>
            <Note>{description}</Note>
            <Toolbar>
              <Button disabled={seriesId === null} busy={busy && 'Counting…'} onClick={() => run(policy, true)}>
                Count what this would remove
              </Button>
              {result?.dryRun && result.deleted > 0 && (
                <Button tone="danger" disabled={busy} onClick={() => setPlan({ ...described, count: result.deleted })}>
                  Remove {grouped(result.deleted)} — this cannot be undone
                </Button>
              )}
            </Toolbar>
            {result && <PruneOutcome result={result} />}
          </Section>
        );
      })}
      <Failure sentence={failure} />
      {plan && (
        <ConfirmDialog
          open
          onOpenChange={() => setPlan(null)}
          title={`${plan.label}?`}
          description={`This removes the ${grouped(plan.count)} that Taleweft counted, for good. ${plan.description}`}
          confirmLabel="Remove"
          onConfirm={() => {
            setPlan(null);
            void run(plan.policy, false);
          }}
        />
      )}
    </Card>
  );
}
