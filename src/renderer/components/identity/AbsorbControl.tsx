/*
 * Lets the author join the open record with another name. `AbsorbControl` supplies the button and
 * box, and `AbsorbForm` holds the choices while the box is open. Picking the other name requests a
 * preview, and the preview decides whether a refusal or the choices of name and fields appear. The
 * act itself runs from the last button, needs a survivor, and closes the box when it succeeds. Two
 * records that disagree may instead be declared two faces of one person, if the caller allows it.
 */
import { useMemo, useState } from 'react';
import { counted } from '../../../shared/common/counted';
import {
  ABSORB_WORDS,
  type AbsorbChoice,
  absorbSummary,
  fieldLabel,
  SUBJECT_NOUN,
} from '../../../shared/identity/identityWords';
import type { AbsorbRequest } from '../../../shared/types/identity/identityActs';
import type { TriageKind } from '../../../shared/types/identity/nameTriage';
import { useAction } from '../../hooks/useAction';
import { useRequest } from '../../hooks/useRequest';
import { useMayCloseEditor } from '../../hooks/useUnsavedParts';
import { Button } from '../shared/buttons/Button';
import { Toolbar } from '../shared/layout/Toolbar';
import { Failure } from '../shared/status/Failure';
import { Note } from '../shared/status/Note';
import { CitedNames, ContestedFields, SurvivorChoice } from './AbsorbChoices';
import { ControlBox } from './ControlBox';
import { NameChoice, useOtherNames } from './NameChoice';
import { type PersonaDeclaration, PersonaOffer } from './PersonaOffer';

interface AbsorbProps {
  kind: TriageKind;
  currentName: string;
  /** The names of all records of the kind. */
  candidates: readonly string[];
  onAbsorb(request: AbsorbRequest): Promise<unknown>;
  /** Is chosen when the control first opens. */
  initialOther?: string;
  /** With it, two characters that disagree can be ruled two faces of one person. */
  onDeclarePersona?(declaration: PersonaDeclaration): Promise<unknown>;
}

/** Records that the open record and another name are one subject, and keeps both names. */
export function AbsorbControl({ initialOther = '', ...props }: AbsorbProps) {
  const { kind, currentName } = props;
  // The suggested name serves the first opening only. Cancelling and succeeding both go through
  // the `close` below, which empties it, so a box reopened after starting on “Mara” starts with no
  // name chosen. A later change of the `initialOther` prop is not picked up, since `useState`
  // reads it once.
  const [firstOther, setFirstOther] = useState(initialOther);
  return (
    <ControlBox
      tone="warning"
      label={`Same ${SUBJECT_NOUN[kind]}, another name…`}
      hint={`Record that “${currentName}” and another name are ${ABSORB_WORDS[kind].theyAre}, keeping both names`}
    >
      {(close) => (
        <AbsorbForm
          {...props}
          initialOther={firstOther}
          close={() => {
            setFirstOther('');
            close();
          }}
        />
      )}
    </ControlBox>
  );
}

/** The names that only scenes use, then the records. */
function useAbsorbableNames({ kind, currentName, candidates }: AbsorbProps) {
  const records = useOtherNames(candidates, currentName);
  const { data: unrowed } = useRequest(() => taleweft.writing.listUnrowedRefs(kind), [kind]);
  // Memoised because `NameChoice` rebuilds its entries whenever the array it gets is a new one.
  // Until the request has answered, `unrowed` counts as empty and just the existing records are
  // offered.
  return useMemo(() => {
    const noun = SUBJECT_NOUN[kind];
    const withoutRecord = (unrowed ?? [])
      .filter(({ ref }) => ref !== currentName)
      .map(({ ref, stamps }) => ({
        value: ref,
        label: `${ref} (${counted(stamps, 'scene')})`,
        group: `Names the story uses with no ${noun} record yet`,
      }));
    return [...withoutRecord, ...records.map((record) => ({ ...record, group: `Existing ${noun} records` }))];
  }, [kind, currentName, records, unrowed]);
}

/**
 * The steps depend on each other: no other name means no preview, and no usable preview means no
 * survivor can be picked. Both `SurvivorChoice` and `ContestedFields` write to the same `chosen`
 * state through `choosing`.
 */
