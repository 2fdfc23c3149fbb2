import { useLayoutEffect, useRef } from 'react';
import { describeLogText } from '../../../shared/support/logWords';
import { useRequest } from '../../hooks/useRequest';
import { Button } from '../shared/buttons/Button';
import { Modal } from '../shared/dialogs/Modal';
import { Note } from '../shared/status/Note';
import { LogLines } from './LogLines';

export function LogViewerModal({ fileName, title, onClose }: { fileName: string; title?: string; onClose(): void }) {
  const { data, failure, loading, reload } = useRequest(() => taleweft.logs.read(fileName), [fileName]);
  const log = describeLogText(failure ? null : data);
  const pane = useRef<HTMLElement>(null);

  // The latest lines are the last.
  useLayoutEffect(() => {
    if (!loading) pane.current?.scrollTo({ top: pane.current.scrollHeight });
  }, [loading]);

  return (
    <Modal
      open
      onClose={onClose}
      width="large"
      title={
        <span title={fileName} className="block truncate">
          {title ?? fileName}
        </span>
      }
      actions={
        <>
          <p title={fileName} className="min-w-0 grow basis-32 self-center truncate text-xs text-muted">
            {fileName}
          </p>
          <Button onClick={() => pane.current?.scrollTo({ top: 0 })}>Top</Button>
          <Button onClick={reload}>Refresh</Button>
          <Button tone="primary" onClick={onClose}>
            Close
          </Button>
        </>
      }
    >
      <section
        ref={pane}
        aria-label="Log"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: it is scrolled by the keys
        tabIndex={0}
        className="h-[55dvh] overflow-y-auto rounded-sm border border-border bg-bg p-3"
      >
        {loading && <Note>Reading the log…</Note>}
        {!loading && (log.kind === 'text' ? <LogLines text={log.text} /> : <Note>{log.message}</Note>)}
      </section>
    </Modal>
  );
}
