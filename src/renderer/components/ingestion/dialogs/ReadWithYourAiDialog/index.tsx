import { useState } from 'react';
import { planSummary } from '../../../../../shared/ingestion/packetWords';
import { useUnsavedTyping } from '../../../../hooks/useUnsavedTyping';
import { DataUseLine } from '../../../ai/DataUseLine';
import { Button } from '../../../shared/buttons/Button';
import { Modal } from '../../../shared/dialogs/Modal';
import { Field } from '../../../shared/fields/Field';
import { Toolbar } from '../../../shared/layout/Toolbar';
import { Failure } from '../../../shared/status/Failure';
import { Code, Note } from '../../../shared/status/Note';
import { ReadHistoryBlock } from '../ReadHistoryBlock';
import { PacketRow } from './PacketRow';
import { type PacketText, usePacketReading } from './usePacketReading';

/** The free reading: the author carries each packet to an AI app of her own, and its reply back. */
export function ReadWithYourAiDialog({ onClose, ...text }: PacketText & { onClose(hasAnswers: boolean): void }) {
  const [model, setModel] = useState('');
  const [sizeText, setSizeText] = useState('');
  const reading = usePacketReading(text, model.trim());
  const { planned, hasAnswers, busy, replan } = reading;
  const { leaveBy } = useUnsavedTyping(reading.hasUnreadReply, { discard: reading.dropReplies });
  const name = text.storedText?.title ?? text.filePath?.split(/[/\\]/).at(-1);
  const canBegin = !planned && model.trim() !== '';

  async function plan(size: number | null): Promise<void> {
    if (await replan.run(size)) setSizeText(size === null ? '' : String(size));
  }
  // A new plan starts every packet afresh.
  const planAt = (size: number | null): void => leaveBy(() => void plan(size));
  const close = (): void => leaveBy(() => onClose(hasAnswers));

  return (
    <Modal
      open
      strict
      marksTyping={false}
      width="editor"
      label="Read it with your own AI"
      title="Read it with your own AI (free)"
      onClose={close}
      actions={
        <Button tone={hasAnswers ? 'primary' : 'plain'} disabled={reading.beingRead !== null} onClick={close}>
          {hasAnswers ? 'Done, show the proposals' : 'Close'}
        </Button>
      }
    >
      <Note tone="plain">
        <Code>{name}</Code>. Taleweft cuts the text into packets. You paste each packet into your own AI app (Claude,
        Gemini, ChatGPT, or any other), then paste its whole reply back here. Taleweft sends nothing anywhere and uses
        no key; it costs your AI app's allowance and your time, one copy and one paste per packet. What comes back waits
        in Ingestion Review, like any other reading.
      </Note>
      <DataUseLine provider="chosen" ownApps />
      <Field
        label="Which AI will read it?"
        placeholder="The model your AI app shows, e.g. the one chosen in its model picker"
        note="Taleweft cannot check this name. It is kept with the reading so you can tell reads apart, and so you are told if the same model has read this text before."
        value={model}
        onChange={setModel}
        onEnter={() => canBegin && planAt(null)}
      />
      {!planned && (
        <Button tone="primary" disabled={!canBegin} busy={busy && 'Reading the file…'} onClick={() => planAt(null)}>
          Plan the packets
        </Button>
      )}
      <Failure sentence={replan.failure} />
      {planned && (
        <>
          <ReadHistoryBlock history={planned.plan.history} />
          <Note tone="plain" role="status">
            {planSummary(planned.plan)}
          </Note>
          <Toolbar>
            <div className="w-44">
              <Field
                label="Tokens of text per packet"
                placeholder={String(planned.suggestedSize)}
                value={sizeText}
                onChange={(typed) => setSizeText(typed.replace(/\D/g, ''))}
                onEnter={() => !busy && sizeText !== '' && planAt(Number(sizeText))}
              />
            </div>
            <Button disabled={busy || sizeText === ''} onClick={() => planAt(Number(sizeText))}>
              Use this size
            </Button>
            <Button disabled={busy} onClick={() => planAt(planned.plan.totalTokens + 1)}>
              The whole book in one packet
            </Button>
            {planned.size !== null && (
              <Button disabled={busy} onClick={() => planAt(null)}>
                Back to the suggested size
              </Button>
            )}
          </Toolbar>
          <ol aria-label="Packets">
            {planned.plan.packets.map((packet) => (
              <PacketRow key={packet.index} packet={packet} reading={reading} />
            ))}
          </ol>
        </>
      )}
    </Modal>
  );
}
