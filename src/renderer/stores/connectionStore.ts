import { create } from 'zustand';

export type AssistantState = 'idle' | 'thinking' | 'executing' | 'connecting' | 'connected' | 'disconnected' | 'error';

interface Connection {
  claude: AssistantState;
  lastPingMs: number | null;
}

export const useConnectionStore = create<{ state: Connection; setState(partial: Partial<Connection>): void }>(
  (set) => ({
    state: { claude: 'idle', lastPingMs: null },
    setState: (partial) => set(({ state }) => ({ state: { ...state, ...partial } })),
  }),
);
