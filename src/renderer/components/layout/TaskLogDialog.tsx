import type { TaskRecord } from '../../../shared/types/task';
import { useRequest } from '../../hooks/useRequest';
import { Button } from '../shared/Button';
import { Modal } from '../shared/Modal';

export function TaskLogDialog({ task: { id, title, logPath }, onClose }: { task: TaskRecord; onClose(): void }) {
  const { data: log, loading, reload } = useRequest(() => taleweft.task.readLog(id), [id]);
  return (
    <Modal
      open
      onClose={onClose}
      title={title}
      width="large"
      actions={
        <>
          <Button onClick={reload}>Refresh</Button>
          <Button tone="primary" onClick={onClose}>
            Close
          </Button>
        </>
      }
    >
      <pre className="font-mono text-xs leading-relaxed break-words whitespace-pre-wrap">
        {loading ? 'Loading…' : (log ?? '(no log)')}
      </pre>
      {logPath && (
        <p title={logPath} className="truncate text-xs text-muted">
          {logPath}
        </p>
      )}
    </Modal>
  );
}
