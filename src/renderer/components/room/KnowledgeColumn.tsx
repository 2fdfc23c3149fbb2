import { useRequest } from '../../hooks/useRequest';
import { useWritingStore } from '../../stores/writingStore';
import { Failure } from '../shared/status/Failure';
import { Loading } from '../shared/status/Loading';
import { Code, Note } from '../shared/status/Note';
import { StateDot } from '../shared/status/StateDot';
import type { Tone } from '../shared/tones';
import type { RoomActions } from './roomActions';
import { KnowledgeSidebar } from './sidebar/KnowledgeSidebar';

const STATE_TONES: Record<string, Tone> = { connected: 'success', connecting: 'warning', error: 'danger' };

/** The side of the room that holds the bible, or says why it can't. */
export function KnowledgeColumn({ actions }: { actions: RoomActions }) {
  const { neo4jState, setNeo4jState, worldLoaded, worldFailure, loadWorldData } = useWritingStore();
  // The answer waits while the graph is being filled; until then nothing is known to be wrong.
  const { loading } = useRequest(() => taleweft.graph.getState().then(setNeo4jState), []);
  const isConnected = neo4jState === 'connected';
  return (
    <div className="space-y-3 px-2 pt-1 pb-4">
      <header className="flex items-center gap-2">
        <h2 className="grow font-semibold text-text-strong">Knowledge Base</h2>
        <StateDot tone={STATE_TONES[neo4jState] ?? 'muted'} pulsing={neo4jState === 'connecting'} />
        <span className="text-sm text-muted">{neo4jState}</span>
      </header>
      {isConnected && <Failure sentence={worldFailure} onRetry={loadWorldData} />}
      {isConnected && worldLoaded && <KnowledgeSidebar actions={actions} />}
      {(isConnected ? !worldLoaded && worldFailure === null : loading) && <Loading />}
      {!isConnected && !loading && (
        <Note>
          The knowledge base isn’t loaded, so your characters, places and props can’t be shown yet. Reopening the story
          usually clears it — if it doesn’t, see <Code>INSTALL.md</Code> §6.
        </Note>
      )}
    </div>
  );
}
