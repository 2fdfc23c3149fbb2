import { Ellipsis, Maximize, Pencil } from 'lucide-react';
import { Fragment } from 'react';
import type { FrameAssembly } from '../../../shared/types/map/frames';
import { Button, IconButton } from '../../components/shared/buttons/Button';
import { Menu } from '../../components/shared/buttons/Menu';
import type { FrameTools } from './useFrameTools';
import type { MapView } from './useMapView';

/** Names the open frame through its ancestry, beside what can be done with it. */
export function FrameBar({
  data,
  view,
  tools,
  onOpenFrame,
}: {
  data: FrameAssembly | null;
  view: MapView;
  tools: FrameTools;
  onOpenFrame(frameId: string): void;
}) {
  function openReparent(): void {
    tools.clearFrameNote();
    tools.setReparentOpen(true);
  }
  return (
    <div className="flex flex-wrap items-center gap-x-1.5 gap-y-1 border-b border-border py-1.5 pr-2 pl-4">
      <nav
        aria-label="Ancestry of the frame"
        className="flex min-w-0 grow basis-24 flex-wrap items-baseline gap-x-1.5 font-serif text-muted"
      >
        {data?.parentChain.map(({ id, name, frameKind }) => (
          <Fragment key={id}>
            <span aria-hidden="true">›</span>
            {id === data.frame.id ? (
              <span aria-current="page" className="grow basis-24 wrap-anywhere">
                <span className="font-semibold text-text-strong">{name}</span>
                <span className="font-sans text-sm">{` · ${frameKind}`}</span>
              </span>
            ) : (
              <Button tone="link" hint={name} onClick={() => onOpenFrame(id)}>
                <span className="block max-w-40 truncate">{name}</span>
              </Button>
            )}
          </Fragment>
        ))}
      </nav>
      <Button
        small
        icon={Pencil}
        tone={view.editing ? 'accent' : 'plain'}
        aria-pressed={view.editing}
        disabled={!data}
        onClick={() => view.setEditing(!view.editing)}
      >
        Edit
      </Button>
      <IconButton small icon={Maximize} label="Show the whole map" disabled={!data} onClick={view.fit} />
      <Menu
        items={[
          { label: 'Move nested maps…', disabled: !data?.children.length, onChoose: openReparent },
          { label: 'Delete this frame…', danger: true, onChoose: () => data && tools.handleArmDelete(data.frame) },
        ]}
      >
        <Button small tone="quiet" icon={Ellipsis} aria-label="More for this frame" disabled={!data} />
      </Menu>
    </div>
  );
}
