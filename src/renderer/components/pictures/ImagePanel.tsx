import type { PictureEntry } from '../../../shared/pictures/pictureEdits';
import { Button, IconButton } from '../shared/buttons/Button';
import { Field } from '../shared/fields/Field';
import { Stack } from '../shared/layout/Stack';
import { RemovedRow, UnsavedTag } from '../shared/lists/StagedRows';
import { Badge } from '../shared/status/Chip';
import { Empty } from '../shared/status/Loaded';
import { Note } from '../shared/status/Note';
import type { StagedImages } from './useStagedImages';

function Thumbnail({ entry, name, small }: { entry: PictureEntry; name: string; small?: boolean }) {
  return (
    <img
      src={entry.thumbUrl}
      alt={entry.caption || name}
      className={`rounded-sm bg-surface object-cover ${small ? 'size-10' : 'size-24'}`}
    />
  );
}

function PictureRow({
  entry,
  at,
  name,
  pictures,
}: {
  entry: PictureEntry;
  at: number;
  name: string;
  pictures: StagedImages;
}) {
  const { key } = entry;
  const isFirst = at === 0;
  return (
    <li className="flex gap-4 rounded-md border border-border p-3">
      <div className="flex shrink-0 flex-col items-center gap-1.5">
        <Thumbnail entry={entry} name={name} />
        {isFirst && (
          <Badge tone="accent" hint="The first picture is the one shown on this subject's card.">
            on the card
          </Badge>
        )}
      </div>
      <div className="min-w-0 grow space-y-2">
        <Field
          hideLabel
          label="Caption"
          placeholder="Caption — what this picture shows"
          value={entry.caption}
          onChange={(caption) => pictures.setText(key, { caption })}
        />
        <Field
          hideLabel
          label="Where it came from"
          placeholder="Where it came from — a photographer, a model, your own hand"
          value={entry.sourceNote}
          onChange={(sourceNote) => pictures.setText(key, { sourceNote })}
        />
        <div className="flex flex-wrap items-center gap-1">
          <IconButton small icon="↑" label="Move up" disabled={isFirst} onClick={() => pictures.moveTo(key, at - 1)} />
          <IconButton
            small
            icon="↓"
            label="Move down"
            disabled={at === pictures.count - 1}
            onClick={() => pictures.moveTo(key, at + 1)}
          />
          {!isFirst && (
            <Button small tone="quiet" hint="Show this picture on the card" onClick={() => pictures.moveTo(key, 0)}>
              Make primary
            </Button>
          )}
          {entry.id === undefined && <UnsavedTag />}
          <Button small tone="quietDanger" className="ml-auto" onClick={() => pictures.remove(key)}>
            Remove
          </Button>
        </div>
        {entry.addedBy === 'tool' && <Note>Added by the tool, not by you.</Note>}
      </div>
    </li>
  );
}

/** The pictures of a record as its editor holds them. Nothing here is stored before the editor's Save. */
export function ImagePanel({
  name,
  description,
  pictures,
}: {
  name: string;
  description: string;
  pictures: StagedImages;
}) {
  const { entries, removed, loaded, busy, error } = pictures;
  return (
    <>
      <Note>{`${description}\nChanges here are kept when you Save; Cancel discards them.`}</Note>
      <div className="flex flex-wrap items-center gap-3">
        <Button disabled={!loaded} busy={busy && 'Working…'} onClick={pictures.add}>
          Add images…
        </Button>
        {error && (
          <Note tone="danger" role="alert">
            {error}
          </Note>
        )}
      </div>
      {loaded && entries.length === 0 && <Empty>No pictures yet.</Empty>}
      <ol aria-label="Pictures" className="space-y-3 empty:hidden">
        {entries.map((entry, at) => (
          <PictureRow key={entry.key} entry={entry} at={at} name={name} pictures={pictures} />
        ))}
      </ol>
      <Stack>
        {removed.map((entry) => (
          <RemovedRow
            key={entry.key}
            picture={<Thumbnail small entry={entry} name={name} />}
            text={entry.caption || 'A picture with no caption'}
            onRestore={() => pictures.keep(entry.key)}
          />
        ))}
      </Stack>
    </>
  );
}
