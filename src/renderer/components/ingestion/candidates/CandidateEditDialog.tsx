import { useState } from 'react';
import { inJson, readPayload, withChanges } from '../../../../shared/ingestion/candidatePayload';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import { GRADES, type Grade } from '../../../../shared/types/ingestion/ingestion';
import { useAction } from '../../../hooks/useAction';
import { useUnsavedTyping } from '../../../hooks/useUnsavedTyping';
import { Button } from '../../shared/buttons/Button';
import { Modal } from '../../shared/dialogs/Modal';
import { Choice } from '../../shared/fields/Choice';
import { Field } from '../../shared/fields/Field';
import { Toolbar } from '../../shared/layout/Toolbar';
import { PayloadFields } from './PayloadFields';

const GRADE_OPTIONS = GRADES.map((value) => ({ value, label: value }));

const REPLACED =
  'This text has been read again since you opened this, and another entry has taken the place of this one. Copy what you typed, and put it into that.';

/** Another entry has taken its place, or the bible has had its turn with it: no change to it goes anywhere. */
const isSettled = ({ status, promotedAt }: IngestionCandidate): boolean =>
  status === 'superseded' || promotedAt !== null;

export function CandidateEditDialog({
  candidate,
  onSaved,
  onClose,
}: {
  candidate: IngestionCandidate;
  onSaved(edited: { id: string; title: string }): void;
  onClose(): void;
}) {
  const [title, setTitle] = useState(candidate.title);
  const [qualityGrade, setQuality] = useState(candidate.qualityGrade);
  const [relevanceGrade, setRelevance] = useState(candidate.relevanceGrade);
  const openedText = inJson(candidate.payload);
  // The fields and the JSON are two views of this text.
  const [payloadText, setPayloadText] = useState(openedText);
  const [asJson, setAsJson] = useState(false);
  const outcome = readPayload(payloadText);

  const saveEdit = useAction(async () => {
    if ('why' in outcome) throw new Error(outcome.why);
    const { id } = candidate;
    const storedCandidate = await taleweft.ingestion.getCandidate(id);
    if (!storedCandidate || (isSettled(storedCandidate) && !isSettled(candidate))) throw new Error(REPLACED);
    const payload = withChanges(storedCandidate.payload, { opened: candidate.payload, typed: outcome.payload });
    await taleweft.ingestion.updateCandidate(id, { title, qualityGrade, relevanceGrade, payload });
    onSaved({ id, title });
    onClose();
  });
  const isUnsaved =
    title !== candidate.title ||
    qualityGrade !== candidate.qualityGrade ||
    relevanceGrade !== candidate.relevanceGrade ||
    payloadText !== openedText;
  const typing = useUnsavedTyping(isUnsaved, { name: candidate.title, save: saveEdit.run, discard: onClose });

  /** Broken JSON has no fields, and stays until it is mended. */
  function changeView(): void {
    saveEdit.setFailure('why' in outcome ? outcome.why : null);
    if ('payload' in outcome) setAsJson(!asJson);
  }

  return (
    <Modal
      open
      width="editor"
      title="Edit candidate"
      titleAction={
        <Button small tone="quiet" onClick={changeView}>
          {asJson ? 'Show the fields' : 'Show as JSON'}
        </Button>
      }
      description={candidate.promotedAt && 'This one is in the bible already, and what you change here stays here.'}
      marksTyping={false}
      failure={saveEdit.failure}
      onClose={() => typing.leaveBy(onClose)}
      actions={
        <>
          <Button disabled={saveEdit.busy} onClick={typing.cancel}>
            Cancel
          </Button>
          <Button tone="primary" busy={saveEdit.busy && 'Saving…'} onClick={typing.save}>
            Save
          </Button>
        </>
      }
    >
      <Toolbar field={<Field label="Title" value={title} onChange={setTitle} onEnter={typing.save} />}>
        <Choice<Grade> label="Quality" options={GRADE_OPTIONS} value={qualityGrade} onChange={setQuality} />
        <Choice<Grade> label="Relevance" options={GRADE_OPTIONS} value={relevanceGrade} onChange={setRelevance} />
      </Toolbar>
      {asJson || 'why' in outcome ? (
        <Field
          code
          lines={8}
          label="Payload"
          note="The fields that go into the bible, as JSON."
          value={payloadText}
          onChange={setPayloadText}
        />
      ) : (
        <PayloadFields
          candidate={{ ...candidate, payload: outcome.payload }}
          onChange={(payload) => setPayloadText(inJson(payload))}
        />
      )}
    </Modal>
  );
}
