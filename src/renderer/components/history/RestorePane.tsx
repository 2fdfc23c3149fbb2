/*
 * Asks what a restore of one save would change, shows it, and carries it out on a click. The
 * preview and the restore are sent the same `save`, and the count of changes in the preview
 * decides whether there is a button at all. The owner hears `onRestored` only when a save was
 * really written; otherwise a sentence takes the place of the pane.
 */
import type { RecordSave, RestorePreview } from '../../../shared/types/facts/history';
import { useAction } from '../../hooks/useAction';
import { useRequest } from '../../hooks/useRequest';
import { Button } from '../shared/buttons/Button';
import { Toolbar } from '../shared/layout/Toolbar';
import { Callout } from '../shared/status/Callout';
import { Failure } from '../shared/status/Failure';
import { Loaded } from '../shared/status/Loaded';
import { Note } from '../shared/status/Note';
import { FieldChanges } from './FieldChanges';
import { LeftOut } from './LeftOut';

/**
 * Needed although the button is missing when nothing differs: the record may have come to match
 * the save after the preview was made.
 */
const NOTHING_RESTORED = 'Nothing was restored: the record already matches this save, so no new save was written.';

/** Shows what going back to a save would change, and goes back to it. */
export function RestorePane({
  kind,
  subjectRef,
  entry,
  onCancel,
  onRestored,
}: {
  kind: string;
  subjectRef: string;
  entry: RecordSave;
  onCancel(): void;
  onRestored?(): void;
}) {
  const save = { kind, ref: subjectRef, saveId: entry.id };
  const preview = useRequest(() => taleweft.history.restorePreview(save), [kind, subjectRef, entry.id]);
  const restore = useAction(async () => {
    // An empty answer means that nothing was written. Throwing turns it into a failure with this
    // sentence and skips `onRestored`, so the owner doesn't act as if the record had changed.
    if (!(await taleweft.history.restore(save))) throw new Error(NOTHING_RESTORED);
    onRestored?.();
  });

  if (restore.failure) return <Failure sentence={restore.failure} />;
  return (
    <Loaded request={preview} loadingWords="Working out what this restore would change…">
      {(answer) => {
        // With 0 changes only Cancel is left; 1 gives “Restore this field” and 3 give “Restore
        // these 3 fields”. Fields that can't be restored aren't in this count.
        const count = answer.changes.length;
        return (
          <>
            <Preview kind={kind} subjectRef={subjectRef} preview={answer} />
            <Toolbar>
              {count > 0 && (
                <Button tone="primary" busy={restore.busy && 'Restoring…'} onClick={() => restore.run()}>
                  {count === 1 ? 'Restore this field' : `Restore these ${count} fields`}
                </Button>
              )}
              <Button onClick={onCancel}>Cancel</Button>
            </Toolbar>
          </>
        );
      }}
    </Loaded>
  );
}

function Preview({ kind, subjectRef, preview }: { kind: string; subjectRef: string; preview: RestorePreview }) {
  const { changes, savedAs } = preview;
  // Ties in both columns are told from the present name, unlike in the comparison tab, because the
  // old fields go onto the record as it is called now. The warning about unsaved typing depends on
  // the count too, since with nothing to restore there is no button that could discard it.
  const count = changes.length;
  return (
    <>
      {savedAs && (
        <Note>{`This save was made as “${savedAs}”. Its fields go onto “${subjectRef}”; the name stays “${subjectRef}”. To have the old name back, type it in the editor and save.`}</Note>
      )}
      {count === 0 ? (
        <Note tone="plain">Nothing to restore: the fields a restore sets are the same as now.</Note>
      ) : (
        <>
          <Note tone="plain">{`${count === 1 ? 'This field goes' : `These ${count} fields go`} back to this save:`}</Note>
          <FieldChanges kind={kind} changes={changes} thenHead="BACK TO" nameThen={subjectRef} nameNow={subjectRef} />
        </>
      )}
      <LeftOut title="Not restored:" kind={kind} preview={preview} order={['fields', 'ties', 'pictures']} />
      {count > 0 && (
        <Callout tone="warning">
          Anything typed in this editor and not saved will be discarded. The editor closes after the restore; open the
          record again to see it. Every earlier save stays in History.
        </Callout>
      )}
    </>
  );
}
