import { resolve } from 'node:path';
import { shelfAddressOf } from '../../../../shared/exchange/shelfAddress';
import type { FollowShelfResult } from '../../../../shared/types/exchange/exchange';
import { insertShelf, listFollowedShelves } from '../../../db/queries/exchange/followedShelves';
import { isFolder } from '../../../files/isFolder';

/** An https address is not contacted before the author opens the shelf. */
export function followShelf(input: string): FollowShelfResult {
  const place = shelfAddressOf(input);
  if ('problem' in place) return { ok: false, problem: place.problem };
  const { kind, address } = place;
  if (kind === 'folder' && !isFolder(address)) return { ok: false, problem: 'That folder is not there.' };

  const keyOf = (text: string): string => (kind === 'folder' ? resolve(text).toLowerCase() : text);
  if (listFollowedShelves().some((shelf) => shelf.kind === kind && keyOf(shelf.address) === keyOf(address))) {
    return { ok: false, problem: 'You already follow that shelf.' };
  }
  return { ok: true, shelf: insertShelf(kind, address) };
}
