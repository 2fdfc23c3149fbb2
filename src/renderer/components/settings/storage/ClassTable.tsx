import { counted } from '../../../../shared/common/counted';
import { STORAGE_CLASS_INFO, type StorageClassTally } from '../../../../shared/types/upkeep/storage';
import { mb } from '../../../../shared/upkeep/sizes';
import { type Column, Table } from '../../shared/lists/Table';
import { Note } from '../../shared/status/Note';
import { TONE_TEXT } from '../../shared/tones';

function ClassDescription({ cls }: StorageClassTally) {
  const { label, consequence, reclaimable } = STORAGE_CLASS_INFO[cls];
  return (
    <>
      {label}
      <Note>
        {consequence}
        {reclaimable === 'paid' && (
          <span className={TONE_TEXT.warning}> Nothing here is ever deleted by Taleweft.</span>
        )}
      </Note>
    </>
  );
}

const COLUMNS: Column<StorageClassTally>[] = [
  { heading: 'What it is, and what losing it would cost', cell: (tally) => <ClassDescription {...tally} /> },
  { heading: 'Size', numeric: true, cell: ({ bytes }) => mb(bytes) },
  { heading: 'Holds', numeric: true, cell: ({ rows }) => rows !== null && counted(rows, 'record') },
];

export function ClassTable({ name, classes }: { name: string; classes: StorageClassTally[] }) {
  const rows = classes.filter(({ bytes }) => bytes > 0).sort((one, other) => other.bytes - one.bytes);
  return <Table label={`What ${name} holds`} columns={COLUMNS} rows={rows} rowKey={({ cls }) => cls} />;
}
