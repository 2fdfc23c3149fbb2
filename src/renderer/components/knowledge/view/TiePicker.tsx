/*
 * Asks which relationship joins two characters, as a searchable list of sentences in a dialog. The
 * choice, the closing and the failure text all belong to the caller; only the search is held here.
 */
import type { TieSentence } from '../../../../shared/records/kinship';
import { Button } from '../../shared/buttons/Button';
import { Modal } from '../../shared/dialogs/Modal';
import { ListSearch } from '../../shared/lists/ListSearch';
import { useListSearch } from '../../shared/lists/useListSearch';
import { VirtualList } from '../../shared/lists/VirtualList';
import type { TieOffer } from './useTieEditing';

/** The ties that two characters could have, each as the sentence that would be true of them. */
export function TiePicker({
  offer: { a, b, options },
  failure,
  onChoose,
  onClose,
}: {
  offer: TieOffer;
  failure: string | null;
  onChoose(option: TieSentence): void;
  onClose(): void;
}) {
  // Matches on the sentence alone, which is also the only text a row shows.
  const search = useListSearch(options, ({ label }) => [label], { one: 'relationship', many: 'relationships' });
  // The list is keyed by the search text, so each change mounts a new one that starts at the first
  // match. Opening a row passes the option on, but does not close the dialog here.
  return (
    <Modal
      open
      width="medium"
      title={`Connect ${a} and ${b}`}
      description="Choose the sentence that is true."
      failure={failure}
      onClose={onClose}
      actions={<Button onClick={onClose}>Cancel</Button>}
    >
      <ListSearch label="Search relationships" placeholder="Friend, mother, rival…" {...search.box} />
      <VirtualList
        key={search.box.value}
        label="Relationships"
        look="plain"
        rows={search.rows}
        rowKey={({ key }) => key}
        renderRow={({ label }) => <span className="font-serif wrap-anywhere text-text-strong">{label}</span>}
        onOpen={onChoose}
      />
    </Modal>
  );
}
