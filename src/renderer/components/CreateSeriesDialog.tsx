import { useState } from 'react';
import { useAction } from '../hooks/useAction';
import { useSeriesStore } from '../stores/seriesStore';
import { Button } from './shared/Button';
import { Failure } from './shared/Failure';
import { Field } from './shared/Field';
import { Modal } from './shared/Modal';

const WORDS = {
  create: {
    title: 'Create New Series',
    submit: 'Create Series',
    busy: 'Creating...',
    nameless: 'Series name is required',
    failed: 'Failed to create series',
  },
  edit: {
    title: 'Series Names',
    submit: 'Save',
    busy: 'Saving...',
    nameless: 'A display name is required',
    failed: 'Failed to save',
  },
};

/** Makes a series, or renames the open one. */
export function CreateSeriesDialog({ mode, onClose }: { mode: 'create' | 'edit'; onClose(): void }) {
  const { activeSeries, loading, createSeries, renameSeries } = useSeriesStore();
  const [name, setName] = useState(mode === 'edit' ? (activeSeries?.name ?? '') : '');
  const [description, setDescription] = useState('');
  const words = WORDS[mode];

  async function save(): Promise<void> {
    const displayName = name.trim();
    if (mode === 'create') {
      await createSeries(displayName, description.trim() || undefined);
    } else {
      if (!activeSeries) throw new Error('No active series to edit');
      if (displayName !== activeSeries.name) await renameSeries(activeSeries.id, displayName);
    }
  }
  const saving = useAction(save, (sentence) => sentence || words.failed);

  const nameless = name.trim() === '';
  async function submit(): Promise<void> {
    if (nameless) saving.setFailure(words.nameless);
    else if (await saving.run()) onClose();
  }

  return (
    <Modal
      open
      strict
      onClose={onClose}
      title={words.title}
      width="medium"
      actions={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button tone="primary" disabled={nameless} busy={(saving.busy || loading) && words.busy} onClick={submit}>
            {words.submit}
          </Button>
        </>
      }
    >
      <Field
        label="Display name"
        placeholder="e.g. My Series"
        value={name}
        onChange={setName}
        onEnter={submit}
        note="What this app calls your series in the picker."
      />
      {mode === 'create' && (
        <Field
          label="Description (optional)"
          placeholder="Brief description of the series..."
          lines={3}
          value={description}
          onChange={setDescription}
        />
      )}
      {mode === 'edit' && activeSeries && (
        <p className="text-sm text-muted">
          Stored in <code className="font-mono">{`series/${activeSeries.slug}/`}</code> — renaming never moves your
          data.
        </p>
      )}
      <Failure sentence={saving.failure} />
    </Modal>
  );
}
