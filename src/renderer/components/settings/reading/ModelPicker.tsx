/*
 * Lets the author choose a provider's models for the jobs and save or clear them as a set.
 * ModelPicker first settles what became of the provider's list: loading, failed, refused, empty or
 * usable. A usable list goes to Jobs, which draws a JobPicker for each role and the shared
 * buttons. Picks, saved models and actions live in useModelPicker and are handed down as one
 * object.
 */
import { useState } from 'react';
import { MODEL_PICKER_LIMIT, MODEL_TIER_ROLES, rankModelChoices } from '../../../../shared/ai/constants';
import { dataUseFor, dataUseForModels } from '../../../../shared/ai/dataUse';
import { counted } from '../../../../shared/common/counted';
import { DataUseLine } from '../../ai/DataUseLine';
import { Button } from '../../shared/buttons/Button';
import { Stack } from '../../shared/layout/Stack';
import { Toolbar } from '../../shared/layout/Toolbar';
import { Callout } from '../../shared/status/Callout';
import { Failure } from '../../shared/status/Failure';
import { Code, Note } from '../../shared/status/Note';
import { ResultLine } from '../../shared/status/ResultLine';
import { BatchTest } from './BatchTest';
import { JobPicker } from './JobPicker';
import { type ModelPickerProps, type ModelPickerState, useModelPicker } from './useModelPicker';

/** One provider's model for each of the three jobs. Nothing is stored until the author saves. */
export function ModelPicker(props: ModelPickerProps) {
  // One call to the hook serves the whole tree; calling it again in a child would give that child
  // its own state.
  const picker = useModelPicker(props);
  const { data: list, failure, loading } = picker.offer;
  // A good list stays on screen while it is loaded again, so the form does not vanish. A refused
  // list gives way to the loading note on a retry.
  if (loading && !list?.ok) return <Note role="status">Loading models…</Note>;
  // Must precede the next test, which reads list.ok and needs a list to be there.
  if (failure || !list) return <Failure sentence={failure} onRetry={picker.again} />;
  // The request itself worked, but the provider gave a reason instead of models.
  if (!list.ok) {
    // Most authors never install the local server: that it is missing is no alarm until they have set it up.
    return (
      <Callout
        tone={picker.isLocalProvider && !picker.saved ? 'muted' : 'danger'}
        actions={
          <Button small onClick={picker.again}>
            Try again
          </Button>
        }
      >
        {list.detail}
      </Callout>
    );
  }
  // An empty list is a valid answer and gets an explanation, not an error.
  return list.models.length > 0 ? <Jobs picker={picker} models={list.models} /> : <NothingToChoose {...picker} />;
}

/**
 * The extraction pick decides the wording: with one there is a model to name, without one the note
 * claims no more than that there is no choice.
 */
const NothingToChoose = ({ label, picks }: ModelPickerState) => (
  <Note>
    This key didn’t return a list of models, so there’s nothing to choose from here.{' '}
    {picks.extraction ? (
      <>
        {label} is still using <Code>{picks.extraction}</Code> and the other defaults — nothing is broken.
      </>
    ) : (
      'Nothing is broken; there is just no choice to make.'
    )}
  </Note>
);

/**
 * Kept apart from ModelPicker so that showAll exists only once there are models to show.
 */
function Jobs({ picker, models }: { picker: ModelPickerState; models: string[] }) {
  const { provider, chosen, saved, busy } = picker;
  // Goes from false to true and not back: once pressed, nothing is hidden and the button is gone.
  const [showAll, setShowAll] = useState(false);
  // A service lists much that can't read notes; what is on this computer, the author put there.
  const offered = showAll || picker.isLocalProvider ? models : rankModelChoices(models).slice(0, MODEL_PICKER_LIMIT);
  // What is saved or picked stays selectable, also when the provider no longer lists it.
  const options = [...new Set([...offered, ...chosen, ...Object.values(saved ?? {})])];
  // Counted against the offered models, not the options. With 60 models and 12 offered it is 48,
  // even if a saved model outside those 12 has been added to the options.
  const hidden = models.length - offered.length;
  // There must be as many chosen models as roles; Save and the batch test both depend on it.
  const isComplete = chosen.length === MODEL_TIER_ROLES.length;
  // Compared role by role, so swapping two models between jobs counts as a change. With nothing
  // saved, each pick differs from undefined.
  const isUnsaved = isComplete && MODEL_TIER_ROLES.some(({ role }) => picker.picks[role] !== saved?.[role]);
  // An unsaved change only gives Save its primary look; a complete set can be saved again
  // unchanged. The data-use line appears where the chosen models differ from the provider's
  // general terms. The batch test is for Google alone.
  return (
    <>
      {MODEL_TIER_ROLES.map((job) => (
        <JobPicker key={job.role} job={job} options={options} picker={picker} />
      ))}
      <Stack>
        {dataUseForModels(provider, chosen) !== dataUseFor(provider) && (
          <DataUseLine provider={provider} models={chosen} />
        )}
        {picker.isSuggested && (
          <Note tone="accent">
            Suggested to start with. Nothing is saved, and nothing will use them, until you press Save.
          </Note>
        )}
        <Toolbar
          end={
            hidden > 0 && (
              <Button tone="quiet" disabled={busy} onClick={() => setShowAll(true)}>
                {`Show ${counted(hidden, 'more model')}`}
              </Button>
            )
          }
        >
          <Button
            tone={isUnsaved ? 'primary' : 'plain'}
            busy={busy && 'Saving…'}
            disabled={!isComplete}
            onClick={picker.save}
          >
            Save these models
          </Button>
          <Button tone="quiet" disabled={busy || !saved} onClick={picker.clear}>
            Clear these models
          </Button>
        </Toolbar>
        {picker.note && <ResultLine ok>{picker.note}</ResultLine>}
        <Failure sentence={picker.failure} />
      </Stack>
      {provider === 'google' && <BatchTest disabled={busy || !isComplete} />}
    </>
  );
}
