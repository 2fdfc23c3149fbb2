import { useEffect } from 'react';
import { useWritingStore } from '../../stores/writingStore';
import { StateDot } from '../shared/status/StateDot';

export function GraphState() {
  const { neo4jState: state, setNeo4jState } = useWritingStore();
  useEffect(() => {
    taleweft.graph
      .getState()
      .then(setNeo4jState)
      .catch(() => undefined);
  }, [setNeo4jState]);
  return (
    <section aria-label="Knowledge Graph" className="flex flex-wrap items-center gap-x-2 text-sm">
      <h2 className="mr-2 font-semibold text-text-strong">Knowledge Graph</h2>
      <StateDot tone={state === 'connected' ? 'success' : 'muted'} />
      <p className="mr-2 first-letter:uppercase">{state}</p>
      <p className="text-muted">In-process graph (LadybugDB)</p>
    </section>
  );
}
