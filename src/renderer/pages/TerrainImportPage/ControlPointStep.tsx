import { Button, IconButton } from '../../components/shared/buttons/Button';
import { Field } from '../../components/shared/fields/Field';
import { Grid } from '../../components/shared/lists/Grid';
import { Badge } from '../../components/shared/status/Chip';
import { Note } from '../../components/shared/status/Note';
import { SectionCard, StepAction } from './stepParts';
import { type ControlPointRow, parseRow } from './useImportPlan';

const HEADS: ControlPointRow = { importX: 'import X', importY: 'import Y', frameX: 'frame X', frameY: 'frame Y' };
const COLUMNS = Object.keys(HEADS) as (keyof ControlPointRow)[];
const EMPTY_ROW: ControlPointRow = { importX: '', importY: '', frameX: '', frameY: '' };

export function ControlPointStep({
  rows,
  onChange,
}: {
  rows: ControlPointRow[];
  onChange(rows: ControlPointRow[]): void;
}) {
  const isAtLeast = rows.length <= 2;
  const cellsOf = (row: ControlPointRow, at: number) => [
    ...COLUMNS.map((column) => (
      <div key={column} className="min-w-20">
        <Field
          label={`${HEADS[column]} of point ${at + 1}`}
          hideLabel
          code
          value={row[column]}
          onChange={(text) => onChange(rows.with(at, { ...row, [column]: text }))}
        />
      </div>
    )),
    <span key="remove" className="flex w-16 items-center justify-between">
      <IconButton
        icon="×"
        label="Remove row"
        hint={isAtLeast ? 'At least 2 control points are required' : 'Remove row'}
        disabled={isAtLeast}
        onClick={() => onChange(rows.toSpliced(at, 1))}
      />
      {!parseRow(row) && <Badge tone="warning">!</Badge>}
    </span>,
  ];
  return (
    <SectionCard step={3} title="Control points (georeferencing)">
      <Note>
        Map import-space coordinates onto frame-local (y-up) coordinates. 2 points = similarity, 3+ = affine (13-01
        §2d). The defaults are an identity mapping — fine for a first preview.
      </Note>
      <Note>
        Each row says where a point of your map lies in the frame. Change them only to turn, move or resize the map. In
        a drawing, “import Y” counts up from the lower edge.
      </Note>
      <Grid
        label="Control points"
        head={[
          ...Object.values(HEADS),
          <span key="remove" className="sr-only">
            Remove row
          </span>,
        ]}
        rows={rows.map(cellsOf)}
      />
      <StepAction>
        <Button onClick={() => onChange([...rows, EMPTY_ROW])}>+ Add control point</Button>
        {!rows.every(parseRow) && (
          <Note tone="warning" role="status">
            Every control-point field must be numeric before previewing.
          </Note>
        )}
      </StepAction>
    </SectionCard>
  );
}
