import { Button } from '../buttons/Button';
import { ChooseProviderAction } from '../ChooseProviderAction';
import { Modal } from './Modal';

export function NoticeDialog({
  open,
  onClose,
  title,
  message,
  tone = 'notice',
  dismissLabel = 'OK',
}: {
  open: boolean;
  onClose(): void;
  title: string;
  message: string;
  tone?: 'notice' | 'problem';
  dismissLabel?: string;
}) {
  return (
    <Modal
      open={open}
      onClose={onClose}
      title={title}
      description={message}
      tone={tone === 'problem' ? 'danger' : 'plain'}
      actions={
        <>
          <ChooseProviderAction message={message} onLeave={onClose} />
          <Button tone="primary" onClick={onClose}>
            {dismissLabel}
          </Button>
        </>
      }
    />
  );
}
