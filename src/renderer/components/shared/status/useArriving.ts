import { useEffect, useState } from 'react';

const HEAD_START_MS = 100;

/**
 * Some screen readers pass over a region that arrives together with its words, so for them the words come a moment
 * later: this is their `aria-hidden`. Whoever sees has both at once. An alert is heard however it arrives.
 */
export function useArriving(role: 'status' | 'alert' | undefined): true | undefined {
  const [isThere, setThere] = useState(false);
  useEffect(() => {
    if (role !== 'status') return;
    const timer = setTimeout(() => setThere(true), HEAD_START_MS);
    return () => {
      clearTimeout(timer);
      setThere(false);
    };
  }, [role]);
  return (role === 'status' && !isThere) || undefined;
}
