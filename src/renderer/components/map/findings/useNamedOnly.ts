import { createContext } from 'react';
import { unwrapIpcMessage } from '../../../../shared/ai/runOutcome';
import type { NamedOnlyMark } from '../../../../shared/types/timeline/timeline';
import { useRequest } from '../../../hooks/useRequest';

/** Answers why it was refused, or null when it is stored. */
type Ruling = (eventId: string, moverRef: string) => Promise<string | null>;

export interface NamedOnly {
  marks: readonly NamedOnlyMark[];
  reload(): void;
  markNamedOnly: Ruling;
  markPresent: Ruling;
}

/** A map page provides its `NamedOnly` here; without it no finding offers the ruling. */
export const FindingEndActionsContext = createContext<Pick<NamedOnly, 'markNamedOnly'> | null>(null);

/**
 * The author's rulings that a scene only talks about a character, who then has no stop there on either map. `reread`
 * reads the page's movement and findings again.
 */
export function useNamedOnly(reread: () => unknown): NamedOnly {
  const marks = useRequest(() => taleweft.timeline.listNamedOnly(), []);

  async function rule(write: Promise<unknown>): Promise<string | null> {
    try {
      await write;
    } catch (problem) {
      const message = unwrapIpcMessage(problem);
      return message.slice(Math.max(0, message.indexOf('Cannot ')));
    }
    // The ruling stands also when the page can't read its map again.
    await Promise.allSettled([reread()]);
    marks.reload();
    return null;
  }

  return {
    marks: marks.data ?? [],
    reload: marks.reload,
    markNamedOnly: (eventId, moverRef) => rule(taleweft.timeline.markNamedOnly(eventId, moverRef)),
    markPresent: (eventId, moverRef) => rule(taleweft.timeline.markPresent(eventId, moverRef)),
  };
}
