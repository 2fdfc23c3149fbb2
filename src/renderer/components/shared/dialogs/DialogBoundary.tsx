import type { ReactNode } from 'react';
import { Button } from '../buttons/Button';
import { ErrorBoundary } from '../status/ErrorBoundary';
import { Modal } from './Modal';

/** Stands around a dialog's own component, whose faults arise above its `Modal` and would take the page along. */
export function DialogBoundary({ onClose, children }: { onClose(): void; children: ReactNode }) {
  return (
    <ErrorBoundary
      name="This dialog"
      frame={(sentence) => (
        <Modal open onClose={onClose} title="That did not work" actions={<Button onClick={onClose}>Close</Button>}>
          {sentence}
        </Modal>
      )}
    >
      {children}
    </ErrorBoundary>
  );
}
