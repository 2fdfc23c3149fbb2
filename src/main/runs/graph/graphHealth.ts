/*
 * Probes the graph engine once and answers 0 or 1. A healthy probe's count becomes the summary
 * that `passed` prints after the check's name.
 */
import { messageOf } from '../../../shared/common/unknownValues';
import { SCHEMA_STATEMENT_COUNT } from '../../services/graph/graphSchema';
import { probeGraphEngine } from '../../services/graph/probeGraphEngine';
import type { Closing } from '../kit/closings';
import { must, selfCheck } from '../kit/selfCheck';

const closing: Partial<Closing> = {
  passed: ({ name, summary }) => `${name}_OK ${summary}`,
  escaped: { line: (failure, { name }) => `${name}_FAIL ${messageOf(failure)}`, onStderr: true },
};

export const runGraphHealthCheck = (): Promise<0 | 1> =>
  selfCheck({ name: 'GRAPH_HEALTH', closing }, async () => {
    const { ok, count, error } = await probeGraphEngine();
    // A probe that fails without an error text is reported by its count instead.
    must(ok, error ?? `count ${count}`);
    return `${count} (${SCHEMA_STATEMENT_COUNT} tables, in-process WASM)`;
  });
