import { useState } from 'react';
import { useAction } from '../../hooks/useAction';
import { useRequest } from '../../hooks/useRequest';
import { Button } from '../shared/buttons/Button';
import { Failure } from '../shared/status/Failure';

interface RemovalProps {
  placeId: string;
  name: string;
  onRemoved(): void;
}

/** Takes back a location that was made on the map, as long as it is provisional and nothing points at it. */
export function RemoveNewLocation({ uncertain, ...removal }: RemovalProps & { uncertain: boolean }) {
  const { placeId } = removal;
  const { data, failure } = useRequest(() => taleweft.map.newPlaceStatus(placeId), [placeId], [uncertain]);
  return data?.removable && !failure ? <Removal key={`${placeId} ${uncertain}`} {...removal} /> : null;
}

function Removal({ placeId, name, onRemoved }: RemovalProps) {
  const [armed, setArmed] = useState(false);
  const remove = useAction(async () => {
    const { ok, reason } = await taleweft.map.removeNewPlace(placeId);
    if (!ok) throw new Error(reason ?? '');
    onRemoved();
  });
  function toggle(): void {
    remove.setFailure(null);
    setArmed(!armed);
  }
  // One button arms and disarms, so that it keeps the focus; the second half of a double click removes nothing.
  return (
    <div className="space-y-2">
      <div className="flex flex-wrap items-center gap-2 text-sm">
        {armed && <span>{`Remove ${name} from the map and the bible?`}</span>}
        {armed && (
          <Button small tone="danger" disabled={remove.busy} onClick={({ detail }) => detail > 1 || void remove.run()}>
            Remove
          </Button>
        )}
        <Button
          small
          tone={armed ? 'plain' : 'quietDanger'}
          title={armed ? undefined : 'Undo this new Location: it is still provisional and nothing points at it yet'}
          onClick={toggle}
        >
          {armed ? 'Keep it' : 'Remove this new Location'}
        </Button>
      </div>
      <Failure sentence={remove.failure} />
    </div>
  );
}
