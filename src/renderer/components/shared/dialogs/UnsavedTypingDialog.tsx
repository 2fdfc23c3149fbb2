import { useEffect, useRef } from 'react';
import { useBlocker } from 'react-router';
import {
  askBeforeLeaving,
  discardTyping,
  editorsInTheWay,
  keepTyping,
  pageHoldsTyping,
  saveAllTyping,
  useTypingStore,
} from '../../../stores/typing';
import { Button } from '../buttons/Button';
import { ConfirmDialog } from './ConfirmDialog';
import { Modal } from './Modal';

const together = new Intl.ListFormat('en');

function whatIsUnsaved(names: (string | undefined)[]): string {
  if (!names.every(Boolean)) return 'What you typed is not saved yet.';
  const nameList = together.format(names.map((name) => `“${name}”`));
  return `${nameList} ${names.length === 1 ? 'has' : 'have'} changes that are not saved yet.`;
}

/** The router heeds one blocker only, the last that was set: this one stands for all editors. */
function useHeldBackNavigation(): void {
  const blocker = useBlocker(
    ({ currentLocation: from, nextLocation: to }) =>
      pageHoldsTyping() && (from.pathname !== to.pathname || from.search !== to.search),
  );
  useEffect(() => {
    if (blocker.state !== 'blocked') return;
    // A second way, asked for while the question stands, takes the place of the first in the router too.
    let isNewest = true;
    askBeforeLeaving({ leave: () => isNewest && blocker.proceed(), stay: () => isNewest && blocker.reset() });
    return () => {
      isNewest = false;
    };
  }, [blocker]);
}

/** Answers the box in which she typed last, as long as something typed is left. */
function useLastTypedBox(): () => HTMLElement | null {
  const box = useRef<HTMLElement>(null);
  useEffect(() => {
    const note = ({ target }: Event): void => {
      if (target instanceof HTMLElement && !target.matches('[type=search]')) box.current = target;
    };
    document.addEventListener('input', note);
    return () => document.removeEventListener('input', note);
  }, []);
  return () => (useTypingStore.getState().typing.size > 0 && box.current?.isConnected ? box.current : null);
}

/** Stands once, at the root, and asks before any typing would be lost. Whatever isn't a clear answer keeps it. */
export function UnsavedTypingDialog() {
  useHeldBackNavigation();
  const lastTypedBox = useLastTypedBox();
  const state = useTypingStore();
  // Two dialogs at once would wait for each other.
  if (state.question) {
    const { answer, ...question } = state.question;
    return (
      <ConfirmDialog
        open
        {...question}
        confirmLabel="Save anyway"
        onConfirm={() => answer(true)}
        onOpenChange={() => answer(false)}
      />
    );
  }
  const editors = editorsInTheWay(state).map(([, editor]) => editor);
  if (editors.length === 0) return null;

  const saving = state.savesUnderWay > 0;
  const canSave = editors.every((editor) => editor?.save);
  return (
    <Modal
      open
      onClose={() => saving || keepTyping()}
      title={canSave ? 'Save what you typed?' : 'Discard what you typed?'}
      description={whatIsUnsaved(editors.map((editor) => editor?.name))}
      width="medium"
      // "Keep typing" leads there, and not to the button that would have led away.
      returnTo={lastTypedBox}
      // Held down on "Cancel", Enter would answer at once, and then send what is half typed.
      onKeyDown={(event) => event.repeat && event.preventDefault()}
      actions={
        <>
          <Button tone="quietDanger" className="mr-auto" disabled={saving} onClick={discardTyping}>
            Discard
          </Button>
          <Button
            tone={canSave ? undefined : 'primary'}
            data-focus-first={canSave ? undefined : true}
            disabled={saving}
            onClick={keepTyping}
          >
            Keep typing
          </Button>
          {canSave && (
            <Button tone="primary" data-focus-first busy={saving && 'Saving…'} onClick={saveAllTyping}>
              Save
            </Button>
          )}
        </>
      }
    />
  );
}
