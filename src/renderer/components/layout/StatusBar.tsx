import { useRequest } from '../../hooks/useRequest';
import { type AssistantState, useConnectionStore } from '../../stores/connectionStore';
import { useFileWork } from '../../stores/fileWork';
import { useWritingStore } from '../../stores/writingStore';
import { StateDot } from '../shared/status/StateDot';
import type { Tone } from '../shared/tones';

const ASSISTANT_DOT: Record<AssistantState, { tone: Tone; pulsing?: true }> = {
  idle: { tone: 'muted' },
  disconnected: { tone: 'muted' },
  connecting: { tone: 'warning', pulsing: true },
  executing: { tone: 'warning', pulsing: true },
  thinking: { tone: 'accent', pulsing: true },
  connected: { tone: 'success' },
  error: { tone: 'danger' },
};

const ROOT_MAX_CHARS = 34;

/** The end of a path tells more than its beginning. */
const shortRoot = (path: string): string =>
  path.length <= ROOT_MAX_CHARS ? path : `…${path.slice(1 - ROOT_MAX_CHARS)}`;

export function StatusBar() {
  const connection = useConnectionStore(({ state }) => state.claude);
  const isThinking = useWritingStore((store) => store.isThinking);
  const assistant = isThinking ? 'thinking' : connection;
  const rewritten = useFileWork(({ stories }) => stories[0]);
  const { data: identity } = useRequest(() => taleweft.appIdentity(), []);
  return (
    <footer className="flex min-h-7 shrink-0 flex-wrap items-center justify-between gap-x-6 border-t border-border px-8 text-xs text-muted">
      <span className="flex items-center gap-2">
        <StateDot {...ASSISTANT_DOT[assistant]} />
        {`Assistant: ${assistant}`}
      </span>
      {/* Until then a page only says that it is loading. */}
      {rewritten !== undefined && (
        <span role="status">{`Working on the file of “${rewritten}”. Its pages answer when that is done.`}</span>
      )}
      {identity && (
        <span title={`Taleweft ${identity.version} · data root: ${identity.dataRoot}`}>
          {`Taleweft ${identity.version} `}
          <span className={identity.dataRootIsDefault ? '' : 'text-warning-text'}>
            {`· ${shortRoot(identity.dataRoot)}${identity.dataRootIsDefault ? '' : ' ⚠️'}`}
          </span>
        </span>
      )}
    </footer>
  );
}
