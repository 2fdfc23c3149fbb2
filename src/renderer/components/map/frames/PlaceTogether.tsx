import { useAction } from '../../../hooks/useAction';
import { Button } from '../../shared/buttons/Button';
import { TickBar } from '../../shared/lists/TickBar';
import type { Ticks } from '../../shared/lists/useTicks';
import { Failure } from '../../shared/status/Failure';

/** The bar above a list whose ticked places can be put on one spot of the map. */
export function PlaceTogether<Row>({
  ticks,
  hint,
  hiddenBy,
  onPlace,
}: {
  ticks: Ticks<Row>;
  hint: string;
  hiddenBy?: string;
  onPlace(): Promise<void>;
}) {
  const placing = useAction(onPlace);
  return (
    <>
      <TickBar ticks={ticks} hiddenBy={hiddenBy}>
        <Button
          small
          tone="accent"
          hint={hint}
          busy={placing.busy && 'Placing…'}
          disabled={ticks.rows.length === 0}
          onClick={() => void placing.run()}
        >
          {`Place ${ticks.rows.length} selected together`}
        </Button>
      </TickBar>
      <Failure sentence={placing.failure} />
    </>
  );
}
