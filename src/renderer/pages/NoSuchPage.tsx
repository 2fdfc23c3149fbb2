import { useNavigate } from 'react-router';
import { Button } from '../components/shared/buttons/Button';
import { EmptyPage } from '../components/shared/layout/EmptyPage';

export function NoSuchPage() {
  const navigate = useNavigate();
  return (
    <EmptyPage text="There is no page at this address.">
      <Button onClick={() => navigate('/')}>Back to the start</Button>
    </EmptyPage>
  );
}
