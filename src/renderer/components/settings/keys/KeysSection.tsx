/*
 * Lists a card for each provider, from the key statuses it requests, once they have loaded.
 */
import type { AiProvider } from '../../../../shared/ai/constants';
import { useRequest } from '../../../hooks/useRequest';
import { Section } from '../../shared/layout/Section';
import { Loaded } from '../../shared/status/Loaded';
import { ProviderCard } from './ProviderCard';

export function KeysSection({ onKeyAction }: { onKeyAction(provider: AiProvider): void }) {
  const statuses = useRequest(() => taleweft.apiKey.status(), []);
  // The reload comes after any finished action of a card, because the cards draw source, mask and
  // stored state from these statuses. The parent is then told which provider it was.
  function afterAction(provider: AiProvider): void {
    statuses.reload();
    onKeyAction(provider);
  }
  return (
    <Section title="AI keys" note="One of the three is enough, and you need none to write by hand.">
      <Loaded request={statuses}>
        {(keyStatuses) =>
          keyStatuses.map((status) => (
            <ProviderCard key={status.provider} status={status} onDone={() => afterAction(status.provider)} />
          ))
        }
      </Loaded>
    </Section>
  );
}
