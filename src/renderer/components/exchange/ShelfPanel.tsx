/*
 * Shows what an opened shelf lists and starts the install of a chosen collection. The readable
 * entries pass through the search to become cards, while the unreadable ones become warnings below
 * them. Pressing Install fetches that file from the shelf and, if the fetch succeeds, hands the
 * copy to the import dialog. One fetch action serves the whole panel, and `lastFetched` ties its
 * progress and its failure to the right card.
 */
import { useState } from 'react';
import { counted } from '../../../shared/common/counted';
import {
  alreadyHaveLine,
  formatBytes,
  LICENSE_MEANING,
  NOT_MIT_NOTICE,
  seriesHolding,
  shelfLicenseLabel,
} from '../../../shared/exchange/exchangeWords';
import type { OpenedShelf, ShelfEntry } from '../../../shared/types/exchange/exchange';
import { useAction } from '../../hooks/useAction';
import { useSeriesDialogs } from '../../stores/seriesDialogs';
import { Button } from '../shared/buttons/Button';
import { Card } from '../shared/layout/Card';
import { Section } from '../shared/layout/Section';
import { Stack } from '../shared/layout/Stack';
import { ListSearch } from '../shared/lists/ListSearch';
import { useListSearch } from '../shared/lists/useListSearch';
import { Failure } from '../shared/status/Failure';
import { Note } from '../shared/status/Note';
import { readByLine, textsLine } from './collectionLines';

/** A shelf with no more entries than this is taken in at a glance. */
const SEARCH_OVER = 6;

/** A list of a megabyte can hold half a million entries that are none, and a line for each would stop the window. */
const MOST_UNREADABLE_SHOWN = 50;

/**
 * The search looks at the collection's name, its models and the titles of its texts; the license
 * and the file name are not searched.
 */
const searchedIn = ({ name, models, texts }: ShelfEntry) => [name, ...models, ...texts.map(({ title }) => title)];

/**
 * With 3 readable and 1 unreadable, the second sentence is "1 more is listed but cannot be read
 * (below)."; with 2 unreadable it turns to "2 more are". With none it is left out.
 */
function holdsLine(readable: number, unreadable: number): string {
  const more = ` ${unreadable} more ${unreadable === 1 ? 'is' : 'are'} listed but cannot be read (below).`;
  return `It holds ${counted(readable, 'collection')}.${unreadable > 0 ? more : ''}`;
}

/** What an opened shelf holds, and the way to install it. */
export function ShelfPanel({ opened, onDialogClosed }: { opened: OpenedShelf; onDialogClosed(): void }) {
  const { shelf, read: index, have } = opened;
  // A shelf that could not be read gives two empty lists, so the hooks and the markup below need
  // no separate path for it.
  const entries = index.ok ? index.entries : [];
  const unreadable = index.ok ? index.unreadable : [];
  const search = useListSearch(entries, searchedIn, { one: 'collection', many: 'collections' });
  const showDialog = useSeriesDialogs(({ show }) => show);
  // Holds a file name and not a row, so two entries that list the same file both show its progress
  // and its failure.
  const [lastFetched, setLastFetched] = useState<string | null>(null);
  const fetching = useAction(async (file: string) => {
    // Set before the wait begins, so the busy label lands on the pressed card while the buttons
    // for other files are disabled.
    setLastFetched(file);
    const fetched = await taleweft.shelves.fetch(shelf.id, file);
    // A refused fetch comes back as a value. Throwing it makes it the action's failure and stops
    // before the dialog is opened.
    if (!fetched.ok) throw new Error(fetched.problem);
    // The callback travels with the dialog so that the owner of this panel can read the shelf
    // again afterwards and refresh which books are already there.
    showDialog({ kind: 'import', shelfCopy: fetched, onClosed: onDialogClosed });
  });

  // Six entries show no search box, seven do. Keys come from the position in the unfiltered
  // `entries`, so a card keeps its key while the search narrows; `indexOf` compares by identity,
  // so the rows must be the same objects. Of 120 unreadable entries, 50 get a line and the last
  // note says "…and 70 more."
  return (
    <Section title={`On the shelf ${shelf.address}`} note={index.ok && holdsLine(entries.length, unreadable.length)}>
      {!index.ok && <Failure sentence={index.detail ? `${index.sentence} (${index.detail})` : index.sentence} />}
      {entries.length > SEARCH_OVER && (
        <ListSearch
          {...search.box}
          label="Search this shelf"
          placeholder="Search this shelf (name, model, text)"
          summary={search.rows.length === 0 ? 'Nothing on this shelf matches.' : search.box.summary}
        />
      )}
      {search.rows.map((entry) => (
        <Card
          // A shelf may list one file twice.
          key={entries.indexOf(entry)}
          title={<span className="font-serif">{entry.name}</span>}
          actions={
            <Button
              small
              disabled={fetching.busy && lastFetched !== entry.file}
              busy={fetching.busy && lastFetched === entry.file && 'Checking the file…'}
              onClick={() => fetching.run(entry.file)}
            >
              Install…
            </Button>
          }
        >
          <EntryLines entry={entry} holding={seriesHolding(entry.texts, have)} />
          {lastFetched === entry.file && <Failure sentence={fetching.failure} />}
        </Card>
      ))}
      {unreadable.slice(0, MOST_UNREADABLE_SHOWN).map(({ at, name, reason }) => (
        <Note key={at} tone="warning">{`Entry ${at}${name ? ` (${name})` : ''} cannot be read: ${reason}.`}</Note>
      ))}
      {unreadable.length > MOST_UNREADABLE_SHOWN && (
        <Note tone="warning">{`…and ${(unreadable.length - MOST_UNREADABLE_SHOWN).toLocaleString()} more.`}</Note>
      )}
      {have.unread.length > 0 && (
        <Note>Could not check {have.unread.map(({ series }) => series).join(', ')} for books you already have.</Note>
      )}
    </Section>
  );
}

/**
 * The label comes from the license as listed, while `mit` alone decides between the meaning of MIT
 * and the notice for other licenses. An empty `holding` adds no line.
 */
function EntryLines({ entry, holding }: { entry: ShelfEntry; holding: string[] }) {
  const { mit, licenseListed, models, texts, bytes } = entry;
  return (
    <Stack>
      <Note tone="plain">
        License: {shelfLicenseLabel(licenseListed)}.{' '}
        <span className="text-muted">{mit ? LICENSE_MEANING.MIT : NOT_MIT_NOTICE}</span>
      </Note>
      <Note tone="plain">
        {`${models.length > 0 ? readByLine(models) : 'It names no model.'} ${textsLine(texts)} · ${formatBytes(bytes)}`}
      </Note>
      {holding.length > 0 && <Note tone="accent">{alreadyHaveLine(holding)}</Note>}
    </Stack>
  );
}
