import { useState } from 'react';
import { logGroupOf, logKindLabel, logSizeLabel, logWhenLabel, sortLogRows } from '../../../shared/support/logWords';
import type { LogFileRow } from '../../../shared/types/app/support';
import { useRequest } from '../../hooks/useRequest';
import { Section } from '../shared/layout/Section';
import { VirtualList } from '../shared/lists/VirtualList';
import { Failure } from '../shared/status/Failure';
import { Note } from '../shared/status/Note';
import { LogViewerModal } from './LogViewerModal';

const GROUPS = [
  {
    group: 'run',
    title: 'Runs',
    note: 'One file per run — an ingest, a promote, a consolidate or a citation re-scan. This is what a run said while it was working, and it is kept after the app closes.',
  },
  {
    group: 'session',
    title: 'App sessions',
    note: 'One file per time the app was opened — everything Taleweft said that session, whether or not a run was going.',
  },
];

const titleOf = ({ kind, series }: LogFileRow): string => logKindLabel(kind) + (series && ` — ${series}`);

export function LogArchiveBrowser() {
  const { data, failure } = useRequest(
    async () => ({ files: sortLogRows(await taleweft.logs.list()), listedAt: Date.now() }),
    [],
  );
  const [opened, setOpened] = useState<LogFileRow | null>(null);

  if (failure) return <Failure sentence={`Could not list the logs: ${failure}`} />;
  if (!data) return <Note>Looking for logs…</Note>;
  if (data.files.length === 0) return <Note>No logs on this computer yet.</Note>;
  return (
    <>
      {GROUPS.map(({ group, title, note }) => {
        const files = data.files.filter((file) => logGroupOf(file) === group);
        return (
          <Section key={group} title={`${title} (${files.length})`} note={note}>
            <VirtualList
              label={title}
              height="tall"
              rows={files}
              rowKey={({ fileName }) => fileName}
              renderRow={(file) => <LogRow file={file} time={data.listedAt} />}
              onOpen={(file) => setOpened(file)}
            />
          </Section>
        );
      })}
      {opened && <LogViewerModal fileName={opened.fileName} title={titleOf(opened)} onClose={() => setOpened(null)} />}
    </>
  );
}

const LogRow = ({ file: { fileName, kind, series, bytes, modifiedAt }, time }: { file: LogFileRow; time: number }) => (
  <>
    <span className="flex items-baseline gap-3">
      <span className="shrink-0 font-medium text-text-strong">{logKindLabel(kind)}</span>
      <span className="min-w-0 grow truncate font-serif">{series}</span>
      <span className="shrink-0 text-sm text-muted tabular-nums">{`${logWhenLabel(modifiedAt, time)} · ${logSizeLabel(bytes)}`}</span>
    </span>
    <span title={fileName} className="block truncate text-xs text-muted">
      {fileName}
    </span>
  </>
);
