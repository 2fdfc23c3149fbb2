/*
 * Lets the user follow shelves by address or by folder, stop following them, and open one to see
 * its collections. Changes to the list go through `changing`, which reloads the list once they
 * succeed. Opening is separate: setting `open` triggers a read, and its result is drawn by the
 * panel beneath the list. When an import dialog started from that panel closes, the shelf is read
 * again.
 */
import { useState } from 'react';
import { SHELF_PROMISE } from '../../../shared/exchange/exchangeWords';
import type { FollowedShelf, FollowShelfResult } from '../../../shared/types/exchange/exchange';
import type { Cancelled } from '../../../shared/types/ipc/series';
import { useActionsInTurn } from '../../hooks/useAction';
import { useRequest } from '../../hooks/useRequest';
import { Button } from '../shared/buttons/Button';
import { Field } from '../shared/fields/Field';
import { Card } from '../shared/layout/Card';
import { Section } from '../shared/layout/Section';
import { Toolbar } from '../shared/layout/Toolbar';
import { RowText } from '../shared/lists/RowText';
import { VirtualList } from '../shared/lists/VirtualList';
import { Failure } from '../shared/status/Failure';
import { Note } from '../shared/status/Note';
import { ShelfPanel } from './ShelfPanel';

export function ShelvesSection() {
  const shelves = useRequest(() => taleweft.shelves.list(), []);
  const [address, setAddress] = useState('');
  const [note, setNote] = useState<string | null>(null);
  // A new object at each press, so that opening the same shelf reads it anew.
  const [open, setOpen] = useState<{ id: string } | null>(null);
  // With nothing open the request yields null and no shelf is read, which also keeps the panel
  // away.
  const opening = useRequest(async () => open && taleweft.shelves.open(open.id), [open]);

  // The one route for following by address, following a folder and unfollowing, so all three share
  // the same failure line.
  const changing = useActionsInTurn(async (change: () => Promise<FollowShelfResult | Cancelled | undefined>) => {
    // Cleared before the change runs, not after it, because `unfollow` sets its own note from
    // inside `change` and a later clearing would wipe it.
    setNote(null);
    const answer = await change();
    // A problem arrives as a returned value; throwing turns it into a failure and skips the
    // reload. An `undefined` answer, as from `unfollow`, passes the check.
    if (answer && 'problem' in answer) throw new Error(answer.problem);
    shelves.reload();
    // Returned so that `follow` can tell whether the change went through.
    return answer;
  });

  const hasAddress = address.trim() !== '';
  // The field is emptied only after a truthy answer, so an address that could not be followed
  // stays there to be corrected. The check for blank text is needed here too, because Enter calls
  // this without passing through the disabled button.
  async function follow(): Promise<void> {
    if (hasAddress && (await changing.run(() => taleweft.shelves.follow(address)))) setAddress('');
  }

  async function unfollow(shelf: FollowedShelf): Promise<undefined> {
    await taleweft.shelves.unfollow(shelf.id);
    // Works from the latest state, since another shelf may have been opened during the wait. Only
    // the panel of the shelf just dropped is closed.
    setOpen((last) => (last?.id === shelf.id ? null : last));
    setNote(
      `You no longer follow ${shelf.address}. Nothing you installed from it was changed, and neither was the shelf.`,
    );
  }

  // The "no shelves yet" line needs a loaded list of length 0; while the data is still absent the
  // comparison is false and nothing is claimed. A failed list gets its own line with a retry,
  // apart from the failures of changing and opening.
  return (
    <Section title="Shelves">
      <Card>
        <Note tone="plain">
          A shelf is a folder or a web address where someone keeps collections: a shared or synced folder, a repository,
          or a website. Follow as many as you like, open one to see what it holds, and install a collection as a new
          series without reading the book again. {SHELF_PROMISE}
        </Note>
        <Toolbar
          field={
            <Field
              hideLabel
              label="The shelf’s address"
              placeholder="https://… (the shelf’s address)"
              value={address}
              onChange={setAddress}
              onEnter={follow}
            />
          }
        >
          <Button disabled={!hasAddress} onClick={follow}>
            Follow
          </Button>
          <Button onClick={() => changing.run(() => taleweft.shelves.followFolder())}>Follow a folder…</Button>
        </Toolbar>
        {note && <Note role="status">{note}</Note>}
        <Failure sentence={changing.failure ?? opening.failure} />
        <Failure sentence={shelves.failure} onRetry={shelves.reload} />
        {shelves.data?.length === 0 && <Note>You follow no shelves yet.</Note>}
        {shelves.data && shelves.data.length > 0 && (
          <VirtualList
            label="Followed shelves"
            look="plain"
            rows={shelves.data}
            rowKey={({ id }) => id}
            renderRow={(shelf) => (
              <RowText title={shelf.address} detail={shelf.kind === 'folder' ? 'Folder' : 'Web address'} />
            )}
            actions={(shelf) => (
              <>
                <Button
                  small
                  busy={opening.loading && open?.id === shelf.id && 'Reading…'}
                  onClick={() => setOpen({ id: shelf.id })}
                >
                  Open
                </Button>
                <Button small tone="quiet" onClick={() => changing.run(() => unfollow(shelf))}>
                  Stop following
                </Button>
              </>
            )}
          />
        )}
      </Card>
      {opening.data && <ShelfPanel opened={opening.data} onDialogClosed={opening.reload} />}
    </Section>
  );
}
