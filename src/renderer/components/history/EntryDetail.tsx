/*
 * Shows one History entry in tabs: the record as it stood, a comparison with the present and,
 * where possible, a restore. The entry's own snapshot feeds the first tab, the snapshot of the
 * present joins it in the second, and the entry before it serves only to show what changed inside
 * a list. The chosen tab is held here, so that cancelling a restore can lead back to the first
 * one. Ties in old values are told from the name the record bore then, which may differ from its
 * present one.
 */
import { useState } from 'react';
import { fieldLabel } from '../../../shared/history/fieldLabels';
import { entryLabel } from '../../../shared/history/historyWords';
import { compareWithNow, orderedFields } from '../../../shared/history/savedValues';
import type { RecordSave, SavedForm } from '../../../shared/types/facts/history';
import { Button } from '../shared/buttons/Button';
import { Stack } from '../shared/layout/Stack';
import { type Tab, TabBar } from '../shared/layout/TabBar';
import { Badge } from '../shared/status/Chip';
import { Note } from '../shared/status/Note';
import { EntryHead } from './EntryHead';
import { FieldChanges } from './FieldChanges';
import { FieldRows } from './FieldRows';
import { RestorePane } from './RestorePane';
import { ListDiff, Value } from './Value';

interface Shown {
  kind: string;
  subjectRef: string;
  entry: RecordSave;
  /** The entry written just before it. */
  prev: RecordSave | undefined;
  /** Null when the record is gone. */
  snapshotNow: SavedForm | null;
}

/**
 * A snapshot without a name in text form falls back on the present name.
 */
const nameAt = ({ snapshot: { name } }: RecordSave, nameNow: string): string =>
  typeof name === 'string' ? name : nameNow;

export function EntryDetail({ onBack, onRestored, ...props }: Shown & { onBack(): void; onRestored?(): void }) {
  const { kind, subjectRef, entry, snapshotNow } = props;
  const { blurb, isNote } = entryLabel(entry);
  const [mode, setMode] = useState('stood');
  const tabs: Tab[] = [
    { id: 'stood', label: 'As it stood', content: <AsItStood {...props} /> },
    { id: 'compare', label: 'Compare with now', content: <ComparedWithNow {...props} /> },
  ];
  // A restore needs a save rather than a note, and a record that still exists to receive it.
  // `tabs` is built anew in each render, so pushing onto it leaves nothing behind for the next
  // one.
  if (!isNote && snapshotNow) {
    const pane = <RestorePane {...{ kind, subjectRef, entry, onRestored }} onCancel={() => setMode('stood')} />;
    tabs.push({ id: 'restore', label: 'Restore this save', content: pane, transient: true });
  }
  return (
    <div className="space-y-3">
      <Button small autoFocus onClick={onBack}>
        ← All entries
      </Button>
      <Stack>
        <EntryHead kind={kind} subjectRef={subjectRef} entry={entry} />
        <Note>{blurb}</Note>
      </Stack>
      <TabBar label="This entry" tabs={tabs} chosen={mode} onChoose={setMode} />
    </div>
  );
}

function AsItStood({ kind, subjectRef, entry, prev }: Shown) {
  const { snapshot, changedFields, act } = entry;
  const selfName = nameAt(entry, subjectRef);
  const { filled, empty } = orderedFields(snapshot);
  // An empty field gets no row, so a change that emptied it could not be marked there and is told
  // in the note below. With `empty` holding `age` and `notes`, and `changedFields` holding `age`
  // and `role`, `emptied` is just `age`: both labels stand after “Empty:”, and that of `age` again
  // in the brackets.
  const emptied = empty.filter((field) => changedFields.includes(field));
  const labelsOf = (fields: string[]): string => fields.map((field) => fieldLabel(kind, field)).join(', ');
  const changeHint = act ? 'This act changed it' : 'This save changed it';
  // Only a changed field gets the mark and a `ListDiff`. For the first entry `prev` is undefined,
  // so the diff has nothing to start from and gets undefined as its `from`.
  const rows = filled.map((field) => {
    const isChanged = changedFields.includes(field);
    const value = (
      <>
        <Value v={snapshot[field]} selfName={selfName} field={field} />
        {isChanged && <ListDiff from={prev?.snapshot[field]} to={snapshot[field]} selfName={selfName} />}
      </>
    );
    return {
      field,
      label: <MarkedLabel label={fieldLabel(kind, field)} hint={isChanged && changeHint} />,
      values: [value],
    };
  });
  return (
    <>
      <FieldRows rows={rows} />
      {empty.length > 0 && (
        <Note>{`Empty: ${labelsOf(empty)}${emptied.length > 0 ? ` (emptied here: ${labelsOf(emptied)})` : ''}`}</Note>
      )}
    </>
  );
}

/** Without a hint the field is unchanged, and has no mark. */
const MarkedLabel = ({ label, hint }: { label: string; hint: string | false }) => (
  <span className="flex flex-wrap items-baseline gap-x-2">
    {label}
    {hint && (
      <Badge tone="accent" hint={hint}>
        changed
      </Badge>
    )}
  </span>
);

function ComparedWithNow({ kind, subjectRef, entry, snapshotNow }: Shown) {
  // `snapshotNow` is also null when the panel was opened for a deleted record, even if another
  // record has taken the name since.
  if (!snapshotNow) return <Note>This record no longer exists, so there is nothing to compare with.</Note>;
  const { differ, same: sameCount } = compareWithNow(entry.snapshot, snapshotNow);
  if (differ.length === 0) return <Note>This entry is the same as the record now.</Note>;
  // The two columns may need different names: a record saved as “Ann” and now called “Anna” has
  // its old ties told from “Ann” and its present ones from “Anna”.
  const nameThen = nameAt(entry, subjectRef);
  return (
    <>
      <FieldChanges kind={kind} changes={differ} thenHead="THEN" nameThen={nameThen} nameNow={subjectRef} />
      <Note>{`${sameCount} other ${sameCount === 1 ? 'field is' : 'fields are'} the same.`}</Note>
    </>
  );
}
