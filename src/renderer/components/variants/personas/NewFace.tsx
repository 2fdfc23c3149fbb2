import { useMemo, useState } from 'react';
import { joinNote } from '../../../../shared/identity/identityWords';
import { useAction } from '../../../hooks/useAction';
import { useUnsavedPart } from '../../../hooks/useUnsavedParts';
import { FactProvenancePanel } from '../../facts/FactProvenancePanel';
import { NameChoice, useOtherNames } from '../../identity/NameChoice';
import { Button } from '../../shared/buttons/Button';
import { Field } from '../../shared/fields/Field';
import { Stack } from '../../shared/layout/Stack';
import { Toolbar } from '../../shared/layout/Toolbar';
import { Note } from '../../shared/status/Note';

/** Records an existing character as another face, after the author has read what the book says about it. */
export function NewFace({
  name,
  faces,
  names,
  onRecord,
}: {
  name: string;
  faces: string[];
  names: readonly string[];
  /** Answers whether it worked. */
  onRecord(face: string, reason: string): Promise<boolean>;
}) {
  const otherNames = useOtherNames(names, name);
  const candidates = useMemo(() => otherNames.filter(({ value }) => !faces.includes(value)), [otherNames, faces]);
  const [chosen, setChosen] = useState('');
  const [note, setNote] = useState('');
  const [confirming, setConfirming] = useState(false);
  useUnsavedPart(note.trim() !== '', { storedApart: 'a note on a face that was not recorded' });

  function choose(face: string): void {
    setChosen(face);
    setConfirming(false);
  }

  const record = useAction(async () => {
    if (!(await onRecord(chosen, note.trim()))) return false;
    choose('');
    setNote('');
    return true;
  });

  return (
    <div className="space-y-4 border-t border-border pt-5">
      <NameChoice
        label="Record another face of this person"
        none="Choose an existing character…"
        note={candidates.length === 0 && 'Every other character is already recorded as a face of this person.'}
        options={candidates}
        value={chosen}
        onChange={choose}
      />
      {chosen && (
        <div className="space-y-2 border-l border-border pl-4">
          <Note>
            Before you say so — what the book says about “{chosen}”. Take any passage into your note with{' '}
            <strong>Use in my note</strong>, or copy it.
          </Note>
          <FactProvenancePanel
            subjectKind="character"
            subjectRef={chosen}
            onUseQuote={(quote) => setNote((text) => joinNote(text, quote))}
          />
        </div>
      )}
      <Field
        hideLabel
        label="What this face is"
        lines={4}
        placeholder="What is this face, and why does the difference matter? — e.g. the old pedlar whom not even her sister recognises. Quote the book, or write it in your own words."
        value={note}
        onChange={setNote}
      />
      <Stack>
        {/* One button for both steps, so that the focus stays; the second half of a double click is no answer. */}
        <Toolbar>
          <Button
            tone={confirming ? 'accent' : 'plain'}
            disabled={!chosen}
            busy={record.busy && 'Recording…'}
            onClick={({ detail: clicks }) => (confirming && clicks < 2 ? void record.run() : setConfirming(true))}
          >
            {confirming ? 'Record it' : 'Record this face'}
          </Button>
          {confirming && (
            <Button tone="quiet" onClick={() => setConfirming(false)}>
              Cancel
            </Button>
          )}
        </Toolbar>
        {confirming && (
          <Note tone="plain" role="alert">
            {`Record “${chosen}” as another face of “${name}”? Nothing is merged and nothing is deleted.`}
          </Note>
        )}
      </Stack>
    </div>
  );
}
