/*
 * Runs a small real batch on the Gemini key and explains the outcome. The button starts the probe,
 * its answer lands in state, and Verdict turns the verdict into advice while the fold shows the
 * detail of both attempts. A call that fails outright yields no verdict and is shown as a failure
 * instead.
 */
import { useState } from 'react';
import type { BatchAccessProbe } from '../../../../shared/types/ai/ai';
import { useAction } from '../../../hooks/useAction';
import { Button } from '../../shared/buttons/Button';
import { Fold } from '../../shared/layout/Fold';
import { Stack } from '../../shared/layout/Stack';
import { Failure } from '../../shared/status/Failure';
import { Code, Note } from '../../shared/status/Note';
import { ResultLine } from '../../shared/status/ResultLine';

/** Google's site for keys and billing. */
const STUDIO_ADDRESS = 'aistudio.google.com';

/** Whether the Gemini key may run batches at all. It tries the stored models, not the picks. */
export function BatchTest({ disabled }: { disabled: boolean }) {
  // Null both before the first test and while one is running.
  const [result, setResult] = useState<BatchAccessProbe | null>(null);
  const probe = useAction(async () => {
    // Clears the earlier answer first. Otherwise a second test that fails would leave the old
    // verdict standing beside the new failure.
    setResult(null);
    setResult(await taleweft.models.probeBatch('google'));
  });
  // The parent decides when testing is allowed through disabled; the busy label depends on this
  // component's own action.
  return (
    <>
      <hr className="border-border" />
      <Stack>
        <Button small disabled={disabled} busy={probe.busy && 'Testing…'} onClick={() => probe.run()}>
          Test batch reading (costs a fraction of a cent)
        </Button>
        <Note>
          {
            'Checking a key is free but only proves the key is valid. This sends one tiny real batch and cancels it — the only way to find out whether reading will actually run.'
          }
        </Note>
        <Failure sentence={probe.failure} />
        {result && (
          <>
            <Verdict {...result} />
            <Fold title="What Google said">
              <Note>
                <strong>Plain batch:</strong> {result.minimal.detail}
              </Note>
              <Note>
                <strong>With our settings:</strong> {result.structured.detail}
              </Note>
            </Fold>
          </>
        )}
      </Stack>
    </>
  );
}

/**
 * Takes the whole probe because the caller spreads it, but the verdict alone picks the message.
 */
function Verdict({ verdict }: BatchAccessProbe) {
  // This message speaks for the key and account, not for a whole ingest, which can still fail at a
  // later step.
  if (verdict === 'ok') {
    return (
      <ResultLine ok>
        Batch reading works on this key. If an ingest still fails, the problem is later in the run, not in your account.
      </ResultLine>
    );
  }
  // The plain batch is the control: when that is refused too, the app's own settings cannot be the
  // cause, so the advice is about billing.
  if (verdict === 'account') {
    return (
      <Note tone="warning" role="alert">
        Google refused even its own minimal example, so <strong>nothing Taleweft sends could have worked</strong>
        {' — this is your Google account, not the app. Batch reading needs a paid tier: set up billing in '}
        <Code>{STUDIO_ADDRESS}</Code>
        {
          ' for the project this key belongs to (Cloud Console billing alone often isn’t enough), then create a new key.'
        }
      </Note>
    );
  }
  // Reached by any verdict other than the two above, so a verdict added to the type needs its own
  // branch before this one, or it will be reported as a bug in the app.
  return (
    <Note tone="danger" role="alert">
      {'Your account is fine — Google accepted a plain batch and rejected the one Taleweft sends. '}
      <strong>This is a bug in the app.</strong> Please report this message.
    </Note>
  );
}
