import type { ReactNode } from 'react';
import { useNavigate } from 'react-router';
import { Button, IconButton } from '../../shared/buttons/Button';

/** The frame of a list of those who stand on one spot of the map. */
export function MoverList({
  count,
  what,
  placeName,
  detail,
  onClose,
  children,
}: {
  count: number;
  what: string;
  placeName?: string | null;
  detail?: string | null;
  onClose(): void;
  children: ReactNode;
}) {
  return (
    <section className="space-y-2 rounded-md border border-border bg-surface-raised p-3">
      <div className="flex items-start justify-between gap-2">
        <div className="min-w-0 wrap-anywhere">
          <p className="text-text-strong">
            <strong>{count}</strong> {what}
            {placeName && ` at ${placeName}`}
          </p>
          {detail && <p className="text-sm text-muted">{detail}</p>}
        </div>
        <IconButton small icon="✕" label="Close this list" onClick={onClose} />
      </div>
      {children}
    </section>
  );
}

export const MoverName = ({ name, isItem }: { name: string; isItem: boolean }) => (
  <span className="block truncate font-serif text-text-strong">
    {name}
    {isItem && <span className="font-sans text-sm text-muted"> (item)</span>}
  </span>
);

export function RouteLink({ to, hint, children }: { to: string; hint?: string; children: string }) {
  const navigate = useNavigate();
  return (
    <Button small tone="quiet" hint={hint} onClick={() => void navigate(to)}>
      {children}
    </Button>
  );
}
