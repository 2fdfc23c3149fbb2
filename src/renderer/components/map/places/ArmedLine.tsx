import type { ReactNode } from 'react';
import { Button } from '../../shared/buttons/Button';
import { Note } from '../../shared/status/Note';

/** Stands in the row that the next click on the map is for. */
export const ArmedLine = ({
  missed,
  onCancel,
  children,
}: {
  missed?: boolean;
  onCancel(): void;
  children: ReactNode;
}) => (
  <div className="flex items-center justify-between gap-2 rounded-sm bg-accent/8 py-1.5 pr-1.5 pl-2.5">
    <Note role="status" tone={missed ? 'warning' : 'plain'}>
      {children}
    </Note>
    <Button small onClick={onCancel}>
      Cancel
    </Button>
  </div>
);
