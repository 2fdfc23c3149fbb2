import { useState } from 'react';
import { counted } from '../../../shared/common/counted';
import type { Arrangement } from '../../../shared/types/arrangement';
import { SECTION_NOUN } from '../../../shared/types/section';
import { RailRow } from '../layout/RailRow';
import { Button } from '../shared/Button';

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
  async function create(): Promise<void> {
    if (name.trim() === '') return;
    setName('');
    if (!(await onCreate(name.trim()))) setName((typedSince) => typedSince || name);
  }
  return (
    <aside className="flex w-[clamp(13rem,32%,17rem)] shrink-0 flex-col border-r border-border">
      <h1 className="py-4 pl-6 font-semibold text-text-strong">Arrangements</h1>
      <div className="min-h-0 grow overflow-y-auto pr-2 pl-3">
        {arrangements.map(({ id, name: called, isWorking, slots }) => (
          <RailRow key={id} current={id === chosenId} title={called} onClick={() => onChoose(id)}>
            <span className="min-w-0 grow">
              <span className="block truncate font-serif">{called}</span>
              <span className="block text-xs font-normal text-muted">
                {isWorking ? 'the order of the book' : counted(slots.length, noun)}
              </span>
            </span>
          </RailRow>
        ))}
      </div>
      <form
        className="flex gap-2 border-t border-border p-3"
        onSubmit={(event) => {
          event.preventDefault();
          void create();
        }}
      >
        <input
          aria-label="Name of a new arrangement"
          placeholder="New…"
          value={name}
          onChange={(event) => setName(event.target.value)}
          className="min-w-0 grow rounded-sm border border-edge bg-bg px-2 text-sm text-text-strong placeholder:text-muted"
        />
        <Button type="submit" disabled={name.trim() === ''}>
          Create
        </Button>
      </form>
    </aside>
  );
}
