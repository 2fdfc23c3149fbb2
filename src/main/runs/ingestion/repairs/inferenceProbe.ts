/*
 * Takes inference through its writes with scripted proposals in place of a model's answers. The
 * graph is rebuilt from SQLite first and compared with the character names there. The dossiers of
 * the chosen subjects are then turned into proposals, which a stub engine holds while runInference
 * works on the same graph.
 */
import type { InferenceProposal } from '../../../../shared/types/ingestion/inference';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { runInference } from '../../../services/ingestion/inference';
import { buildDossier, listCharacterNames } from '../../../services/ingestion/inference/inferenceDossier';
import { StubInferenceEngine } from '../../../services/lanes/inference/engines';
import { rebuildGraphFromSqlite } from '../../../services/series/GraphRebuilder';
import { withGraph } from '../../kit/graph';
import { printLines, repairSeries } from '../../kit/realSeries';

const DEFAULT_SUBJECT = 'Phileas Fogg';

function missingLine(name: string): string {
  const outcome = buildDossier('character', name);
  if (!outcome.ok) return `  ✗ ${name} (below the floor; costs nothing)`;
  const { passages, inferableFields } = outcome.dossier;
  return `  ✗ ${name} — clears the floor with ${passages.length} passages, ${inferableFields.length} inferable`;
}

/**
 * Compares exact names in one direction: what SQLite lists and the graph lacks. The count covers
 * all of them, but only the first 20 get a line and the dossier that is built for it.
 */
async function printMissingFromGraph(graph: GraphClient): Promise<void> {
  const inGraph = new Set((await graph.query('MATCH (c:Character) RETURN c.name AS name')).map(({ name }) => name));
  const names = listCharacterNames();
  const missing = names.filter((name) => !inGraph.has(name));
  printLines([
    `PROBE sqlite characters=${names.length} · MISSING FROM GRAPH=${missing.length}`,
    ...missing.slice(0, 20).map(missingLine),
  ]);
}

/** Nothing for a character without a dossier. */
function scriptAnswer(subjectRef: string): InferenceProposal[] {
  const outcome = buildDossier('character', subjectRef);
  if (!outcome.ok) {
    console.log(`PROBE_WRITE "${subjectRef}" — no dossier (${outcome.reason})`);
    return [];
  }
  const names = outcome.dossier.inferableFields.map(({ field }) => field);
  console.log(
    `PROBE_WRITE "${subjectRef}" — ${outcome.dossier.passages.length} passages, inferable=[${names.join(', ')}]`,
  );
  // Each inferable field gets an answer. All of them cite index 0, the first passage, so the
  // script does not depend on how many more passages a dossier has.
  const reasoning = 'PROBE reasoning — reproducing the write path with no model call.';
  const fields = names.map((field) => ({
    field,
    value: `PROBE value for ${field}`,
    confidence: 'medium' as const,
    reasoning,
    passageIndices: [0],
  }));
  return [{ subjectRef, fields }];
}

/** Drives the writes of inference without a model. Its made-up values stay in the series until they are rolled back. */
export const runInferenceProbe = (dbPath: string): Promise<0> =>
  repairSeries(dbPath, {}, () =>
    withGraph(async (graph) => {
      // The rebuild is awaited while this text is put together, so it is done before the
      // comparison below. Against an unfilled graph every name would be reported as missing.
      console.log(`PROBE graph rebuilt: characters=${(await rebuildGraphFromSqlite(graph)).characters}`);
      await printMissingFromGraph(graph);
      // A bar parts the names, so "A|B" probes two subjects. The default steps in only when the
      // variable is unset.
      const subjects = (process.env.KELMO_INFER_PROBE_SUBJECTS ?? DEFAULT_SUBJECT).split('|');
      // Subjects without a dossier contribute an empty list, which flatMap drops, so the engine
      // holds proposals only for the others.
      const engine = new StubInferenceEngine(subjects.flatMap(scriptAnswer));
      const result = await runInference(graph, { engine, book: { title: 'probe', logline: 'probe' } });
      console.log(`PROBE_RESULT ${JSON.stringify(result, null, 2)}`);
      return 0 as const;
    }),
  );
