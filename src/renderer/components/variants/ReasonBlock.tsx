import { stampInWords } from '../../../shared/history/historyWords';
import { Button } from '../shared/buttons/Button';
import { Field } from '../shared/fields/Field';
import { Stack } from '../shared/layout/Stack';
import { Note } from '../shared/status/Note';
import type { EditedReason } from './useReasons';

/** A member's reason with a Save of its own: the editor's Save doesn't store it. */
export function ReasonBlock({
  label,
  placeholder,
  saveLabel,
  reason: { text, isChanged, recordedBy, write, saving },
}: {
  label: string;
  placeholder: string;
  saveLabel: string;
  reason: EditedReason;
}) {
  return (
    <Stack>
      <Field hideLabel lines={2} {...{ label, placeholder }} value={text} onChange={write} error={saving.failure} />
      <div className="flex items-center gap-3">
        <Button small disabled={!isChanged} busy={saving.busy && 'Saving…'} onClick={() => void saving.run()}>
          {saveLabel}
        </Button>
        {isChanged && !saving.busy && <Note tone="warning">unsaved</Note>}
        {!isChanged && recordedBy && <Note>recorded by {stampInWords(recordedBy)}</Note>}
      </div>
    </Stack>
  );
}
