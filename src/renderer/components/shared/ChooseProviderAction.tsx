import { useNavigate } from 'react-router';
import { UNCHOSEN_REFUSAL_MARK } from '../../../shared/ai/constants';
import { Button } from './buttons/Button';

interface ChooseProviderActionProps {
  message?: string | null;
  /** For a dialog that would stay open over the settings. */
  onLeave?(): void;
}

/** The way to the settings, beside a message which says that no AI was ever chosen; nothing beside any other. */
export const ChooseProviderAction = ({ message, onLeave }: ChooseProviderActionProps) =>
  message?.includes(UNCHOSEN_REFUSAL_MARK) ? <OpenSettings onLeave={onLeave} /> : null;

function OpenSettings({ onLeave }: ChooseProviderActionProps) {
  const navigate = useNavigate();
  function leave(): void {
    onLeave?.();
    void navigate('/settings');
  }
  return <Button onClick={leave}>Open Settings</Button>;
}
