/*
 * Collects a name and a license for one series, has it saved as a collection file, and then shows
 * the outcome in a second dialog. The form requests the facts of the series when it opens and
 * can't be submitted until they have arrived. A completed save puts its answer in `saved`, which
 * swaps the form for a summary with the shelf entry to copy. A cancelled save leaves the form
 * standing with what was typed.
 */
import { useState } from 'react';
import { counted } from '../../../shared/common/counted';
import { listWords } from '../../../shared/common/listWords';
import {
  COLLECTION_HOLDS_TEXT,
  formatBytes,
  LICENSE_MEANING,
  LICENSE_NOT_ENFORCED,
} from '../../../shared/exchange/exchangeWords';
import { COLLECTION_INDEX_FILE, unsafeShelfFile } from '../../../shared/exchange/shelfIndex';
import type { SeriesRecord } from '../../../shared/types/app/series';
import {
  COLLECTION_LICENSES,
  type CollectionLicense,
  type SavedCollection,
  type SeriesReadFacts,
} from '../../../shared/types/exchange/exchange';
import { useAction } from '../../hooks/useAction';
import { useRequest } from '../../hooks/useRequest';
import { Button } from '../shared/buttons/Button';
import { CopyButton } from '../shared/buttons/CopyButton';
import { FormDialog } from '../shared/dialogs/FormDialog';
import { Modal } from '../shared/dialogs/Modal';
import { Field } from '../shared/fields/Field';
import { Radios } from '../shared/fields/Radios';
import { Callout } from '../shared/status/Callout';
import { Note } from '../shared/status/Note';

const TITLE = 'Save as a collection';
/**
 * Built once as the module loads; each license value serves as its own label, with its meaning as
 * the note.
 */
const LICENSES = COLLECTION_LICENSES.map((value) => ({ value, label: value, note: LICENSE_MEANING[value] }));

/**
 * Joins two sentences: where the read came from, then how many texts there are. An empty `models`
 * decides the first one, whatever `reads` holds, so the sentence never names an empty list of
 * models.
 */
function readLine({ models, reads, texts }: SeriesReadFacts): string {
  const origin =
    models.length === 0
      ? 'No read is recorded for this series, so this collection names no model.'
      : `Read by ${listWords(models)}, in ${counted(reads.length, 'read')}.`;
  return `${origin} It holds ${counted(texts.length, 'text')}.`;
}

export function SaveCollectionDialog({ series, onClose }: { series: SeriesRecord; onClose(): void }) {
  const { data: facts, failure } = useRequest(() => taleweft.series.readOfSeries(series.id), [series.id]);
  // The series name is only the starting value, taken at mount; from then on the field owns it.
  const [name, setName] = useState(series.name);
  // The empty string means nothing is picked yet. No license is preselected, so the choice has to
  // be made by hand.
  const [license, setLicense] = useState<CollectionLicense | ''>('');
  const [saved, setSaved] = useState<SavedCollection | null>(null);
  // Takes the license as an argument because the state may still be the empty string, which the
  // parameter's type rules out.
  const saving = useAction(
    async (chosen: CollectionLicense) => {
      const answer = await taleweft.series.saveCollection(series.id, name.trim(), chosen);
      // A cancelled answer carries no saved collection, so `saved` stays null and the form
      // remains.
      if (!('cancelled' in answer)) setSaved(answer);
      return answer;
    },
    (sentence) => sentence || 'Could not save the collection',
  );

  // Must stay below the hooks: React needs the same hooks in the same order at each render, and
  // `saved` changes between renders.
  if (saved) return <SavedDialog saved={saved} onClose={onClose} />;
  // A name of spaces alone is refused, since it is trimmed before it is sent. A failed save is
  // shown ahead of a failed read of the facts, and a failed read also removes the "Reading this
  // series…" line, which would otherwise stand there for good.
  return (
    <FormDialog
      title={TITLE}
      width="medium"
      action={{ busy: saving.busy, failure: saving.failure ?? failure }}
      canSubmit={license !== '' && name.trim() !== '' && facts !== null}
      submitLabel="Save…"
      submitHint={license ? 'Choose where to save the file' : 'Pick a license first'}
      busyLabel="Saving…"
      onSubmit={() => license && saving.run(license)}
      onClose={onClose}
    >
      <Note>
        A collection is this whole series in one file, with a name and a license, so others can install the read without
        reading the book again. It opens with <em>Import a series…</em>.
      </Note>
      <Field label="Name" value={name} onChange={setName} />
      <Radios<typeof license> label="License (pick one)" value={license} options={LICENSES} onChange={setLicense} />
      <Callout tone="muted">
        {!failure && <p>{facts ? readLine(facts) : 'Reading this series…'}</p>}
        {facts?.texts.map(({ contentHash, title, bytes }) => (
          <p key={contentHash}>{`${title} · ${formatBytes(bytes)}`}</p>
        ))}
        <p>{COLLECTION_HOLDS_TEXT} It also carries everything else in the series: drafts, conversations and History.</p>
        <Note>{LICENSE_NOT_ENFORCED}</Note>
      </Callout>
    </FormDialog>
  );
}

function SavedDialog({ saved, onClose }: { saved: SavedCollection; onClose(): void }) {
  const { settings, bytes, destFile, indexEntry } = saved;
  // One string feeds both the copy button and the read-only field, so what is copied is exactly
  // what is shown.
  const entry = JSON.stringify(indexEntry, null, 2);
  // The file is already saved when this shows, so a name that no shelf can offer brings a warning
  // beside the success line and does not replace it.
  return (
    <Modal
      open
      strict
      title={TITLE}
      width="editor"
      onClose={onClose}
      actions={
        <>
          <CopyButton text={entry} label="Copy the entry" />
          <Button tone="primary" data-focus-first onClick={onClose}>
            Close
          </Button>
        </>
      }
    >
      <Callout tone="success" role="status">
        {`I've done it: “${settings.name}” (${settings.license}) is saved, ${formatBytes(bytes)}, to ${destFile}.`}
      </Callout>
      {unsafeShelfFile(indexEntry.file) && (
        <Callout tone="warning">
          No shelf can offer a file of this name. To share it there, save the collection again under a name of letters,
          digits, spaces and hyphens.
        </Callout>
      )}
      <Note tone="plain">
        To share it, add the file to a shelf with your own tools (a shared folder, a commit, a pull request), and add
        this entry to the shelf's <em>{COLLECTION_INDEX_FILE}</em>, in its <em>collections</em> list. Taleweft never
        uploads anything.
      </Note>
      <Field readOnly code hideLabel label="The entry" lines={4} value={entry} onChange={() => undefined} />
    </Modal>
  );
}
