import type { TaskKind } from '../../../shared/types/app/task';
import { Button } from '../shared/buttons/Button';
import { Modal } from '../shared/dialogs/Modal';
import { EXPLAINERS, FALLBACK } from './taskExplainers';

/** What a kind of task does, for an author who wonders while it runs. */
export function WhileYouWait({ kind, onClose }: { kind: TaskKind; onClose(): void }) {
  const { title, steps, duration, onClosing } = EXPLAINERS[kind] ?? FALLBACK;
  return (
    <Modal
      open
      onClose={onClose}
      title={title}
      width="medium"
      actions={
        <Button tone="primary" onClick={onClose}>
          Close
        </Button>
      }
    >
      <ol className="list-decimal space-y-3 pl-5 marker:text-muted">
        {steps.map(({ name, body }) => (
          <li key={name}>
            <span className="font-medium text-text-strong">{name}</span>
            <p className="text-muted">{body}</p>
          </li>
        ))}
      </ol>
      <p>{duration}</p>
      <p>
        You do not need to watch this. Work anywhere else in Taleweft and it will carry on — and it will tell you when
        it is ready for you.{' '}
        <span className="text-muted">
          {onClosing ?? 'Leave Taleweft open while it runs: closing the app stops the job.'}
        </span>
      </p>
    </Modal>
  );
}
