/*
 * Asks which AI reads the notes and shows why a choice can't run. The settings come in as a prop;
 * ingestChoiceControl turns them into one of several forms, and ChoiceControl draws it. Choosing
 * stores the provider and then calls onChosen, so the view changes when the parent passes new
 * settings.
 */
import {
  AI_PROVIDER_LABELS,
  type AiProvider,
  INGEST_PROVIDER_ENV_VAR,
  providerNeedsApiKey,
} from '../../../../shared/ai/constants';
import { ingestChoiceControl } from '../../../../shared/ai/ingestChoiceControl';
import type { IngestProviderSettings } from '../../../../shared/types/ai/ai';
import { type Action, useActionsInTurn } from '../../../hooks/useAction';
import { Button } from '../../shared/buttons/Button';
import { Choice } from '../../shared/fields/Choice';
import { Card } from '../../shared/layout/Card';
import { Stack } from '../../shared/layout/Stack';
import { Callout } from '../../shared/status/Callout';
import { Failure } from '../../shared/status/Failure';
import { Note } from '../../shared/status/Note';
import { forcedByEnvNote } from './forcedByEnvNote';

/** `selected` is no more than the default until the author has chosen something that can run. */
export function ProviderChoice({ choice, onChosen }: { choice: IngestProviderSettings; onChosen(): void }) {
  // The parent is told only after the store succeeds; a rejected write skips onChosen and appears
  // as the failure in the card.
  const choose = useActionsInTurn((provider: AiProvider) => taleweft.ingestProvider.set(provider).then(onChosen));
  // Built once because it is used in two places: alone when there is nothing to choose, and at the
  // top of the card otherwise. It is loud only when an actual choice was set aside.
  const refusal = choice.refusal && (
    <Callout
      tone={choice.overridden ? 'warning' : 'muted'}
      title={choice.overridden ? 'Your choice cannot run' : undefined}
    >
      {choice.refusal}
    </Callout>
  );
  // With no control to draw, the card would be an empty frame, so the refusal stands alone, or
  // nothing at all.
  if (ingestChoiceControl(choice).kind === 'none') return refusal;
  // The billing note needs a choice that is really in force and a provider that needs a key.
  // Without the first two tests it would name a mere default as selected.
  return (
    <Card tone="accent">
      {refusal}
      <Stack>
        <ChoiceControl choice={choice} choose={choose} />
        {choice.forcedByEnv && <Note tone="warning">{forcedByEnvNote(INGEST_PROVIDER_ENV_VAR)}</Note>}
        {choice.chosen && !choice.overridden && providerNeedsApiKey(choice.selected) && (
          <Note>
            {`${AI_PROVIDER_LABELS[choice.selected]} is the one selected, so reading is billed to your key. ${AI_PROVIDER_LABELS.ollama} reads for free, once you have saved its models below and chosen it here.`}
          </Note>
        )}
        <Failure sentence={choose.failure} />
      </Stack>
    </Card>
  );
}

/**
 * Works out the control from the same settings as the parent, which has already dealt with the
 * kind 'none'.
 */
function ChoiceControl({ choice, choose }: { choice: IngestProviderSettings; choose: Action<[AiProvider]> }) {
  const control = ingestChoiceControl(choice);
  // Nothing is left to decide here, so a sentence replaces the control.
  if (control.kind === 'settled') return <p>{`${AI_PROVIDER_LABELS[control.provider]} reads your notes.`}</p>;
  // There is one provider to agree to, so a button does instead of a list. The cost is stated
  // before the press, because pressing stores the choice.
  if (control.kind === 'confirm') {
    return (
      <>
        <Note>
          {providerNeedsApiKey(control.provider)
            ? 'Reading is billed to your key; you are asked before each run.'
            : 'Reading with it costs nothing.'}
        </Note>
        <Button tone="primary" busy={choose.busy && 'Saving…'} onClick={() => choose.run(control.provider)}>
          {`Use ${AI_PROVIDER_LABELS[control.provider]} to read my notes`}
        </Button>
      </>
    );
  }
  // Empty unless the author's own choice is in force. With selected 'google', chosen true and
  // overridden true it is '', so the list shows the placeholder rather than presenting Google as
  // the reader.
  const inForce = choice.chosen && !choice.overridden ? choice.selected : '';
  // The placeholder is added only while nothing is in force, and it is disabled, so a choice can
  // be changed here but not emptied. The check in onChange also narrows the type, keeping '' from
  // reaching choose.
  return (
    <Choice<AiProvider | ''>
      label="Your notes are read by"
      value={inForce}
      options={[
        ...(inForce ? [] : [{ value: '' as const, label: '— choose an AI —', disabled: true }]),
        ...choice.usable.map((provider) => ({ value: provider, label: AI_PROVIDER_LABELS[provider] })),
      ]}
      onChange={(provider) => provider && choose.run(provider)}
    />
  );
}
