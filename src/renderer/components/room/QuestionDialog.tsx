import { useAction } from '../../hooks/useAction';
import { ConfirmDialog } from '../shared/dialogs/ConfirmDialog';
import type { Question } from './questions';

/** Stays until its action has worked; one that failed says why and can be tried again. */
export function QuestionDialog({ question, onClose }: { question: Question; onClose(): void }) {
  const confirming = useAction(question.action);
  async function handleConfirm(): Promise<void> {
    if (await confirming.run()) onClose();
  }
  return (
    <ConfirmDialog
      open
      onOpenChange={onClose}
      title={question.title}
      description={question.description}
      loading={confirming.busy}
      failure={confirming.failure}
      onConfirm={handleConfirm}
    />
  );
}
