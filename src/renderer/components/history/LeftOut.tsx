/*
 * Gathers the three kinds of things that a preview says will stay behind into one bulleted list
 * under a title, in the order the caller asks for. With nothing to tell it draws nothing, title
 * included, so callers need no test of their own.
 */
import { fieldLabel } from '../../../shared/history/fieldLabels';
import type { RestorePreview } from '../../../shared/types/facts/history';
import { Stack } from '../shared/layout/Stack';
import { Note } from '../shared/status/Note';
import { Bullets } from './Value';

/** What of a save can't come back, each with its reason. */
export function LeftOut({
  title,
  kind,
  preview,
  order,
}: {
  title: string;
  kind: string;
  preview: RestorePreview;
  order: ('fields' | 'ties' | 'pictures')[];
}) {
  const lines = {
    fields: preview.notRestored.map(({ field, reason }) => `${fieldLabel(kind, field)}: ${reason}`),
    ties: preview.skippedTies.map(({ tie, reason }) => `${tie}: ${reason}`),
    pictures: preview.skippedPictures.map(({ picture, reason }) => `Picture: ${picture}: ${reason}`),
  };
  // With `ties` before `fields`, two skipped ties and one field give three lines, the ties first.
  // A group missing from `order` is dropped silently.
  const items = order.flatMap((group) => lines[group]);
  if (items.length === 0) return null;
  return (
    <Stack>
      <Note tone="plain">{title}</Note>
      <Bullets items={items} className="text-sm text-muted" />
    </Stack>
  );
}
