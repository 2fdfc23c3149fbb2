import { useEffect, useRef } from 'react';
import { sayPlace } from '../status/say';
import { Button, type ButtonProps } from './Button';

/** Each press takes back one more act. Whoever hears the page is told what the next press would. */
export function UndoButton({ words, ...rest }: { words: string } & Omit<ButtonProps, 'children'>) {
  const button = useRef<HTMLButtonElement>(null);
  const said = useRef(words);
  useEffect(() => {
    if (words !== said.current && button.current === document.activeElement) sayPlace(words);
    said.current = words;
  }, [words]);
  return (
    <Button small ref={button} {...rest}>
      <span className="truncate">{words}</span>
    </Button>
  );
}
