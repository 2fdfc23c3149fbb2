import type { ApprovalRequest } from '../../../../shared/types/writing/chat';
import { isRefusal } from '../../../../shared/writing/conversation';
import { useAction } from '../../../hooks/useAction';
import { useUnsentText } from '../../../stores/unsentTexts';
import { Button } from '../../shared/buttons/Button';
import { Field } from '../../shared/fields/Field';
import { Card } from '../../shared/layout/Card';
import { Stack } from '../../shared/layout/Stack';
import { Toolbar } from '../../shared/layout/Toolbar';
import { Failure } from '../../shared/status/Failure';
import { Note } from '../../shared/status/Note';

/** The model hears only yes or no and the note. So where it offered several ways to say yes, the note names the one chosen. */
function noteFor(option: string, options: string[], typed: string): string | undefined {
  const isAChoice = !isRefusal(option) && options.filter((other) => !isRefusal(other)).length > 1;
  return [isAChoice ? option : '', typed.trim()].filter(Boolean).join(': ') || undefined;
}

export function ApprovalCard({
  approval: { id, question, context, options },
  onRespond,
}: {
  approval: ApprovalRequest;
  onRespond(id: string, approved: boolean, note?: string): Promise<void>;
}) {
  const [note, setNote] = useUnsentText(`note ${id}`);
  const answering = useAction((option: string) => onRespond(id, !isRefusal(option), noteFor(option, options, note)));
  const title = (
    <>
      <span aria-hidden="true" className="mr-2 text-accent">
        ?
      </span>
      {question}
    </>
  );
  return (
    <Card tone="accent" title={title}>
      <Stack>
        {context !== '' && <Note>{context}</Note>}
        <Field hideLabel label="Note" placeholder="Add a note (optional)..." value={note} onChange={setNote} />
        <Toolbar>
          {options.map((option) => (
            <Button
              key={option}
              className="wrap-anywhere"
              tone={isRefusal(option) ? 'danger' : 'accent'}
              onClick={() => answering.run(option)}
            >
              {option}
            </Button>
          ))}
        </Toolbar>
        <Failure sentence={answering.failure} />
      </Stack>
    </Card>
  );
}
