import { useState } from 'react';
import { SUPPORT_TO } from '../../../shared/support/makerAddresses';
import type { SavedSupportReport, SupportBundle, SupportMailOutcome } from '../../../shared/types/app/support';
import { useAction } from '../../hooks/useAction';
import { useRequest } from '../../hooks/useRequest';
import { Button } from '../shared/buttons/Button';
import { CopyButton } from '../shared/buttons/CopyButton';
import { Modal } from '../shared/dialogs/Modal';
import { Callout } from '../shared/status/Callout';
import { Code, Note } from '../shared/status/Note';
import { LogLines } from './LogLines';

interface Sent extends SavedSupportReport {
  mail: SupportMailOutcome;
}

/** Shows the whole report as it will leave; then saves it and begins the mail, to which the author attaches it. */
export function SupportReportDialog({
  onlyFileName,
  subjectSuffix,
  onClose,
}: {
  /** The log of the one run that the report is about. */
  onlyFileName?: string;
  subjectSuffix?: string;
  onClose(): void;
}) {
  const { data: bundle, failure, loading } = useRequest(() => taleweft.support.preview(onlyFileName), [onlyFileName]);
  const [sent, setSent] = useState<Sent | null>(null);
  const send = useAction(async ({ text, suggestedFileName, summary }: SupportBundle) => {
    const saved = await taleweft.support.save(text, suggestedFileName);
    setSent({ ...saved, mail: await taleweft.support.mail(summary, subjectSuffix) });
  });
  const lead = onlyFileName
    ? 'This is everything Taleweft recorded about that run, plus what it knows about this computer.'
    : 'This is everything Taleweft has recorded, plus what it knows about this computer.';

  return (
    <Modal
      open
      strict
      width="large"
      title="Report a problem"
      description={`${lead} Read it before you send it — nothing leaves until you press the button below.`}
      onClose={onClose}
      failure={failure ?? send.failure}
      actions={
        <>
          <div className="w-full space-y-2">{sent ? <WhatIsLeftToDo {...sent} /> : <WhatWillHappen />}</div>
          {sent && bundle ? (
            <CopyButton text={bundle.text} label="Copy the report" />
          ) : (
            <Button onClick={onClose}>Cancel</Button>
          )}
          <Button
            tone="primary"
            busy={send.busy && 'Saving…'}
            disabled={!bundle || send.failure !== null}
            onClick={sent ? onClose : () => bundle && send.run(bundle)}
          >
            {sent ? 'Done' : 'Save and open my email'}
          </Button>
        </>
      }
    >
      {loading && <Note>Gathering the logs…</Note>}
      {bundle && !send.failure && <Report {...bundle} />}
    </Modal>
  );
}

const Report = ({ bytes, files, redactionCount, problemLines, text }: SupportBundle) => (
  <>
    <p className="flex flex-wrap gap-x-6 text-sm">
      <span>
        <strong>{Math.max(1, Math.round(bytes / 1024))} KB</strong> in total
      </span>
      <span>
        <strong>{files.length}</strong> {files.length === 1 ? 'log' : 'logs'}
      </span>
      <span>
        <strong>{redactionCount}</strong> {redactionCount === 1 ? 'item' : 'items'} hidden (keys, your user name)
      </span>
    </p>
    {problemLines.length > 0 && (
      <Callout tone="warning" title="What this report will lead with">
        <Code>{problemLines.join('\n')}</Code>
      </Callout>
    )}
    <section
      aria-label="The report"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: with the focus here, the keys scroll the dialog
      tabIndex={0}
      className="rounded-sm border border-border bg-bg p-3"
    >
      <LogLines text={text} />
    </section>
  </>
);

const WhatWillHappen = () => (
  <Note>
    This saves the report to your Downloads folder, opens that folder, and starts an email to support.{' '}
    <strong>You will need to drag the file into the email</strong> — an email link can’t attach a file on its own.
  </Note>
);

const WhatIsLeftToDo = ({ path, shown: isShown, mail }: Sent) => (
  <>
    <Callout
      role="status"
      tone="success"
      title={isShown ? 'Saved. The folder is open with the file selected.' : 'Saved. You will find the file here:'}
    >
      <Code>{path}</Code>
    </Callout>
    {mail.opened ? (
      <Note tone="plain">
        Your email program should be open with the message already written.{' '}
        <strong>Drag that file into the message</strong> and send it — an email link can’t attach a file on its own.
      </Note>
    ) : (
      <Note tone="plain">
        Taleweft couldn’t open your email program{mail.reason && ` (${mail.reason})`}. Copy the report below and send it
        to <strong>{SUPPORT_TO}</strong>, with that file attached.
      </Note>
    )}
  </>
);
