/*
 * Opens one deleted record in a modal with two tabs, its History and its way back. The `disowned`
 * flag of the record picks the pane, the tab label and the closing sentence together, so the three
 * can't disagree. The pane reports the name the record returned under, which is wrapped in a
 * sentence here and passed to `onBack`; closing the dialog after that is left to the owner.
 */
import { useState } from 'react';
import { useNavigate } from 'react-router';
import { KIND_LABEL, removalWord } from '../../../shared/history/deletedRecords';
import { dotted, formatWhen } from '../../../shared/history/historyWords';
import type { DeletedRecord } from '../../../shared/types/facts/history';
import { Button } from '../shared/buttons/Button';
import { Modal } from '../shared/dialogs/Modal';
import { type Tab, TabBar } from '../shared/layout/TabBar';
import { BringBackPane, PutBackProposedPane } from './BringBackPane';
import { HistoryPanel } from './HistoryPanel';

/** The History of a record that is gone, and its way back. */
export function DeletedDialog({
  record,
  onClose,
  onBack,
}: {
  record: DeletedRecord;
  onClose(): void;
  /** Hears the sentence which says that the record is back. */
  onBack(sentence: string): void;
}) {
  const { kind, ref, name, deletedAt, disowned } = record;
  const subject = { kind, subjectRef: ref };
  const navigate = useNavigate();
  const [chosen, setChosen] = useState('history');

  // Closes first, so that the dialog doesn't stay open over the Identity page.
  function openIdentity(): void {
    onClose();
    void navigate('/identity');
  }

  const wayBack = disowned ? (
    <PutBackProposedPane
      {...subject}
      onDone={(backAs) => onBack(`“${backAs}” is back, proposed (not in canon).`)}
      onOpenIdentity={openIdentity}
    />
  ) : (
    <BringBackPane {...subject} onDone={(backAs) => onBack(`“${backAs}” is back.`)} />
  );
  // `deleted` makes `HistoryPanel` withhold the present snapshot, so an entry opened there can't
  // be compared or restored; the second tab is the only way back.
  const tabs: Tab[] = [
    { id: 'history', label: 'History', content: <HistoryPanel {...subject} deleted /> },
    { id: 'back', label: disowned ? 'Put back as proposed' : 'Bring it back', content: wayBack, transient: true },
  ];
  return (
    <Modal
      open
      tall
      width="editor"
      onClose={onClose}
      title={`${removalWord(record)}: ${ref}`}
      description={dotted(
        KIND_LABEL[kind],
        `${removalWord(record).toLowerCase()} ${formatWhen(deletedAt)}`,
        ref === name ? '' : `set aside from “${name}” when that name was used again`,
      )}
      actions={<Button onClick={onClose}>Close</Button>}
    >
      <TabBar label="This record" tabs={tabs} chosen={chosen} onChoose={setChosen} />
    </Modal>
  );
}
