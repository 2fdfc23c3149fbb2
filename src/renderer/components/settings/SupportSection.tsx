/*
 * Offers a way to report a problem and a look at the logs. The report dialog and the log browser
 * are mounted only while they are wanted, each behind a flag of its own. The log card asks for the
 * list of files by itself, so opening the report does not affect it.
 */
import { useState } from 'react';
import { counted } from '../../../shared/common/counted';
import { useAction } from '../../hooks/useAction';
import { useRequest } from '../../hooks/useRequest';
import { Button } from '../shared/buttons/Button';
import { Card } from '../shared/layout/Card';
import { Section } from '../shared/layout/Section';
import { Stack } from '../shared/layout/Stack';
import { Toolbar } from '../shared/layout/Toolbar';
import { Failure } from '../shared/status/Failure';
import { Code, Note } from '../shared/status/Note';
import { LogArchiveBrowser } from '../support/LogArchiveBrowser';
import { SupportReportDialog } from '../support/SupportReportDialog';

export function SupportSection() {
  // Closing the dialog unmounts it, so each report starts with fresh state.
  const [reporting, setReporting] = useState(false);
  return (
    <Section title="Support">
      <Card title="When something goes wrong">
        <Stack>
          <Note>
            A report holds the logs and what Taleweft knows about this computer, with your keys and your user name
            hidden. You read it before anything leaves.
          </Note>
          <Button onClick={() => setReporting(true)}>Report a problem</Button>
        </Stack>
      </Card>
      <LogsCard />
      {reporting && <SupportReportDialog onClose={() => setReporting(false)} />}
    </Section>
  );
}

function LogsCard() {
  // The card's header shows the number of files as soon as the list is there, and nothing before
  // that.
  const { data: files } = useRequest(() => taleweft.logs.list(), []);
  // Hiding the logs unmounts the browser, and whatever state it held in itself is gone when it is
  // shown again.
  const [browsing, setBrowsing] = useState(false);
  const [folder, setFolder] = useState<string | null>(null);
  // Keeps the path that the call answers with, so the user can read where the folder is as well as
  // have it opened. After a later failure the old path is still held but not shown, so the failure
  // does not stand beside a path that looks like a success.
  const openFolder = useAction(async () => setFolder((await taleweft.logs.openFolder()).path));
  return (
    <Card title="Logs" actions={files && <Note>{counted(files.length, 'log file')}</Note>}>
      <Stack>
        <Note>Taleweft writes down what it does, and keeps that on this computer.</Note>
        <Toolbar>
          <Button aria-expanded={browsing} onClick={() => setBrowsing(!browsing)}>
            {browsing ? 'Hide the logs' : 'Browse the logs'}
          </Button>
          <Button tone="quiet" onClick={() => openFolder.run()}>
            Open the logs folder
          </Button>
        </Toolbar>
        <Failure sentence={openFolder.failure} />
        {folder && !openFolder.failure && (
          <Note role="status">
            <Code>{folder}</Code>
          </Note>
        )}
      </Stack>
      {browsing && <LogArchiveBrowser />}
    </Card>
  );
}
