import type { ReactNode } from 'react';
import { Button } from '../shared/buttons/Button';

/** One record of a group of variants or faces. */
export function Member({
  lead,
  name,
  action,
  children,
}: {
  /** Stands before the name of the record that is open. */
  lead?: string;
  name: string;
  action?: ReactNode;
  children: ReactNode;
}) {
  return (
    <fieldset aria-label={name} className="min-w-0 space-y-2">
      <div className="flex min-h-7 flex-wrap items-center justify-between gap-x-4 gap-y-1">
        <p className="min-w-0 wrap-anywhere">
          {lead && <span className="text-sm text-muted">{`${lead} `}</span>}
          <strong className="font-serif font-semibold text-text-strong">{name}</strong>
        </p>
        {action}
      </div>
      {children}
    </fieldset>
  );
}

/** Takes a member out of its group, after a question in the button's place. */
export function UnlinkControl({
  verb,
  question,
  asking,
  onAsk,
  onConfirm,
}: {
  verb: string;
  question: string;
  asking: boolean;
  onAsk(asking: boolean): void;
  onConfirm(): void;
}) {
  // One button asks and cancels, so the focus stays, and a double click unlinks nothing.
  return (
    <div className="ml-auto flex flex-wrap items-center justify-end gap-2 text-sm">
      {asking && <span role="alert">{question}</span>}
      {asking && (
        <Button small tone="danger" onClick={onConfirm}>
          {verb}
        </Button>
      )}
      <Button small tone="quiet" onClick={() => onAsk(!asking)}>
        {asking ? 'Cancel' : verb}
      </Button>
    </div>
  );
}
