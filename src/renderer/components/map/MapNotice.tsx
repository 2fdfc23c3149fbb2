import type { ReactNode } from 'react';
import { IconButton } from '../shared/buttons/Button';
import { useArriving } from '../shared/status/useArriving';

/** What an act came to. It lies over the map, which so stays where it is when one comes or goes. */
export function MapNotice({
  role,
  onDismiss,
  children,
}: {
  role: 'status' | 'alert';
  onDismiss(): void;
  children: ReactNode;
}) {
  const isArriving = useArriving(role);
  return (
    <div className="flex items-start gap-1 rounded-md border border-border bg-surface-raised py-1.5 pr-1.5 pl-3">
      <div role={role} className="min-w-0 grow py-1">
        <div aria-hidden={isArriving} className="space-y-2">
          {children}
        </div>
      </div>
      <IconButton small icon="✕" label="Dismiss" onClick={onDismiss} />
    </div>
  );
}
