import type { ReactNode } from 'react';
import { IconButton } from '../shared/buttons/Button';

/** What an act came to. It lies over the map, which so stays where it is when one comes or goes. */
export const MapNotice = ({
  role,
  onDismiss,
  children,
}: {
  role: 'status' | 'alert';
  onDismiss(): void;
  children: ReactNode;
}) => (
  <div className="flex items-start gap-1 rounded-md border border-border bg-surface-raised py-1.5 pr-1.5 pl-3">
    <div role={role} className="min-w-0 grow space-y-2 py-1">
      {children}
    </div>
    <IconButton small icon="✕" label="Dismiss" onClick={onDismiss} />
  </div>
);
