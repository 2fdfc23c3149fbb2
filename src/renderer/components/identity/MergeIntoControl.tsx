/*
 * Lets the author fold the open record into another one of the same kind. `MergeIntoControl`
 * decides whether there is anything to merge into, and `MergeForm` holds the chosen target until
 * the author confirms. No preview is requested here: the form explains the outcome in fixed words
 * once a target is chosen.
 */
import { useState } from 'react';
import { keepMergedName, MERGE_CARRIES, SUBJECT_NOUN } from '../../../shared/identity/identityWords';
import type { MergeSubjectKind } from '../../../shared/types/identity/identity';
import { useAction } from '../../hooks/useAction';
import { useMayCloseEditor } from '../../hooks/useUnsavedParts';
import { Button } from '../shared/buttons/Button';
import { Toolbar } from '../shared/layout/Toolbar';
import { Failure } from '../shared/status/Failure';
import { Note } from '../shared/status/Note';
import { ControlBox } from './ControlBox';
import { NameChoice, useOtherNames } from './NameChoice';

interface MergeIntoProps {
  kind: MergeSubjectKind;
  currentName: string;
  /** The names of all records of the kind. */
  candidates: readonly string[];
  /**
   * The order of the arguments decides which record goes: `from` is the open one, whose row is
   * removed, and `into` is the one that stays.
   */
  onMerge(from: string, into: string): Promise<unknown>;
}

/** Folds the open record into another of its kind. */
export function MergeIntoControl(props: MergeIntoProps) {
  const noun = SUBJECT_NOUN[props.kind];
  // Also true for an empty list, since `every` holds when there is nothing to test. With only
  // “Mara” listed and open the button is disabled; adding “Tom” enables it.
  const isAlone = props.candidates.every((name) => name === props.currentName);
  return (
    <ControlBox
      tone="warning"
      label={`Merge into another ${noun}…`}
      hint={
        isAlone ? `There is no another ${noun} to merge into yet.` : `Fold this ${noun} into another ${noun} you choose`
      }
      disabled={isAlone}
    >
      {(close) => <MergeForm {...props} close={close} />}
    </ControlBox>
  );
}

function MergeForm({ kind, currentName, candidates, onMerge, close }: MergeIntoProps & { close(): void }) {
  const noun = SUBJECT_NOUN[kind];
  const otherNames = useOtherNames(candidates, currentName);
  // An empty target means none is chosen, which hides the explanation and disables the confirming
  // button.
  const [target, setTarget] = useState('');
  const mayClose = useMayCloseEditor(currentName);
  // The merge waits for `mayClose` and is skipped if that answers false. The box closes only once
  // `onMerge` has resolved, so after a failure the target is still selected.
  const merge = useAction(async () => (await mayClose()) && onMerge(currentName, target).then(close));
  return (
    <>
      <Note tone="plain">
        {`Fold “${currentName}” into another ${noun} — use this when you know they are the same ${noun} and the app has not spotted it.`}
      </Note>
      <NameChoice
        label={`Merge “${currentName}” into:`}
        none={`— choose a ${noun} —`}
        options={otherNames}
        value={target}
        onChange={setTarget}
        disabled={merge.busy}
      />
      {target && (
        <Note>
          {`Merging moves “${currentName}”’s ${MERGE_CARRIES} onto “${target}” and removes this row. Values it has and “${target}” does not are filled in; tags are combined; where the two disagree, “${target}”’s value stands and this one is kept on record. It can be undone from the Identity screen. ${keepMergedName(target)}`}
        </Note>
      )}
      <Failure sentence={merge.failure} />
      <Toolbar>
        <Button tone="warning" disabled={!target} busy={merge.busy && 'Merging…'} onClick={() => void merge.run()}>
          {target ? `Yes — merge this into “${target}”` : 'Choose one above first'}
        </Button>
        <Button tone="quiet" disabled={merge.busy} onClick={close}>
          Cancel
        </Button>
      </Toolbar>
    </>
  );
}
