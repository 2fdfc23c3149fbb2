/*
 * Lets the author rule that a name stands for nobody, with a required reason. `DisownControl` fits
 * its wording to whether a record exists, and `DisownForm` collects the record to salvage to, the
 * ticked fields and the reason. Those values form one request, which is previewed as they change
 * and then sent through `onDisown`. The preview supplies the refusal, the fields that can be kept
 * and the lines about what is lost or left over. `KeptFields` holds no ticks itself, because the
 * form must clear them when another record is chosen.
 */
import { useState } from 'react';
import {
  DISOWN_WORDS,
  discardedLine,
  fieldLabel,
  leftoverLines,
  SUBJECT_NOUN,
  shortDisownedValue,
} from '../../../shared/identity/identityWords';
import type { DisownRequest, SalvageColumn } from '../../../shared/types/identity/identityActs';
import type { TriageKind } from '../../../shared/types/identity/nameTriage';
import { useAction } from '../../hooks/useAction';
import { useRequest } from '../../hooks/useRequest';
import { useMayCloseEditor, useUnsavedPart } from '../../hooks/useUnsavedParts';
import { Button } from '../shared/buttons/Button';
import { Field } from '../shared/fields/Field';
import { Tick } from '../shared/fields/Tick';
import { Stack } from '../shared/layout/Stack';
import { Toolbar } from '../shared/layout/Toolbar';
import { Failure } from '../shared/status/Failure';
import { Note } from '../shared/status/Note';
import { ControlBox } from './ControlBox';
import { NameChoice, useOtherNames } from './NameChoice';

/**
 * Shared by `useUnsavedPart` and `useMayCloseEditor`, so both describe the half-written reason in
 * the same words. As a module constant it is also the same object on each render.
 */
const REASON = { storedApart: 'the reason for a ruling that was not made' };

interface DisownProps {
  kind: TriageKind;
  currentName: string;
  /** The names of all records of the kind. */
  candidates: readonly string[];
  onDisown(request: DisownRequest): Promise<unknown>;
  /** False for a name that only the scenes use. */
  hasRecord?: boolean;
}

/** Rules that a name stands for nobody, so that it is never offered again. */
export function DisownControl({ hasRecord = true, ...props }: DisownProps) {
  const { notA } = DISOWN_WORDS[props.kind];
  // Without a record there are no fields to keep and no row to remove, so the hint promises only
  // the remembered ruling. The form likewise leaves out the choice of a record to keep fields on.
  const effect = hasRecord
    ? 'keep any fields worth keeping, remove the record, and remember the ruling'
    : 'the story uses the name, the bible holds no record for it, and the ruling is remembered';
  return (
    <ControlBox
      tone="danger"
      label={`This ${hasRecord ? 'record' : 'name'} ${notA}…`}
      hint={`Rule that “${props.currentName}” ${notA} — ${effect}`}
    >
      {(close) => <DisownForm {...props} hasRecord={hasRecord} close={close} />}
    </ControlBox>
  );
}

/**
 * A record to keep fields on is optional, a reason is not. The confirming button stays disabled
 * while the reason is blank or the preview carries a refusal.
 */
