import { useCallback, useEffect, useId, useRef, useState } from 'react';
import { useBlocker } from 'react-router';
import { markTyping } from '../stores/typing';

/** The author is about to leave typing that isn't saved. */
export interface Leaving {
  leave(): void;
  stay(): void;
}

export interface UnsavedTyping {
  mark(unsaved: boolean): void;
  /** Takes a step that drops the typing: at once when there is none, else after the question. */
  leaveBy(step: () => void): void;
  /** What to ask about now. */
  leaving: Leaving | null;
}

/** Holds back whatever would throw typing away: a way to another page, a reload, the window's close button. */
export function useUnsavedTyping({ onStay }: { onStay?(): void } = {}): UnsavedTyping {
  const editor = useId();
  const unsaved = useRef(false);
  const [step, setStep] = useState<(() => void) | null>(null);
  const blocker = useBlocker(
    ({ currentLocation, nextLocation }) => unsaved.current && currentLocation.pathname !== nextLocation.pathname,
  );
  // The router tells a moment late that a way is free again, and takes no second answer in between.
  const [answered, setAnswered] = useState(blocker.location);
  const isHeldBack = blocker.state === 'blocked' && blocker.location !== answered;

  const mark = useCallback(
    (on: boolean) => {
      unsaved.current = on;
      markTyping(editor, on);
    },
    [editor],
  );
  useEffect(() => () => mark(false), [mark]);

  function leaveBy(next: () => void): void {
    if (unsaved.current) setStep(() => next);
    else next();
  }

  function leave(): void {
    mark(false);
    setStep(null);
    setAnswered(blocker.location);
    step?.();
    if (isHeldBack) blocker.proceed();
  }

  function stay(): void {
    setStep(null);
    setAnswered(blocker.location);
    if (isHeldBack) blocker.reset();
    onStay?.();
  }

  return { mark, leaveBy, leaving: step || isHeldBack ? { leave, stay } : null };
}
