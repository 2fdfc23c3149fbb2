import { useState } from 'react';
import { counted } from '../../../shared/common/counted';
import type { Arrangement } from '../../../shared/types/sections/arrangement';
import { SECTION_NOUN } from '../../../shared/types/sections/section';
import { useUnsavedTyping } from '../../hooks/useUnsavedTyping';
import { Button } from '../shared/buttons/Button';
import { Field } from '../shared/fields/Field';
import { RowText } from '../shared/lists/RowText';
import { VirtualList } from '../shared/lists/VirtualList';

const noun = SECTION_NOUN.toLowerCase();

/** The orders that a book can be read in, and a place to begin a new one. */
export function ArrangementList({
  arrangements,
  chosenId,
  onChoose,
  onCreate,
}: {
  arrangements: Arrangement[];
  chosenId: string;
  onChoose(id: string): void;
  /** Answers whether it was made. */
  onCreate(name: string): Promise<boolean>;
}) {
  const [name, setName] = useState('');
  useUnsavedTyping(name.trim() !== '', { discard: () => setName('') });
  async function create(): Promise<void> {
    if (name.trim() === '') return;
    setName('');
    if (!(await onCreate(name.trim()))) setName((typedSince) => typedSince || name);
  }
  return (
    <>
      <VirtualList
        label="Arrangements"
        look="plain"
        rows={arrangements}
        rowKey={({ id }) => id}
        chosen={chosenId}
        onOpen={({ id }) => onChoose(id)}
        renderRow={({ name: title, isWorking, slots }) => (
          <RowText title={title} detail={isWorking ? 'the order of the book' : counted(slots.length, noun)} />
        )}
      />
      <Field
        hideLabel
        label="Name of a new arrangement"
        placeholder="New…"
        value={name}
        onChange={setName}
        onEnter={create}
      />
      <Button disabled={name.trim() === ''} onClick={create}>
        Create
      </Button>
    </>
  );
}
