import { useEffect, useEffectEvent, useState } from 'react';

const FIELDS = 'input, textarea, select, [contenteditable]:not([contenteditable="false"])';

export interface Armed<Gesture extends { kind: string }> {
  armed: Gesture | null;
  /** Whatever was armed before is given up. */
  arm(gesture: Gesture): void;
  /** With a kind, only a gesture of that kind. */
  disarm(kind?: Gesture['kind']): void;
}

/** What the next click on a map will do: one gesture at a time, which Escape gives up. */
export function useArmed<Gesture extends { kind: string }>({
  escapeInFields = true,
  onIdleEscape,
}: {
  escapeInFields?: boolean;
  /** For an Escape that finds nothing armed. */
  onIdleEscape?(): void;
} = {}): Armed<Gesture> {
  const [armed, setArmed] = useState<Gesture | null>(null);

  const press = useEffectEvent(({ key, defaultPrevented, target }: KeyboardEvent) => {
    // A dialog or a form that closes on Escape has used it up.
    if (key !== 'Escape' || defaultPrevented) return;
    if (!escapeInFields && target instanceof Element && target.closest(FIELDS)) return;
    if (armed) setArmed(null);
    else onIdleEscape?.();
  });
  useEffect(() => {
    const listener = (event: KeyboardEvent) => press(event);
    window.addEventListener('keydown', listener);
    return () => window.removeEventListener('keydown', listener);
  }, []);

  return {
    armed,
    arm: setArmed,
    disarm: (kind) => setArmed((held) => (kind === undefined || held?.kind === kind ? null : held)),
  };
}
