/*
 * Puts several unsaved editors on one page, with ways to leave it and dialogs that fail while
 * drawing. Each note reports its own unsaved state through a hook, and one shared dialog stands at
 * the end of the page. A hash router wraps it all so that navigation is real.
 */
import { useState } from 'react';
import { createHashRouter, RouterProvider, useNavigate } from 'react-router';
import { Button } from '../../../../src/renderer/components/shared/buttons/Button';
import { DialogBoundary } from '../../../../src/renderer/components/shared/dialogs/DialogBoundary';
import { Modal } from '../../../../src/renderer/components/shared/dialogs/Modal';
import { UnsavedTypingDialog } from '../../../../src/renderer/components/shared/dialogs/UnsavedTypingDialog';
import { CommitField, Field } from '../../../../src/renderer/components/shared/fields/Field';
import { Page } from '../../../../src/renderer/components/shared/layout/Page';
import { Toolbar } from '../../../../src/renderer/components/shared/layout/Toolbar';
import { useUnsavedTyping } from '../../../../src/renderer/hooks/useUnsavedTyping';
import { useSeriesStore } from '../../../../src/renderer/stores/seriesStore';

function Note({ name }: { name: string }) {
  const [stored, setStored] = useState('');
  const [text, setText] = useState('');
  // A note counts as unsaved while its text differs from what is stored. Saving copies the text
  // into stored and discarding copies stored back, so either one makes them equal on the next
  // render. Typing the old text again by hand does so too.
  useUnsavedTyping(text !== stored, {
    name,
    async save() {
      setStored(text);
      return true;
    },
    discard: () => setText(stored),
  });
  return <Field label={name} value={text} onChange={setText} note={`Stored: ${stored}`} />;
}

/**
 * Throws while rendering, not when the element is created, so it does no harm until a dialog draws
 * it.
 */
function Broken(): never {
  throw new Error('A record that nobody expected.');
}

function Notes() {
  const navigate = useNavigate();
  const { switchSeries } = useSeriesStore();
  // The two values place the failure differently: "content" breaks inside an open Modal, "whole"
  // breaks with no Modal around it, leaving only the boundary to catch it.
  const [dialog, setDialog] = useState<'content' | 'whole' | null>(null);
  const [harbour, setHarbour] = useState('');
  const close = (): void => setDialog(null);
  return (
    <Page title="Several editors">
      <Note name="Mara" />
      <Note name="Varrick" />
      <CommitField label="Harbour" value={harbour} onCommit={setHarbour} note={`Kept: ${harbour}`} />
      <Toolbar>
        <Button onClick={() => navigate(`?shown=${history.length}`)}>Another query</Button>
        <Button onClick={() => switchSeries('other').catch(() => undefined)}>Another series</Button>
        <Button onClick={() => setDialog('content')}>Broken content</Button>
        <Button onClick={() => setDialog('whole')}>Broken dialog</Button>
      </Toolbar>
      <Modal open={dialog === 'content'} onClose={close} title="Details">
        <Broken />
      </Modal>
      {dialog === 'whole' && (
        <DialogBoundary onClose={close}>
          <Broken />
        </DialogBoundary>
      )}
      <UnsavedTypingDialog />
    </Page>
  );
}

export function Exhibit() {
  // The initializer runs once per mount, so renders share one router. The catch-all path keeps the
  // same page matched whatever the address becomes.
  const [router] = useState(() => createHashRouter([{ path: '*', Component: Notes }]));
  return <RouterProvider router={router} />;
}
