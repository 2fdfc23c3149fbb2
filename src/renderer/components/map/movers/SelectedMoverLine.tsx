import type { MoverMember } from '../../../../shared/map/movement/moverKeys';
import { moverDetailsRoute } from '../../../../shared/map/movement/moverStops';
import { IconButton } from '../../shared/buttons/Button';
import { RouteLink } from './moverParts';

export function SelectedMoverLine({
  member: { entityKind, entityRef },
  where,
  scene,
  drawn,
  onClear,
}: {
  member: MoverMember;
  where?: string | null;
  scene?: string | null;
  drawn: boolean;
  onClear(): void;
}) {
  return (
    <div className="flex items-start gap-1">
      <p className="min-w-0 grow py-0.5 text-sm wrap-anywhere">
        Selected: <strong className="font-serif text-base text-text-strong">{entityRef}</strong>
        {drawn ? `${where ? ` — at ${where}` : ''}${scene ? `, ${scene}` : ''}` : ' — not on this map at this scene'}
      </p>
      <RouteLink to={moverDetailsRoute(entityKind, entityRef)}>details →</RouteLink>
      <IconButton small icon="✕" label="Clear the selection" onClick={onClear} />
    </div>
  );
}
