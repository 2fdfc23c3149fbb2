import { useState } from 'react';
import type { ControlPoint } from '../../../shared/map/terrain/terrainRegistration';
import type { AlignmentProposal } from '../../../shared/types/ai/lanes';
import type { TerrainImportPreview } from '../../../shared/types/map/terrain';

export type ControlPointRow = Record<keyof ControlPoint, string>;

/** Each point stays where it is. */
const DEFAULT_CONTROL_POINTS: ControlPointRow[] = [
  { importX: '0', importY: '0', frameX: '0', frameY: '0' },
  { importX: '100', importY: '0', frameX: '100', frameY: '0' },
];

/** Null unless all four are numbers. A blank is none, although JavaScript reads it as zero. */
export function parseRow(row: ControlPointRow): ControlPoint | null {
  const numberIn = (text: string): number => (text.trim() === '' ? Number.NaN : Number(text));
  const point = {
    importX: numberIn(row.importX),
    importY: numberIn(row.importY),
    frameX: numberIn(row.frameX),
    frameY: numberIn(row.frameY),
  };
  return Object.values(point).every(Number.isFinite) ? point : null;
}

/** What was worked out from one state of the inputs. */
interface Results {
  preview: TerrainImportPreview | null;
  proposals: AlignmentProposal[] | null;
  /** Import names. */
  checked: ReadonlySet<string>;
}

const NO_RESULTS: Results = { preview: null, proposals: null, checked: new Set() };

export type ImportPlan = ReturnType<typeof useImportPlan>;

/**
 * The inputs of an import, and the preview that belongs to them. Every change of an input begins a new revision, and an
 * answer counts only for the revision in which it was asked for: Commit then writes what the preview shows.
 */
export function useImportPlan() {
  const [frameId, setFrameId] = useState('');
  const [rows, setRows] = useState(DEFAULT_CONTROL_POINTS);
  const [results, setResults] = useState({ revision: 0, ...NO_RESULTS });
  const invalidate = (): void => setResults(({ revision }) => ({ revision: revision + 1, ...NO_RESULTS }));
  const validControlPoints = rows.flatMap((row) => parseRow(row) ?? []);
  return {
    ...results,
    frameId,
    rows,
    validControlPoints,
    allRowsValid: validControlPoints.length === rows.length,
    invalidate,
    chooseFrame(id: string): void {
      setFrameId(id);
      invalidate();
    },
    changeRows(next: ControlPointRow[]): void {
      setRows(next);
      invalidate();
    },
    record: (answer: Partial<Results>): void =>
      setResults((last) => (last.revision === results.revision ? { ...last, ...answer } : last)),
  };
}
