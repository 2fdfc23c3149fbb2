import { readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { parseJson } from '../../../../shared/common/unknownValues';
import { shelfAddressOf } from '../../../../shared/exchange/shelfAddress';
import { COLLECTION_INDEX_FILE, checkShelfIndex, SHELF_INDEX_MAX_BYTES } from '../../../../shared/exchange/shelfIndex';
import { type FollowedShelf, SHELF_UNREADABLE, type ShelfRead } from '../../../../shared/types/exchange/exchange';
import { getChecked, type ShelfIo, streamCapped, type Unanswered } from './https';

export type ShelfPlace = Pick<FollowedShelf, 'kind' | 'address'>;

async function readFolderIndex(folder: string): Promise<Buffer | Unanswered> {
  const path = join(folder, COLLECTION_INDEX_FILE);
  try {
    const stats = await stat(path);
    if (!stats.isFile()) return { ok: false, reason: 'not-a-folder' };
    return stats.size > SHELF_INDEX_MAX_BYTES ? { ok: false, reason: 'too-large' } : await readFile(path);
  } catch {
    return { ok: false, reason: 'not-a-folder' };
  }
}

async function readWebIndex(
  address: string,
  { client = fetch, timeoutMs = 15_000 }: ShelfIo,
): Promise<Buffer | Unanswered> {
  const shelf = shelfAddressOf(address);
  if ('problem' in shelf || shelf.kind !== 'https') {
    return { ok: false, reason: 'unsafe-redirect', detail: 'the address is not https' };
  }
  const answer = await getChecked(shelf.address + COLLECTION_INDEX_FILE, client, AbortSignal.timeout(timeoutMs));
  if (!answer.ok) return answer;
  const pieces: Uint8Array[] = [];
  try {
    const length = await streamCapped(answer.res, SHELF_INDEX_MAX_BYTES, (piece) => void pieces.push(piece));
    return length === 'too-large' ? { ok: false, reason: 'too-large' } : Buffer.concat(pieces);
  } catch {
    return { ok: false, reason: 'offline' };
  }
}

const unread = (why: Unanswered): ShelfRead => ({ ...why, sentence: SHELF_UNREADABLE[why.reason] });

/** A shelf's list as it is now; nothing of it is kept. A shelf that can't be read is an answer, never a failure. */
export async function readShelf({ kind, address }: ShelfPlace, io: ShelfIo = {}): Promise<ShelfRead> {
  const index = await (kind === 'folder' ? readFolderIndex(address) : readWebIndex(address, io));
  if (!Buffer.isBuffer(index)) return unread(index);
  // The decoder drops a byte-order mark.
  const data = parseJson(new TextDecoder().decode(index));
  if (data === undefined) return unread({ ok: false, reason: 'not-json' });
  const checked = checkShelfIndex(data);
  return checked.ok ? checked : unread({ ok: false, reason: 'bad-shape', detail: checked.problem });
}
