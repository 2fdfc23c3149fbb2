import { Button } from '../../shared/buttons/Button';

interface RowAction {
  label: string;
  /** Its hint. */
  title?: string;
  onClick(): void;
}

/** One entry in a list of places. With a `focusId`, a click on its words centres the globe on that place. */
export function FindingRow({
  title,
  detail,
  focusId,
  onFocus,
  action,
  secondaryAction,
}: {
  title: string;
  detail: string;
  focusId?: string | null;
  onFocus?(id: string): void;
  action?: RowAction | false | undefined;
  secondaryAction?: RowAction | false | undefined;
}) {
  const words = (
    <>
      <span className="block font-serif wrap-anywhere text-text-strong">{title}</span>
      <span className="block text-sm wrap-anywhere text-muted">{detail}</span>
    </>
  );
  const room = 'min-w-0 grow basis-36 text-left';
  return (
    <div className="flex flex-wrap items-center gap-x-2 gap-y-1.5">
      {focusId ? (
        <button type="button" title="Click to center on the globe" onClick={() => onFocus?.(focusId)} className={room}>
          {words}
        </button>
      ) : (
        <div className={room}>{words}</div>
      )}
      {(action || secondaryAction) && (
        <div className="flex max-w-full flex-wrap gap-1.5">
          {action && <ActionButton {...action} />}
          {secondaryAction && <ActionButton {...secondaryAction} />}
        </div>
      )}
    </div>
  );
}

const ActionButton = ({ label, title, onClick }: RowAction) => (
  <Button small hint={title} onClick={onClick}>
    {label}
  </Button>
);
