/*
 * Shows naming controls over one small form, so that typed, staged and stored values can be told
 * apart. The component at the end holds the form, and its rival field stands both on the page and
 * in the dialog, reading and writing the same state. Aliases pass through a pending layer that is
 * applied only when Save is pressed, and the result is printed below it. Lists and tables of books
 * and ships follow, fed by constants. The section on staged rows keeps its own state and touches
 * nothing in the form.
 */
import { useState } from 'react';
import { Button } from '../../../../src/renderer/components/shared/buttons/Button';
import { Modal } from '../../../../src/renderer/components/shared/dialogs/Modal';
import { ChipInput } from '../../../../src/renderer/components/shared/fields/ChipInput';
import { CommaListField } from '../../../../src/renderer/components/shared/fields/CommaListField';
import { SearchChoice } from '../../../../src/renderer/components/shared/fields/SearchChoice';
import { Tick } from '../../../../src/renderer/components/shared/fields/Tick';
import { usePendingLists } from '../../../../src/renderer/components/shared/fields/usePendingLists';
import { VocabField } from '../../../../src/renderer/components/shared/fields/VocabField';
import { Page } from '../../../../src/renderer/components/shared/layout/Page';
import { Section } from '../../../../src/renderer/components/shared/layout/Section';
import { Grid } from '../../../../src/renderer/components/shared/lists/Grid';
import { RowText } from '../../../../src/renderer/components/shared/lists/RowText';
import { SortableList } from '../../../../src/renderer/components/shared/lists/SortableList';
import { RemovedRow, StagedRow, UnsavedTag } from '../../../../src/renderer/components/shared/lists/StagedRows';
import { Table } from '../../../../src/renderer/components/shared/lists/Table';
import { PageNews } from '../../../../src/renderer/components/shared/status/PageNews';

/**
 * This gives 5004 options: 5002 under Characters, then 2 under Places. Value and label are the
 * same string, so names have to stay distinct for a choice to be unambiguous. Three of them begin
 * with "Anna", one being a place, and the longer Annabel stands before Anna.
 */
const NAMES = ['Annabel', 'Anna', ...Array.from({ length: 5000 }, (_, index) => `Sailor ${index + 1}`)]
  .map((name) => ({ value: name, label: name, group: 'Characters' }))
  .concat(['Annan Water', 'The Ford'].map((name) => ({ value: name, label: name, group: 'Places' })));
const NOUN = { one: 'name', many: 'names' };

/**
 * The title is both the row key and the spoken name in the list and the table, so two books may
 * not share one.
 */
const BOOKS = [
  { title: 'The Salt Road', state: 'Published', words: 152_340 },
  { title: 'What the Ferryman Kept from the Harbour Master’s Daughter', state: 'Being written', words: 9_812 },
];

function Staged() {
  // The starting value is absent from the options, which hold FEMALE alone, so the field has to
  // cope with a value it does not offer.
  const [gender, setGender] = useState('TIDEBORN');
  // The first name has a comma inside it. Splitting the joined text at each comma would turn these
  // two names into three.
  const [knownBy, setKnownBy] = useState(['Edmund, Earl of Gloster', 'Anna']);
  // Starting at false shows the removed row first. Restoring swaps in the staged row, and removing
  // that one swaps back.
  const [isKept, setKept] = useState(false);
  return (
    <Section title="Until the Save">
      <VocabField label="Gender" value={gender} options={[{ value: 'FEMALE', label: 'Female' }]} onChange={setGender} />
      <CommaListField label="Known by" note="Comma-separated." values={knownBy} onChange={setKnownBy} />
      {isKept ? (
        <StagedRow name="Piloting" onRemove={() => setKept(false)}>
          Piloting <UnsavedTag />
        </StagedRow>
      ) : (
        <RemovedRow text="Piloting" onRestore={() => setKept(true)} />
      )}
    </Section>
  );
}

export function Exhibit() {
  const [form, setForm] = useState({ rival: '', aliases: ['The Pilot', 'Mara of the Ford'] });
  const [isEditing, setEditing] = useState(false);
  const [saved, setSaved] = useState('');
  const [isAlive, setAlive] = useState(true);
  // Save reads the aliases from what apply returns for the form and never writes the form, so the
  // printed line is the place to see the outcome.
  const pending = usePendingLists<typeof form>();
  // One element used in two places mounts as two separate fields. Only form.rival joins them, so a
  // choice made in the dialog also shows on the page behind it.
  const rival = (
    <SearchChoice
      label="Rival"
      noun={NOUN}
      options={NAMES}
      value={form.rival}
      onChange={(name) => setForm({ ...form, rival: name })}
    />
  );
  // The store callback answers true without keeping the new order, so BOOKS itself never changes.
  // Places count from 0 and are shown from 1. The second ship fills one of three columns, and two
  // headings share a text, so neither cell count nor heading can serve as a key.
  return (
    <Page title="Names" actions={<Button onClick={() => setEditing(true)}>Edit</Button>}>
      <Section title="Mara">
        {rival}
        <Tick label="Alive" note="At the end of the last book." checked={isAlive} onChange={setAlive} />
        <ChipInput
          label="Aliases"
          values={form.aliases}
          onChange={(aliases) => setForm({ ...form, aliases })}
          onDraft={pending.draftFor('aliases')}
        />
        <Button onClick={() => setSaved(pending.apply(form).aliases.join(' | '))}>Save</Button>
        <p data-testid="saved">{saved}</p>
      </Section>
      <Section title="Books">
        <SortableList
          label="Order of the books"
          rows={BOOKS}
          rowKey={({ title }) => title}
          nameOf={({ title }) => title}
          onStore={async () => true}
          renderRow={({ title, state }, place) => <RowText place={place + 1} title={title} aside={state} />}
        />
        <PageNews news="Saved “The Salt Road”." />
        <Grid label="Ships" head={['Name', 'Name', '']} rows={[['Petrel', 'Sturmvogel', 'sunk'], ['Gannet']]} />
        <Table
          label="Length of the books"
          rows={BOOKS}
          rowKey={({ title }) => title}
          columns={[
            { heading: 'Book', cell: ({ title }) => title },
            { heading: 'State', cell: ({ state }) => state },
            { heading: 'Words', numeric: true, cell: ({ words }) => words.toLocaleString() },
          ]}
        />
      </Section>
      <Staged />
      <Modal open={isEditing} onClose={() => setEditing(false)} title="Edit Mara">
        {rival}
      </Modal>
    </Page>
  );
}
