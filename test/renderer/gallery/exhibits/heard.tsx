import { useState } from 'react';
import { Button } from '../../../../src/renderer/components/shared/buttons/Button';
import { ConfirmDialog } from '../../../../src/renderer/components/shared/dialogs/ConfirmDialog';
import { Page } from '../../../../src/renderer/components/shared/layout/Page';
import { Toolbar } from '../../../../src/renderer/components/shared/layout/Toolbar';
import { Callout } from '../../../../src/renderer/components/shared/status/Callout';
import { Note } from '../../../../src/renderer/components/shared/status/Note';
import { ResultLine } from '../../../../src/renderer/components/shared/status/ResultLine';
import { say } from '../../../../src/renderer/components/shared/status/say';
import { useAction } from '../../../../src/renderer/hooks/useAction';

/** Every way in which an act can end. */
export function Exhibit() {
  const [shown, setShown] = useState('');
  const acts: Record<string, () => unknown> = {
    Store: () => undefined,
    Fail: () => {
      throw new Error('The disk is full.');
    },
    Cancel: () => ({ cancelled: true }),
    'Stay with the typing': () => false,
    Rule: () => say('Mara: approved.'),
    Note: () => setShown('note'),
    Callout: () => setShown('callout'),
    Test: () => setShown('result'),
    'Delete…': () => setShown('question'),
  };
  const { run, failure } = useAction(async (name: string) => {
    setShown('');
    // As long as a request, during which the last answer is gone.
    await new Promise((answered) => setTimeout(answered));
    return acts[name]?.();
  });
  return (
    <Page title="Heard" failure={failure}>
      <Toolbar>
        {Object.keys(acts).map((name) => (
          <Button key={name} onClick={() => run(name)}>
            {name}
          </Button>
        ))}
      </Toolbar>
      {shown === 'note' && <Note role="status">3 places were added.</Note>}
      {shown === 'callout' && <Callout role="status">The book was exported.</Callout>}
      {shown === 'result' && <ResultLine ok={false}>The key was refused.</ResultLine>}
      <ConfirmDialog
        open={shown === 'question'}
        onOpenChange={() => setShown('')}
        title="Delete this chapter"
        description="Its prose is deleted with it."
        onConfirm={() => setShown('')}
      >
        <Note role="status">Its facts are kept.</Note>
      </ConfirmDialog>
    </Page>
  );
}