function DisownForm({ kind, currentName, candidates, onDisown, hasRecord, close }: DisownProps & { close(): void }) {
  const { notA, real } = DISOWN_WORDS[kind];
  const otherNames = useOtherNames(candidates, currentName);
  // Empty means that nothing is kept. In that case the fields to tick are not shown, even if the
  // preview has some to offer.
  const [keep, setKeep] = useState('');
  const [take, setTake] = useState<string[]>([]);
  const [reason, setReason] = useState('');
  // Spaces alone are no reason. This flag also stands in the preview's first list, so going from
  // blank to written counts as a new question, while further letters only refresh the answer. It
  // sets the tone of a refusal too: plain before a reason is written, danger after.
  const hasReason = reason.trim() !== '';
  useUnsavedPart(hasReason, REASON);
  // Asked with the name of the open record, and awaited before the ruling is sent. A false answer
  // stops the ruling and leaves the form as it is.
  const mayClose = useMayCloseEditor(currentName, REASON);

  // `keep` is left out while it is empty, so with nothing chosen for “Mara” the request holds just
  // `disown`, an empty `take` and the reason. The preview gets the reason as typed; the ruling
  // replaces it with the trimmed text.
  const request = { disown: currentName, ...(keep && { keep }), take, reason };
  // The rows stay while a tick or a letter is answered; they would otherwise vanish under the author's hand.
  const previewRequest = useRequest(
    () => taleweft.writing.previewDisown(kind, request),
    [kind, currentName, keep, hasReason],
    [take, reason],
  );
  // A failed preview counts as none: the fields to tick and the lines about the outcome vanish,
  // and the failure is shown above the buttons.
  const preview = previewRequest.failure ? null : previewRequest.data;
  // `close` runs only after `onDisown` has resolved, so a rejected ruling leaves the reason and
  // the ticks in the form.
  const disown = useAction(
    async () => (await mayClose()) && onDisown({ ...request, reason: reason.trim() }).then(close),
  );

  function chooseKeep(name: string): void {
    setKeep(name);
    // Each tick was made against the values of the record chosen before. Carried over, it could
    // overwrite a field on the new record without the author having seen what it replaces.
    setTake([]);
    disown.setFailure(null);
  }

  return (
    <>
      <DisownIntro {...{ kind, currentName, hasRecord }} />
      {preview?.refusal && <Note tone={hasReason ? 'danger' : 'plain'}>{preview.refusal}</Note>}
      {hasRecord && (
        <NameChoice
          label={
            <>
              Keep any of its fields on another record? <span className="font-normal text-muted">(optional)</span>
            </>
          }
          none="— keep nothing, this record was made up —"
          options={otherNames}
          value={keep}
          onChange={chooseKeep}
          disabled={disown.busy}
        />
      )}
      {keep && preview && preview.offerable.length > 0 && (
        <KeptFields fields={preview.offerable} {...{ keep, take }} onChange={setTake} disabled={disown.busy} />
      )}
      <Field
        label={`Why is this not ${real}?`}
        lines={2}
        placeholder="e.g. the ingest ran Mara and her brother Tom together into one record"
        note="This is kept with the ruling. A known-false mark with no reason cannot be read back in a year."
        value={reason}
        onChange={setReason}
        disabled={disown.busy}
      />
      {preview && !preview.refusal && (
        <Stack>
          {hasRecord && <Note tone="plain">{discardedLine(preview, keep, take)}</Note>}
          {leftoverLines(preview, currentName, keep).map((line) => (
            <Note key={line} tone="plain">
              {line}
            </Note>
          ))}
        </Stack>
      )}
      <Failure sentence={disown.failure ?? previewRequest.failure} />
      <Stack>
        <Toolbar>
          <Button
            tone="danger"
            disabled={!hasReason || Boolean(preview?.refusal)}
            busy={disown.busy && 'Ruling…'}
            onClick={() => void disown.run()}
          >
            {hasReason ? `Yes — “${currentName}” ${notA}` : 'Say why first'}
          </Button>
          <Button tone="quiet" disabled={disown.busy} onClick={close}>
            Cancel
          </Button>
        </Toolbar>
        <Note>
          Undoable from the Identity screen as one act — the record comes back whole, including the fields you kept.
        </Note>
      </Stack>
    </>
  );
}

/**
 * The two wordings differ in substance: with a record, the act removes it and may salvage fields;
 * without one, the scenes keep the name and only the offering stops.
 */
function DisownIntro({ kind, currentName, hasRecord }: Pick<DisownProps, 'kind' | 'currentName' | 'hasRecord'>) {
  const { notA, someone, many } = DISOWN_WORDS[kind];
  return (
    <Stack>
      <Note tone="plain">
        {`Rule that “${currentName}” ${notA}`}
        {hasRecord ? (
          ` — the ingest invented it, or ran two ${many} together into one record. Keep any fields that were true of ${someone}, and the record goes.`
        ) : (
          <>
            . The story uses this name, but the bible holds <strong>no record</strong> for it — so there is nothing to
            keep and nothing to remove. The scenes keep the name; this stops it being offered to you again.
          </>
        )}
      </Note>
      <Note>
        Not the same as the others: <strong>merge</strong> is two records that are one thing ·{' '}
        <strong>same {SUBJECT_NOUN[kind]}, another name</strong> keeps both names · <strong>delete</strong> removes the
        record and remembers nothing. This one records that you judged it false, so it stops being offered back to you.
      </Note>
    </Stack>
  );
}

function KeptFields({
  fields,
  keep,
  take,
  onChange,
  disabled,
}: {
  fields: SalvageColumn[];
  keep: string;
  take: string[];
  /**
   * Gets the whole new list, not the column that was ticked. The caller stores it as it comes.
   */
  onChange(take: string[]): void;
  disabled: boolean;
}) {
  // Ticking appends a column and unticking filters it out: from `age`, ticking `role` gives `age,
  // role`, and then unticking `age` gives `role`. Each row shows the value to be carried over, and
  // warns of a replacement unless the other record's shortened value is empty.
  return (
    <fieldset className="min-w-0 wrap-anywhere">
      <legend className="text-sm font-medium">{`Which of its fields were true of “${keep}”?`}</legend>
      <Note>Nothing is ticked. Anything you leave unticked goes with the record.</Note>
      {fields.map(({ column, disownValue, keepValue }) => (
        <Tick
          key={column}
          label={fieldLabel(column)}
          checked={take.includes(column)}
          disabled={disabled}
          onChange={(ticked) => onChange(ticked ? [...take, column] : take.filter((taken) => taken !== column))}
          note={
            <>
              <span className="font-serif text-text">{`“${shortDisownedValue(disownValue)}”`}</span>
              {shortDisownedValue(keepValue) === '' ? (
                ` — “${keep}” has nothing there`
              ) : (
                <span className="text-warning-text">{` — REPLACES “${shortDisownedValue(keepValue, 40)}” on “${keep}”`}</span>
              )}
            </>
          }
        />
      ))}
    </fieldset>
  );
}
