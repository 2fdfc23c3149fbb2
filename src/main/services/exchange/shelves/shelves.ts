import type { OpenedShelf, ShelfFetchResult } from '../../../../shared/types/exchange/exchange';
import { requireShelf } from '../../../db/queries/exchange/followedShelves';
import { createLogger } from '../../app/logger';
import { alreadyHave } from './alreadyHave';
import { fetchShelfFile } from './fetchShelfFile';
import { readShelf } from './readShelf';

/** What the author does with a followed shelf. */

const log = createLogger('Shelves');

/** Its list, and which of the listed texts the author has already. */
export async function openShelf(id: string): Promise<OpenedShelf> {
  const shelf = requireShelf(id);
  const list = await readShelf(shelf);
  const texts = list.ok ? list.entries.flatMap((entry) => entry.texts) : [];
  const outcome = list.ok ? `${list.entries.length} collection(s), ${list.unreadable.length} unreadable` : list.reason;
  log.info(`shelves:open ${shelf.kind} ${shelf.address} → ${outcome}`);
  return { shelf, read: list, have: alreadyHave(texts.map(({ contentHash }) => contentHash)) };
}

/** The list is read again: size and checksum come from the shelf as it is now, never from the page. */
export async function fetchFromShelf(id: string, file: string, tempRoot: string): Promise<ShelfFetchResult> {
  const shelf = requireShelf(id);
  const list = await readShelf(shelf);
  if (!list.ok) return { ok: false, problem: list.sentence };
  const entry = list.entries.find((listed) => listed.file === file);
  if (!entry) return { ok: false, problem: 'The shelf no longer lists that collection.' };
  const fetched = await fetchShelfFile(shelf, entry, tempRoot);
  log.info(`shelves:fetch ${shelf.address} ${file} (${entry.bytes} B) → ${fetched.ok ? 'checked' : fetched.problem}`);
  return fetched;
}
