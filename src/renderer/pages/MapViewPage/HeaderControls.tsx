import { ChevronDown } from 'lucide-react';
import { counted } from '../../../shared/common/counted';
import { Button } from '../../components/shared/buttons/Button';
import { Menu } from '../../components/shared/buttons/Menu';
import type { Jobs } from './useGlobePage';

export function HeaderControls({
  map,
  view,
  placement,
  drawing,
  derivation,
}: Jobs<'map' | 'view' | 'placement' | 'drawing' | 'derivation'>) {
  return (
    <>
      <Mode
        label="Land outline"
        hint="Draw the coasts of the real world under your places"
        isOn={drawing.showBasemap}
        onSwitch={drawing.setShowBasemap}
      />
      <Mode
        label="Place several"
        hint="Stay in the list you are working through after each placement"
        isOn={placement.placeSeveral}
        onSwitch={placement.switchPlaceSeveral}
      />
      <Mode
        label="Edit mode"
        hint="Drag places, click open ground to make a Location there, connect scenes to places, and place Locations of the bible"
        isOn={view.editing}
        onSwitch={view.setEditing}
      />
      <DeriveControl map={map} derivation={derivation} />
    </>
  );
}

const Mode = (props: { label: string; hint: string; isOn: boolean; onSwitch(isOn: boolean): void }) => (
  <Button
    small
    tone="quiet"
    hint={props.hint}
    aria-pressed={props.isOn}
    onClick={() => props.onSwitch(!props.isOn)}
    className="aria-pressed:border-accent/60 aria-pressed:bg-accent/10 aria-pressed:text-text-strong"
  >
    {props.label}
  </Button>
);

function DeriveControl({ map: { data, scopeCounts }, derivation }: Jobs<'map' | 'derivation'>) {
  const { deriving, handleDerive } = derivation;
  const keepPlacements = () => handleDerive('keep-placements');
  if (!scopeCounts?.provisional) {
    const isFirst = data?.places.length === 0;
    return (
      <Button
        small
        tone={isFirst ? 'primary' : 'plain'}
        busy={deriving && 'Deriving…'}
        hint="Make a place of each location in the story bible, and work out where it lies. What you placed stays where it is."
        onClick={keepPlacements}
      >
        {isFirst ? 'Derive map' : 'Re-derive'}
      </Button>
    );
  }
  const { confirmed, provisional } = scopeCounts;
  const source = confirmed > 0 ? `from the other ${confirmed}` : '— mark one as canon first';
  const items = [
    {
      label: `Keep my ${counted(confirmed + provisional, 'placement')}`,
      onChoose: keepPlacements,
      disabled: deriving,
    },
    {
      label: `Re-solve ${counted(provisional, 'provisional placement')} ${source}`,
      onChoose: () => handleDerive('revise-provisional'),
      disabled: deriving || confirmed === 0,
    },
  ];
  return (
    <Menu items={items}>
      <Button small busy={deriving && 'Deriving…'}>
        Re-derive <ChevronDown />
      </Button>
    </Menu>
  );
}
