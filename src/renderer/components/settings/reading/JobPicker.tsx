/*
 * Draws the model choice for one job and, under it, what is known about the picked model: whether
 * it is still offered, what could replace it, and how much text it holds. Everything comes from
 * the picker state, and choices go back through its pick and swap; nothing is kept here. The saved
 * links drive the replacement advice, while the context answers are looked up by model name.
 */
import type { MODEL_TIER_ROLES } from '../../../../shared/ai/constants';
import type { ModelLink } from '../../../../shared/types/ai/ai';
import type { ModelContextAnswer } from '../../../../shared/types/ipc/ai';
import { Button } from '../../shared/buttons/Button';
import { Choice } from '../../shared/fields/Choice';
import { Stack } from '../../shared/layout/Stack';
import { Callout } from '../../shared/status/Callout';
import { Code, Note } from '../../shared/status/Note';
import { OllamaDownloadButton } from '../downloads/OllamaDownloadButton';
import type { ModelPickerState } from './useModelPicker';

/**
 * Marks an option in the list that is known to be unusable. The links are searched by model and
 * not by job, so a model lost to one job is marked in the lists of the others as well.
 */
function suffixOf(model: string, { links, isLocalProvider, label }: ModelPickerState): string {
  const link = links.find((one) => one.model === model && one.status !== 'listed');
  // No link means nothing bad is known, so the name stands alone.
  if (!link) return '';
  if (link.status === 'not-batch') return ' (not offered for batch reading)';
  return isLocalProvider ? ' (not on this computer)' : ` (no longer offered by ${label})`;
}

/** The model of one job, and what is known about it. */
export function JobPicker({
  job: { role, label, hint },
  options,
  picker,
}: {
  job: (typeof MODEL_TIER_ROLES)[number];
  options: string[];
  picker: ModelPickerState;
}) {
  const pick = picker.picks[role];
  // A link describes the saved choice. Once the author picks another model the names differ, and
  // the advice about the old one disappears before anything is saved.
  const link = picker.saved && picker.links.find((one) => one.role === role && one.model === pick);
  // Undefined as long as there is no answer for this model, and then no context line is drawn.
  const context = picker.ctxByModel[pick];
  // The context line is left out for a model that is gone, since its size no longer matters. The
  // empty option stands for a job without a model.
  return (
    <Stack>
      <Choice
        wide
        label={label}
        note={
          picker.isLocalProvider
            ? `${hint} On this computer every model is free, and a cheap one is a quick one.`
            : hint
        }
        value={pick}
        options={[
          { value: '', label: '— choose a model —' },
          ...options.map((model) => ({ value: model, label: model + suffixOf(model, picker) })),
        ]}
        disabled={picker.busy}
        onChange={(model) => picker.pick(role, model)}
      />
      {link && <LinkLine link={link} picker={picker} />}
      {context && link?.status !== 'gone' && <ContextLine {...context} readsChapters={role === 'extraction'} />}
    </Stack>
  );
}

function LinkLine({ link, picker }: { link: ModelLink; picker: ModelPickerState }) {
  const { role, model, status } = link;
  // A listed model can have a newer relative; one that can't be used has a successor instead.
  const replacement = status === 'listed' ? link.newer : link.successor;
  // Stays empty without a replacement, which the branches below use to decide what to show.
  const swap = replacement && (
    <Button small tone="accent" disabled={picker.busy} onClick={() => picker.swap(role, replacement)}>
      Use {replacement}
    </Button>
  );
  // A listed model with nothing newer draws nothing.
  if (status === 'listed') {
    return (
      swap && (
        <Callout tone="muted" actions={swap}>
          A newer model in the same family is available.
        </Callout>
      )
    );
  }
  // On this computer any status but listed is treated as missing, and the remedy is a download
  // rather than a swap.
  if (picker.isLocalProvider) {
    return (
      <Callout tone="warning">
        <p>This model is not on this computer, so this job cannot run.</p>
        <OllamaDownloadButton model={model} label={`Download ${model}`} />
        <p>
          (or <Code>ollama pull {model}</Code>) — or pick another model for this job, then save.
        </p>
      </Callout>
    );
  }
  // The line about picking another model appears just when there is no button offering one.
  return (
    <Callout tone="warning" actions={swap}>
      {status === 'gone'
        ? `${picker.label} no longer offers this model, so this job cannot run.`
        : `${picker.label} no longer offers this model for batch reading, so this job cannot run.`}
      {!swap && ' Pick another model for this job, then save.'}
    </Callout>
  );
}

/**
 * Chapter reading is the one job held to the minimum size; for the others the size is information.
 */
function ContextLine({
  verdict,
  ceiling,
  floor,
  message,
  readsChapters,
}: ModelContextAnswer & { readsChapters: boolean }) {
  // Only the extraction job warns here. Another job with the same verdict falls through to the
  // plain notes.
  if (readsChapters && verdict !== 'ok') return <Note tone="warning">{message}</Note>;
  // Without a known ceiling there is no number to print, so the message stands in.
  if (!ceiling) return <Note>{message}</Note>;
  // The verdict is ok by now if chapters are read. A ceiling of 32000 and a floor of 8000 give, in
  // an English locale, "Holds 32,000 tokens — enough for reading chapters (needs ~8,000)."
  const ending = readsChapters ? ` — enough for reading chapters (needs ~${floor.toLocaleString()}).` : '.';
  return <Note>{`Holds ${ceiling.toLocaleString()} tokens${ending}`}</Note>;
}
