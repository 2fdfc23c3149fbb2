import { useState } from 'react';
import { namedIn, shapeNote, triageWords, whyListed } from '../../../../shared/identity/triageWords';
import type { TriageEntry, TriageKind } from '../../../../shared/types/identity/nameTriage';
import { useWritingStore } from '../../../stores/writingStore';
import { Button } from '../../shared/buttons/Button';
import { Toolbar } from '../../shared/layout/Toolbar';
import { Note } from '../../shared/status/Note';
import { AbsorbControl } from '../AbsorbControl';
import { DisownControl } from '../DisownControl';
import { NameChoice, useOtherNames } from '../NameChoice';

interface SortingProps {
  kind: TriageKind;
  entry: TriageEntry;
  /** The names of all records of the kind. */
  names: readonly string[];
  onSortOut(write: () => Promise<unknown>): Promise<void>;
}

export function TriageRow({ isOpen, onToggle, ...sorting }: SortingProps & { isOpen: boolean; onToggle(): void }) {
  const { kind, entry } = sorting;
  const note = shapeNote(entry, kind);
  return (
    <div className="space-y-3">
      <div className="flex items-start gap-4">
        <div className="min-w-0 grow">
          <p className="font-serif wrap-anywhere text-text-strong">{entry.ref}</p>
          <Note>{`${whyListed(entry, kind)} ${namedIn(entry)}`}</Note>
          {note && <Note tone="warning">{note}</Note>}
        </div>
        <Button small aria-expanded={isOpen} onClick={onToggle}>
          {isOpen ? 'Leave it' : 'Sort it out…'}
        </Button>
      </div>
      {isOpen && <Sorting {...sorting} />}
    </div>
  );
}

function Sorting({ kind, entry: { ref, population }, names, onSortOut }: SortingProps) {
  const { noun, many, someone } = triageWords(kind);
  const otherNames = useOtherNames(names, ref);
  const [record, setRecord] = useState('');
  const { absorbSubject, disownSubject } = useWritingStore.getState();
  return (
    <div className="space-y-3 pb-2">
      <NameChoice
        label={`Is this another name for a ${noun} you already have?`}
        none="— no, or not sure —"
        options={otherNames}
        value={record}
        onChange={setRecord}
      />
      <Toolbar>
        {record && (
          <AbsorbControl
            key={record}
            kind={kind}
            currentName={record}
            candidates={names}
            initialOther={ref}
            onAbsorb={(request) => onSortOut(() => absorbSubject(kind, request))}
          />
        )}
        <DisownControl
          kind={kind}
          currentName={ref}
          candidates={names}
          hasRecord={population === 'row'}
          onDisown={(request) => onSortOut(() => disownSubject(kind, request))}
        />
      </Toolbar>
      <Note>
        Or leave it — nothing is recorded, and the name will be here next time.
        {population === 'unrowed' &&
          ` If this really is ${someone} the bible has no record for, give them one in ${many} and the name drops off this list on its own.`}
      </Note>
    </div>
  );
}
