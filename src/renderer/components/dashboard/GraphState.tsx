import { useEffect } from 'react';
import { useWritingStore } from '../../stores/writingStore';
import { StateDot } from '../shared/StateDot';

export function GraphState() {
  const { neo4jState: state, setNeo4jState } = useWritingStore();
  useEffect(() => {
    taleweft.graph
      .getState()
      .then(setNeo4jState)
      .catch(() => undefined);
  }, [setNeo4jState]);
  return (
    <section aria-labelledby="graph-state" className="flex flex-wrap items-baseline gap-x-4 gap-y-1 text-sm">
      <h2 id="graph-state" className="font-semibold text-text-strong">
        Knowledge Graph
      </h2>
      <p className="flex items-center gap-2">
        <StateDot tone={state === 'connected' ? 'success' : 'muted'} />
        <span className="inline-block first-letter:uppercase">{state}</span>
      </p>
      <p className="text-muted">In-process graph (LadybugDB)</p>
    </section>
  );
}
