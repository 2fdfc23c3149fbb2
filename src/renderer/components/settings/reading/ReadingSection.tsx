import { type AiProvider, showsLocalRunControls } from '../../../../shared/ai/constants';
import { useRequest } from '../../../hooks/useRequest';
import { Card } from '../../shared/layout/Card';
import { Section } from '../../shared/layout/Section';
import { Badge } from '../../shared/status/Chip';
import { Loaded } from '../../shared/status/Loaded';
import { LocalRunOptions } from './LocalRunOptions';
import { ModelPicker } from './ModelPicker';
import { ProviderChoice } from './ProviderChoice';

/** `keyEpochs` counts each provider's key actions: its picker then asks anew what the key reaches. */
export function ReadingSection({ keyEpochs }: { keyEpochs: Partial<Record<AiProvider, number>> }) {
  const request = useRequest(() => taleweft.ingestProvider.get(), [], [keyEpochs]);
  return (
    <Section
      title="Which one reads your notes"
      note="An AI can read once you have saved a model for each of its three jobs."
    >
      <Loaded request={request}>
        {(choice) => (
          <>
            <ProviderChoice choice={choice} onChosen={request.reload} />
            {choice.providers
              .filter(({ accessReady }) => accessReady)
              .map(({ provider, label }) => {
                const readsNotes = choice.chosen && !choice.overridden && choice.selected === provider;
                return (
                  <Card
                    key={provider}
                    title={`Models for ${label}`}
                    actions={readsNotes && <Badge tone="accent">Reads your notes</Badge>}
                  >
                    <ModelPicker
                      provider={provider}
                      label={label}
                      keyEpoch={keyEpochs[provider]}
                      readsNotes={readsNotes}
                      onSaved={request.reload}
                    />
                    {showsLocalRunControls(provider) && <LocalRunOptions />}
                  </Card>
                );
              })}
          </>
        )}
      </Loaded>
    </Section>
  );
}
