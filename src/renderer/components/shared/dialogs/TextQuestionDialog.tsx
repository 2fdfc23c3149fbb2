import { useState } from 'react';
import { useAction } from '../../../hooks/useAction';
import { Field } from '../fields/Field';
import { FormDialog } from './FormDialog';

/** Asks for one line, such as a name, and closes when `onAnswer` has worked. The answer comes trimmed. */
export function TextQuestionDialog({
  title,
  description,
  label,
  initial = '',
  placeholder,
  optional = false,
  submitLabel = 'Save',
  busyLabel = 'Saving…',
  onAnswer,
  onClose,
}: {
  title: string;
  description?: string;
  label: string;
  initial?: string;
  placeholder?: string;
  /** An empty answer is one too. */
  optional?: boolean;
  submitLabel?: string;
  busyLabel?: string;
  onAnswer(text: string): Promise<unknown>;
  onClose(): void;
}) {
  const [text, setText] = useState(initial);
  const action = useAction(onAnswer);
  const canSubmit = optional || text.trim() !== '';
  async function onSubmit(): Promise<void> {
    if (canSubmit && (await action.run(text.trim()))) onClose();
  }
  return (
    <FormDialog {...{ title, description, action, canSubmit, submitLabel, busyLabel, onClose }} onSubmit={onSubmit}>
      <Field label={label} placeholder={placeholder} value={text} onChange={setText} onEnter={onSubmit} />
    </FormDialog>
  );
}
