import { useState } from 'react';
import { vocabToken } from '../../../../shared/records/kinship';
import { useAction } from '../../../hooks/useAction';
import { ControlBox } from '../../identity/ControlBox';
import { Button } from '../../shared/buttons/Button';
import { Field } from '../../shared/fields/Field';
import { Toolbar } from '../../shared/layout/Toolbar';
import { Code } from '../../shared/status/Note';

interface NewTieTypeProps {
  /** `collision` says so when the label stands for a type that exists under another. */
  onAdded(token: string, collision: string | null): void;
}

/** Adds a relationship type to the series' vocabulary, at once. */
export const NewTieType = (props: NewTieTypeProps) => (
  <ControlBox label="Another kind of tie…" hint="Add a relationship type that the list doesn’t have" small={false}>
    {(close) => <TypeForm {...props} close={close} />}
  </ControlBox>
);

function TypeForm({ onAdded, close }: NewTieTypeProps & { close(): void }) {
  const [typed, setTyped] = useState('');
  const label = typed.trim();
  const token = vocabToken(label);
  const add = useAction(async () => {
    const { row, collided } = await taleweft.writing.addRelationshipType(label);
    const collision = `"${label}" stores as ${row.type}, which already exists as "${row.label}". Using that.`;
    onAdded(row.type, collided ? collision : null);
    close();
  });
  const submit = (): void => void (label && add.run());
  return (
    <>
      <Field
        label="New relationship type"
        placeholder="Godparent, creditor, understudy…"
        note={
          <>
            It joins the list for the whole series at once
            {token && (
              <>
                , stored as <Code>{token}</Code>
              </>
            )}
            .
          </>
        }
        error={add.failure}
        value={typed}
        onChange={setTyped}
        onEnter={submit}
      />
      <Toolbar>
        <Button disabled={!label} busy={add.busy && 'Adding…'} onClick={submit}>
          Add type
        </Button>
        <Button tone="quiet" onClick={close}>
          Cancel
        </Button>
      </Toolbar>
    </>
  );
}
