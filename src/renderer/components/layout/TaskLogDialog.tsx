import type { TaskRecord } from '../../../shared/types/app/task';
import { useRequest } from '../../hooks/useRequest';
import { Button } from '../shared/buttons/Button';
import { Modal } from '../shared/dialogs/Modal';
import { Loaded } from '../shared/status/Loaded';

export function TaskLogDialog({ task: { id, title, logPath }, onClose }: { task: TaskRecord; onClose(): void }) {
  const log = useRequest(() => taleweft.task.readLog(id), [id]);
  return (
    <Modal
      open
      onClose={onClose}
      title={title}
      width="large"
      actions={
        <>
          <Button onClick={log.reload}>Refresh</Button>
          <Button tone="primary" onClick={onClose}>
            Close
          </Button>
        </>
      }
    >
      <Loaded request={log} empty="(no log)">
        {(text) => <pre className="font-mono text-xs leading-relaxed wrap-anywhere whitespace-pre-wrap">{text}</pre>}
      </Loaded>
      {logPath && (
        <p title={logPath} className="truncate text-xs text-muted">
          {logPath}
        </p>
      )}
    </Modal>
  );
}
