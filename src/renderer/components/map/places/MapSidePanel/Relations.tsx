import { useMemo } from 'react';
import { arcText } from '../../../../../shared/map/places/placeWords';
import type { PlaceRelation } from '../../../../../shared/types/map/map';
import { Note } from '../../../shared/status/Note';
import { PanelGroup } from '../PanelGroup';
import { PanelList } from '../PanelList';
import { type AmongPlaces, Counterpart, titleWithCount } from './Counterpart';

export function Relations({ relations, ...among }: AmongPlaces & { relations: readonly PlaceRelation[] }) {
  const { name } = among.selected;
  const rows = useMemo(
    () => relations.filter(({ fromRef, toRef }) => fromRef === name || toRef === name),
    [relations, name],
  );
  return (
    <PanelGroup title={titleWithCount('Relations', rows.length)}>
      {rows.length === 0 && <Note>No spatial relations recorded.</Note>}
      <PanelList
        key={name}
        label="Relations"
        rows={rows}
        rowKey={({ id }) => id}
        renderRow={(row) => <RelationItem row={row} {...among} />}
      />
    </PanelGroup>
  );
}

function RelationItem({ row, selected, places, onInspect }: AmongPlaces & { row: PlaceRelation }) {
  const outgoing = row.fromRef === selected.name;
  const counterpartName = outgoing ? row.toRef : row.fromRef;
  const counterpart = places.find(({ name }) => name === counterpartName);
  const facts = [row.relationKind, row.bearing, row.distanceLabel, counterpart && arcText(selected, counterpart)];
  return (
    <>
      <p className="text-muted">
        {outgoing ? '→ ' : '← '}
        <Counterpart name={counterpartName} place={counterpart} onInspect={onInspect} />
        {!counterpart && <span className="text-sm text-danger-text"> (not in bible)</span>}
      </p>
      <Note>{facts.filter(Boolean).join(' · ')}</Note>
    </>
  );
}
