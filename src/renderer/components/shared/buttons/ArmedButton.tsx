import { type MouseEvent, useState } from 'react';
import { Button, type ButtonProps } from './Button';

/** Asks in its own place before a small thing is destroyed. Escape or a move elsewhere takes the question back. */
export function ArmedButton({
  question = 'Sure?',
  onConfirm,
  tone = 'quietDanger',
  children,
  ...buttonProps
}: Omit<ButtonProps, 'onClick' | 'onBlur' | 'onKeyDown'> & { question?: string; onConfirm(): void }) {
  const [armed, setArmed] = useState(false);

  function press({ detail: clicks }: MouseEvent): void {
    // The second half of a double click is no answer.
    if (armed && clicks > 1) return;
    setArmed(!armed);
    if (armed) onConfirm();
  }

  return (
    <Button
      {...buttonProps}
      tone={armed ? 'danger' : tone}
      aria-live="polite"
      data-takes-escape={armed || undefined}
      onClick={press}
      onBlur={() => setArmed(false)}
      onKeyDown={(event) => {
        if (event.key === 'Escape') setArmed(false);
        // Nor is a key that is held down.
        if (event.key === 'Enter' && event.repeat) event.preventDefault();
      }}
    >
      {armed ? question : children}
    </Button>
  );
}
