import { createContext, type ReactNode, useCallback, useContext, useId, useLayoutEffect, useState } from 'react';
import { mayDiscard } from '../stores/typing';

interface UnsavedPart {
  /** What the author calls a text that has a button of its own, and that the editor's Save doesn't store. */
  storedApart?: string;
}

const Parts = createContext<ReadonlyMap<string, UnsavedPart>>(new Map());
const Mark = createContext<(id: string, part: UnsavedPart | null) => void>(() => undefined);

/** Stands around an editor and gathers what is unsaved in it: its form, its pictures, the boxes of its panes. */
export function UnsavedParts({ children }: { children: ReactNode }) {
  const [parts, setParts] = useState<ReadonlyMap<string, UnsavedPart>>(new Map());
  const mark = useCallback((id: string, part: UnsavedPart | null) => {
    setParts((last) => (part ? new Map(last).set(id, part) : new Map([...last].filter(([other]) => other !== id))));
  }, []);
  return (
    <Mark value={mark}>
      <Parts value={parts}>{children}</Parts>
    </Mark>
  );
}

/** Tells the editor around it that closing would lose something. Outside an editor it does nothing. */
export function useUnsavedPart(isUnsaved: boolean, { storedApart }: UnsavedPart = {}): void {
  const id = useId();
  const mark = useContext(Mark);
  useLayoutEffect(() => {
    if (!isUnsaved) return;
    mark(id, { storedApart });
    return () => mark(id, null);
  }, [id, mark, isUnsaved, storedApart]);
}

export const useUnsavedParts = (): UnsavedPart[] => [...useContext(Parts).values()];

/**
 * Asks before an act that closes the editor of `name` over something unsaved; false when the author keeps typing.
 * `ownPart` is a text that the act itself stores.
 */
export function useMayCloseEditor(name: string, ownPart?: UnsavedPart): () => Promise<boolean> {
  const wouldLose = useUnsavedParts().some(({ storedApart }) => !ownPart || storedApart !== ownPart.storedApart);
  return async () => !wouldLose || mayDiscard(name);
}
