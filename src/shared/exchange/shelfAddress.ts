import type { ShelfAddress } from '../types/exchange/exchange';
import { COLLECTION_INDEX_FILE } from './shelfIndex';

const WEB_ADDRESS = /^[a-z][a-z0-9+.-]*:\/\//i;
const ABSOLUTE_FOLDER = /^([a-z]:[/\\]|\\\\|\/)/i;

/** The author may give the address of the list itself. What is left of that ends in its separator. */
const withoutIndexFile = (path: string): string =>
  path.toLowerCase().replaceAll('\\', '/').endsWith(`/${COLLECTION_INDEX_FILE}`)
    ? path.slice(0, -COLLECTION_INDEX_FILE.length)
    : path;

function webAddressOf(typed: string): ShelfAddress {
  if (!URL.canParse(typed)) return { problem: 'That is not a web address Taleweft can read.' };
  const url = new URL(typed);
  if (url.protocol !== 'https:') {
    return { problem: 'Only an https address can be followed, so what is read cannot be changed on the way.' };
  }
  if (url.username || url.password) {
    return { problem: 'An address with a login in it cannot be followed. Taleweft holds no one’s login.' };
  }
  if (!url.hostname) return { problem: 'That address has no host.' };
  return { kind: 'https', address: url.origin + withoutIndexFile(url.pathname).replace(/\/?$/, '/') };
}

function folderAddressOf(typed: string): ShelfAddress {
  const folder = withoutIndexFile(typed);
  // Without its separator, the root of a drive is the folder in which the program happens to run.
  const isWhole = folder === typed || !ABSOLUTE_FOLDER.test(folder.slice(0, -1));
  return { kind: 'folder', address: isWhole ? folder : folder.slice(0, -1) };
}

/** The shelf that a typed address means, or why it means none. */
export function shelfAddressOf(input: string | null | undefined): ShelfAddress {
  const typed = input?.trim() ?? '';
  if (typed === '') return { problem: 'Type an https address or pick a folder.' };
  if (WEB_ADDRESS.test(typed)) return webAddressOf(typed);
  if (ABSOLUTE_FOLDER.test(typed)) return folderAddressOf(typed);
  return { problem: 'Type an https address (https://…), or use Follow a folder….' };
}
