import { isProviderRefusal } from '../../../../shared/ai/runOutcome';
import { Button } from '../buttons/Button';
import { Callout } from './Callout';

/**
 * The sentence of what didn't work, where the author just pressed; nothing while there is none. A run that was refused
 * isn't red: nothing broke.
 */
export function Failure({ sentence, onRetry }: { sentence: string | null; onRetry?(): void }) {
  if (!sentence) return null;
  const retry = onRetry && (
    <Button small onClick={onRetry}>
      Try again
    </Button>
  );
  return (
    <Callout role="alert" tone={isProviderRefusal(sentence) ? 'warning' : 'danger'} actions={retry}>
      {sentence}
    </Callout>
  );
}
