import { useMemo, useState } from 'react';
import {
  filterOptions,
  type ListNoun,
  listFilterSentence,
  listFilterTone,
} from '../../../../../shared/common/listSearch';
import { participantKey } from '../../../../../shared/timeline/sceneCast';
import {
  type EventParticipant,
  PARTICIPANT_KINDS,
  type ParticipantKind,
} from '../../../../../shared/types/timeline/timeline';
import type { ParticipantOptions } from '../../../../../shared/types/timeline/timelineModel';
import { Button } from '../../../shared/buttons/Button';
import { Choice } from '../../../shared/fields/Choice';
import { ListSearch } from '../../../shared/lists/ListSearch';
import { Note } from '../../../shared/status/Note';
import { FieldGroup } from './FieldGroup';
import { NameList } from './NameList';

const KINDS = PARTICIPANT_KINDS.map((kind) => ({ value: kind, label: kind }));

const PARTICIPANT_NOUN: Record<ParticipantKind, ListNoun> = {
  character: { one: 'character', many: 'characters' },
  location: { one: 'location', many: 'locations' },
  item: { one: 'prop', many: 'props' },
};

interface PickerProps {
  participants: readonly EventParticipant[];
  options: ParticipantOptions;
  onChange(participants: EventParticipant[]): void;
}

export function ParticipantPicker(props: PickerProps) {
  const { participants, onChange } = props;
  return (
    <FieldGroup caption="Present at this scene">
      {participants.length === 0 && <Note>Nobody yet.</Note>}
      <ul className="divide-y divide-border empty:hidden">
        {participants.map((participant) => (
          <li key={participantKey(participant)} className="flex flex-wrap items-baseline gap-x-2 py-0.5">
            <span className="w-20 shrink-0 text-xs text-muted uppercase">{participant.entityKind}</span>
            <span className="min-w-24 grow basis-0 font-serif wrap-anywhere text-text-strong">
              {participant.entityRef}
            </span>
            <Button
              small
              tone="quiet"
              aria-label={`Remove ${participant.entityRef}`}
              onClick={() =>
                onChange(participants.filter((other) => participantKey(other) !== participantKey(participant)))
              }
            >
              Remove
            </Button>
          </li>
        ))}
      </ul>
      <AddParticipant {...props} />
    </FieldGroup>
  );
}

function AddParticipant({ participants, options, onChange }: PickerProps) {
  const [kind, setKind] = useState<ParticipantKind>('character');
  const [picked, setPicked] = useState('');
  const [query, setQuery] = useState('');
  const [names, noun] = [options[kind], PARTICIPANT_NOUN[kind]];

  // The list is a fresh copy at every drawing until the form is typed in; its names are what counts.
  const present = JSON.stringify(participants.map(participantKey));
  // biome-ignore lint/correctness/useExhaustiveDependencies: `present` stands for the participants
  const slice = useMemo(() => {
    const takenKeys = new Set(participants.map(participantKey));
    const available = names.filter((name) => !takenKeys.has(`${kind}:${name}`));
    return filterOptions(available, query, available.includes(picked) ? picked : '');
  }, [names, kind, present, query, picked]);

  function startOver(next: ParticipantKind): void {
    setKind(next);
    setPicked('');
    setQuery('');
  }

  function add(): void {
    onChange([...participants, { entityKind: kind, entityRef: slice.selected, role: null }]);
    startOver(kind);
  }

  return (
    <>
      {names.length > 0 && (
        <ListSearch
          label={`Search ${noun.many} to add to this scene`}
          placeholder={`search ${noun.many}…`}
          value={query}
          onChange={setQuery}
          summary={listFilterSentence(slice, noun)}
          tone={listFilterTone(slice)}
        />
      )}
      <div className="flex flex-wrap gap-1.5 *:first:grow">
        <Choice wide hideLabel label="Kind to add" value={kind} options={KINDS} onChange={startOver} />
        <div className="grid grow-9 basis-56 grid-cols-[minmax(0,1fr)_auto] gap-1.5">
          <NameList
            label="Name to add"
            none={`Pick a ${kind}…`}
            names={slice.rows}
            value={slice.selected}
            onChange={setPicked}
          />
          <Button disabled={!slice.selected} onClick={add}>
            Add
          </Button>
        </div>
      </div>
      {slice.selected && (
        <Note tone="accent">
          {slice.selected} is selected but not yet on the scene — click <b>Add</b>.
        </Note>
      )}
      {names.length === 0 && (
        <Note>{`The bible holds no ${kind}s yet — only names it knows can be present at a scene.`}</Note>
      )}
    </>
  );
}