function AbsorbForm(props: AbsorbProps & { initialOther: string; close(): void }) {
  const { kind, currentName: keep, initialOther, onAbsorb, onDeclarePersona, close } = props;
  const names = useAbsorbableNames(props);
  // The three values share one state because they describe one pair of names and must be reset
  // together. An empty string means not chosen yet.
  const [chosen, setChosen] = useState({ absorb: initialOther, name: '', prefer: [] as string[] });
  const choice: AbsorbChoice = { keep, ...chosen };
  const { absorb: otherName, name: survivor, prefer } = chosen;

  // Without another name the request resolves to null and nothing is asked. The survivor is left
  // out of the request while it is empty. It stands in the second list, so picking one refreshes
  // the preview while the choices stay on screen; a new other name belongs to the first list and
  // starts afresh.
  const previewRequest = useRequest(
    async () =>
      otherName
        ? taleweft.writing.previewAbsorb(kind, { keep, absorb: otherName, prefer, ...(survivor && { name: survivor }) })
        : null,
    [kind, keep, otherName],
    [survivor],
  );
  // After a failure the preview counts as absent, so the choices disappear and no earlier answer
  // stands beside the error.
  const preview = previewRequest.failure ? null : previewRequest.data;
  const mayClose = useMayCloseEditor(keep);
  // If `mayClose` answers false, nothing is absorbed and the form stays open. `close` is chained
  // to the result of `onAbsorb`, so a rejected act also leaves the form and its choices in place.
  const absorb = useAction(async () => (await mayClose()) && onAbsorb(choice).then(close));

  function chooseOther(name: string): void {
    // A survivor or a preferred column belongs to the former pair. Kept over, the survivor could
    // be a name that is on neither of the two records now compared.
    setChosen({ absorb: name, name: '', prefer: [] });
    absorb.setFailure(null);
  }

  const choosing = {
    choice,
    disabled: absorb.busy,
    // `chosen` is spread over `keep` when `choice` is built, so a part that carried `keep` would
    // replace the open record's name. The callers pass only `name` or `prefer`.
    onChange: (part: Partial<AbsorbChoice>) => setChosen({ ...chosen, ...part }),
  };
  const nextStep = otherName ? 'Choose which name survives' : 'Choose a name above first';
  return (
    <>
      <Note tone="plain">
        {`Record that “${keep}” and another name are ${ABSORB_WORDS[kind].theyAre}. One record survives under the name you choose and the other name is kept on it as an alias — so searching for either still finds them.`}
      </Note>
      <NameChoice
        label="The other name:"
        none="— choose a name —"
        options={names}
        value={otherName}
        onChange={chooseOther}
        disabled={absorb.busy}
      />
      <Failure sentence={preview?.refusal ?? null} />
      {preview && !preview.refusal && (
        <>
          <SurvivorChoice preview={preview} {...choosing} />
          <CitedNames preview={preview} choice={choice} />
          {preview.contested.length > 0 && <ContestedFields preview={preview} {...choosing} />}
          {preview.contested.length > 0 && onDeclarePersona && (
            <PersonaOffer
              anchor={keep}
              face={otherName}
              onDeclare={(persona) => onDeclarePersona(persona).then(close)}
            />
          )}
          {preview.fillable.length > 0 && (
            <Note>
              {`Filled in from “${otherName}” (this record has nothing there): ${preview.fillable.map(({ column }) => fieldLabel(column)).join(', ')}.`}
            </Note>
          )}
          {survivor && <Note tone="plain">{absorbSummary(kind, choice, preview)}</Note>}
        </>
      )}
      <Failure sentence={absorb.failure ?? previewRequest.failure} />
      <Toolbar>
        <Button
          tone="warning"
          disabled={!survivor || Boolean(preview?.refusal)}
          busy={absorb.busy && 'Combining…'}
          onClick={() => void absorb.run()}
        >
          {survivor ? `Yes — one ${SUBJECT_NOUN[kind]} named “${survivor}”` : nextStep}
        </Button>
        <Button tone="quiet" disabled={absorb.busy} onClick={close}>
          Cancel
        </Button>
      </Toolbar>
    </>
  );
}
