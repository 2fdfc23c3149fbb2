import { type ReactNode, useEffect, useRef, useState } from 'react';
import { Button } from '../shared/buttons/Button';
import { Card } from '../shared/layout/Card';
import type { Tone } from '../shared/tones';

/**
 * A button that gives way to a box, and takes the focus back when the box closes. What is chosen in the box ends with
 * it. In a row that wraps, the open box has a line to itself.
 */
export function ControlBox({
  label,
  hint,
  tone,
  small = true,
  disabled,
  children,
}: {
  label: string;
  hint: string;
  tone?: Tone;
  small?: boolean;
  disabled?: boolean;
  children(close: () => void): ReactNode;
}) {
  const [state, setState] = useState<'unopened' | 'open' | 'closed'>('unopened');
  const button = useRef<HTMLButtonElement>(null);
  const box = useRef<HTMLFieldSetElement>(null);
  useEffect(() => {
    if (state === 'closed') button.current?.focus();
    box.current?.querySelector<HTMLElement>('button, input, textarea')?.focus({ preventScroll: true });
    box.current?.scrollIntoView({ block: 'nearest' });
  }, [state]);

  return state === 'open' ? (
    <fieldset ref={box} aria-label={label} className="w-full min-w-0 scroll-my-4">
      <Card tone={tone}>{children(() => setState('closed'))}</Card>
    </fieldset>
  ) : (
    <Button ref={button} small={small} hint={hint} disabled={disabled} onClick={() => setState('open')}>
      {label}
    </Button>
  );
}
