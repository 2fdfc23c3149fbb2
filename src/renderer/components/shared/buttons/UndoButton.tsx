import { useEffect, useRef } from 'react';
import { sayPlace } from '../status/say';
import { Button, type ButtonProps } from './Button';

/** Each press takes back one more act. Whoever hears the page is told what the next press would. */
export function UndoButton({ words, onClick, ...buttonProps }: { words: string } & Omit<ButtonProps, 'children'>) {
  const button = useRef<HTMLButtonElement>(null);
  const wasPressed = useRef(false);
  useEffect(() => {
    if (!wasPressed.current || buttonProps.disabled) return;
    wasPressed.current = false;
    if (button.current === document.activeElement) sayPlace(words);
  }, [words, buttonProps.disabled]);
  return (
    <Button
      small
      ref={button}
      // Of a double click, the second press undoes no other step: see `keepDoubleClicksInPlace`.
      aria-label={words}
      onClick={(event) => {
        wasPressed.current = true;
        onClick?.(event);
      }}
      {...buttonProps}
    >
      <span className="truncate">{words}</span>
    </Button>
  );
}
