import { useMemo, useState } from 'react';
import type { TraversalEdge } from '../../../../../shared/types/map/map';
import { ArmedButton } from '../../../shared/buttons/ArmedButton';
import { Button } from '../../../shared/buttons/Button';
import { Field } from '../../../shared/fields/Field';
import { Code, Note } from '../../../shared/status/Note';
import { PanelGroup } from '../PanelGroup';
import { PanelList } from '../PanelList';
import { PlaceChoice, usePlaceChoice } from '../PlaceChoice';
import { type AmongPlaces, Counterpart, titleWithCount } from './Counterpart';

export interface ConnectionsProps extends AmongPlaces {
  connections: readonly TraversalEdge[];
  onConnect(otherName: string, connectionKind: string, note: string): void;
  onDisconnect(otherName: string): void;
}

/** The passages that lead from the inspected place to others. */
export function ConnectionsEditor(props: ConnectionsProps) {
  const { selected, places, connections, onConnect } = props;
  const otherNames = useMemo(
    () => places.map(({ name }) => name).filter((name) => name !== selected.name),
    [places, selected.name],
  );
  const choice = usePlaceChoice(otherNames);
  const [how, setHow] = useState('');

  function add(): void {
    onConnect(choice.chosen, how.trim(), '');
    choice.clear();
    setHow('');
  }

  return (
    <PanelGroup title={titleWithCount('Connections', connections.length)}>
      {connections.length === 0 && (
        <Note>
          No connections recorded — nothing has been written to <Code>traversal_edges</Code> for this place. Add one
          below to say you can get from here to there.
        </Note>
      )}
      <PanelList
        label="Connections"
        rows={connections}
        rowKey={({ id }) => id}
        renderRow={(connection) => <ConnectionItem connection={connection} {...props} />}
      />
      <PlaceChoice
        of={choice}
        label="Connect to place"
        searchLabel="Search places to connect to"
        noChoice="Connect to…"
      />
      <Field
        hideLabel
        label="How they connect"
        placeholder="how — door, stair, gangway, one way out only…"
        value={how}
        onChange={setHow}
      />
      <Button small disabled={choice.chosen === ''} onClick={add}>
        Add connection
      </Button>
      <Note>Connections have no direction — describe a one-way passage in the words above.</Note>
    </PanelGroup>
  );
}

function ConnectionItem({
  connection: { refA, refB, connectionKind, note },
  selected,
  places,
  onInspect,
  onDisconnect,
}: ConnectionsProps & { connection: TraversalEdge }) {
  const otherName = refA === selected.name ? refB : refA;
  return (
    <>
      <div className="flex items-center justify-between gap-2">
        <p className="min-w-0 text-muted">
          {'↔ '}
          <Counterpart name={otherName} place={places.find(({ name }) => name === otherName)} onInspect={onInspect} />
        </p>
        <ArmedButton
          small
          hint={`Remove the connection to ${otherName}`}
          question="No way back. Remove?"
          onConfirm={() => onDisconnect(otherName)}
        >
          remove
        </ArmedButton>
      </div>
      {(connectionKind || note) && <Note>{[connectionKind, note].filter(Boolean).join(' · ')}</Note>}
    </>
  );
}
