import { type Action, useAction } from '../../../hooks/useAction';
import type { NamedOnly } from './useNamedOnly';

/** The press of a button that rules on who is only named: its refusal is the action's failure. */
export const useRuling = (rule: NamedOnly['markNamedOnly'] | undefined): Action<[eventId: string, moverRef: string]> =>
  useAction(async (eventId: string, moverRef: string) => {
    const refusal = await rule?.(eventId, moverRef);
    if (refusal) throw new Error(refusal);
  });
