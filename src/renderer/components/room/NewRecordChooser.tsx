import { type KeyboardEvent, useEffect } from 'react';
import {
  CREATE_KEY_LABEL,
  CREATE_KINDS,
  type CreateKind,
  chooserDefault,
  chooserPick,
  createKeyOpensChooser,
} from '../../../shared/records/keyChords';
import { Modal } from '../shared/dialogs/Modal';
import { Note } from '../shared/status/Note';

// A tick box takes no text, and the sidebar leaves the focus on one after every tick.
const TEXT_FIELD = 'input:not([type=checkbox]), textarea, select, [contenteditable]';
const OVERLAY = '[role=dialog], [role=alertdialog], [aria-modal=true]';

/** Hears Ctrl+N in the whole window while `enabled` holds. */
export function useCreateKey(enabled: boolean, setChooserOpen: (open: boolean) => void): void {
  useEffect(() => {
    if (!enabled) return;
    function press(event: globalThis.KeyboardEvent): void {
      const inTextField = event.target instanceof Element && event.target.matches(TEXT_FIELD);
      if (!createKeyOpensChooser(event, { inTextField, overlayOpen: document.querySelector(OVERLAY) !== null })) return;
      event.preventDefault();
      setChooserOpen(true);
    }
    window.addEventListener('keydown', press);
    return () => window.removeEventListener('keydown', press);
  }, [enabled, setChooserOpen]);
}

export function NewRecordChooser({
  open,
  onOpenChange,
  offered,
  last,
  onPick,
}: {
  open: boolean;
  onOpenChange(open: boolean): void;
  offered: readonly CreateKind[];
  /** The kind that was made last, which Enter makes again. */
  last: CreateKind | null;
  onPick(kind: CreateKind): void;
}) {
  const highlighted = chooserDefault(offered, last);

  function pick(kind: CreateKind): void {
    onOpenChange(false);
    onPick(kind);
  }
  function press(event: KeyboardEvent): void {
    // The focus begins on the highlighted row. Where Tab has taken it to another, Enter means that one.
    if (event.key === 'Enter' && event.target instanceof HTMLButtonElement) return;
    const kind = chooserPick(event, offered, last);
    if (kind === null) return;
    event.preventDefault();
    event.stopPropagation();
    pick(kind);
  }

  return (
    <Modal
      open={open}
      onClose={() => onOpenChange(false)}
      title="New record"
      description="Press a letter, or Enter for the highlighted one."
      onKeyDown={press}
    >
      <div className="space-y-0.5">
        {CREATE_KINDS.filter(({ kind }) => offered.includes(kind)).map(({ kind, letter, label }) => (
          <button
            key={kind}
            type="button"
            data-focus-first={kind === highlighted || undefined}
            onClick={() => pick(kind)}
            className={`flex w-full items-center gap-3 rounded-sm px-2 py-1.5 text-left text-text-strong -outline-offset-2 hover:bg-border/40 ${kind === highlighted ? 'bg-border/60' : ''}`}
          >
            <kbd className="grid size-6 place-items-center rounded-sm border border-edge/60 font-sans text-sm">
              {letter.toUpperCase()}
            </kbd>
            <span className="grow">{label}</span>
            {kind === highlighted && <span className="text-sm text-muted">Enter</span>}
          </button>
        ))}
      </div>
      <Note>{`${CREATE_KEY_LABEL} opens this · Esc closes it`}</Note>
    </Modal>
  );
}
