import { AI_PROVIDER_LABELS, type AiProvider } from '../../../../../shared/ai/constants';
import { TIER_LABELS } from '../../../../../shared/ingestion/preflightWords';
import type { IngestPreflight } from '../../../../../shared/types/ingestion/preflight';
import { Button } from '../../../shared/buttons/Button';
import { Choice, type Option } from '../../../shared/fields/Choice';
import { Stack } from '../../../shared/layout/Stack';
import { Note } from '../../../shared/status/Note';
import type { useRunChoice } from './useRunChoice';

interface ReaderChoiceProps {
  usable: IngestPreflight['providerChoices'];
  /** The one that would read as things stand. */
  provider: AiProvider | null;
  choice: ReturnType<typeof useRunChoice>;
}

export function ReaderChoice({ usable, provider, choice }: ReaderChoiceProps) {
  const options: Option<AiProvider | ''>[] = [
    { value: '', label: '— choose who reads this run —' },
    ...usable.map((entry) => ({ value: entry.provider, label: entry.label })),
  ];
  if (provider && !options.some(({ value }) => value === provider)) {
    options.push({ value: provider, label: AI_PROVIDER_LABELS[provider], disabled: true });
  }
  return (
    <>
      {usable.length > 0 ? (
        <Choice
          label="Who reads it, for this run only"
          note="This choice applies to this run only — it does not change what Settings has saved."
          options={options}
          value={provider ?? ''}
          onChange={(picked) => choice.pickProvider(picked || null)}
        />
      ) : (
        <>
          <Note>
            No AI is set up on this computer yet, so there is nobody to give this run to. Settings → “Which one reads
            your notes” is where that is fixed.
          </Note>
          <Note>
            Or read it without one: close this, and choose “With your own AI (free)…” in Ingestion Review. It needs no
            key.
          </Note>
        </>
      )}
      {provider && !choice.chooser && (
        <Note>
          <Button tone="link" onClick={() => choice.openModelChooser(provider)}>
            Use different models for this run…
          </Button>
        </Note>
      )}
      <ModelChoices {...choice} />
    </>
  );
}

/** The link that had the focus has made way for the chooser. */
const takeFocus = (heading: HTMLElement | null): void => heading?.focus();

function ModelChoices({ chooser, pickModel }: ReaderChoiceProps['choice']) {
  if (!chooser) return null;
  const { note, savedTiers, tiers, models } = chooser;
  return (
    <Stack>
      <h3 ref={takeFocus} tabIndex={-1} className="text-sm font-semibold text-text-strong outline-none">
        Models for this run
      </h3>
      {note && <Note role="status">{note}</Note>}
      {tiers && (
        <>
          {TIER_LABELS.map(({ key, label, hint }) => (
            <Choice
              wide
              key={key}
              label={`${label} — ${hint}`}
              // Led by the saved model, so that the arrow keys don't shuffle the list they move in.
              options={modelOptions([savedTiers?.[key] ?? '', ...models])}
              value={tiers[key]}
              onChange={(model) => pickModel(key, model)}
            />
          ))}
          <Note>
            A weaker model here is cheaper and may answer worse. Anything it extracts still waits in review — nothing
            reaches your bible until you promote it.
          </Note>
        </>
      )}
    </Stack>
  );
}

const modelOptions = (ids: string[]): Option[] =>
  [...new Set(ids)].filter((id) => id !== '').map((id) => ({ value: id, label: id }));
