import { Check, Copy, X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Button, type ButtonProps } from './Button';

const SHOWN_FOR_MS = 2000;
const COPIED = { icon: Check, words: 'Copied' };
const NOT_COPIED = { icon: X, words: 'Not copied' };

/** Puts a text on the clipboard, and says for a moment whether it got there. */
export function CopyButton({
  text,
  label = 'Copy',
  ...look
}: { text: string; label?: string } & Pick<ButtonProps, 'small' | 'tone'>) {
  const [outcome, setOutcome] = useState<typeof COPIED | null>(null);
  useEffect(() => {
    if (!outcome) return;
    const timer = setTimeout(() => setOutcome(null), SHOWN_FOR_MS);
    return () => clearTimeout(timer);
  }, [outcome]);

  async function copy(): Promise<void> {
    try {
      await navigator.clipboard.writeText(text);
      setOutcome(COPIED);
    } catch {
      setOutcome(NOT_COPIED);
    }
  }

  return (
    <Button {...look} icon={outcome?.icon ?? Copy} aria-live="polite" onClick={copy}>
      {outcome?.words ?? label}
    </Button>
  );
}
