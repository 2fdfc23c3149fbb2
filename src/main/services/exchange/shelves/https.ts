import { SHELF_MAX_REDIRECTS } from '../../../../shared/exchange/shelfIndex';
import type { ShelfUnreadableReason } from '../../../../shared/types/exchange/exchange';

export type HttpsClient = (url: string, init: RequestInit) => Promise<Response>;

/** What a self-check puts in the network's place. */
export interface ShelfIo {
  client?: HttpsClient;
  timeoutMs?: number;
}

export interface Unanswered {
  ok: false;
  reason: ShelfUnreadableReason;
  detail?: string;
}

const dropBody = (res: Response): Promise<void> | undefined => res.body?.cancel().catch(() => undefined);

function redirectOf(res: Response, from: string): string | Unanswered {
  const location = res.headers.get('location');
  if (!location) return { ok: false, reason: 'http-error', detail: `a redirect (${res.status}) with no address` };
  if (!URL.canParse(location, from)) return { ok: false, reason: 'unsafe-redirect', detail: 'an unreadable redirect' };
  const { protocol, username, password, href } = new URL(location, from);
  if (protocol === 'https:' && !username && !password) return href;
  return { ok: false, reason: 'unsafe-redirect', detail: `to ${protocol}` };
}

/** Follows redirects by hand, so that none leads away from https. */
export async function getChecked(
  url: string,
  client: HttpsClient,
  signal: AbortSignal,
): Promise<{ ok: true; res: Response; url: string } | Unanswered> {
  let currentUrl = url;
  for (let redirects = 0; redirects <= SHELF_MAX_REDIRECTS; redirects += 1) {
    const init = { headers: { 'Cache-Control': 'no-cache' }, redirect: 'manual', signal } as const;
    const res = await client(currentUrl, init).catch(() => null);
    if (!res) return { ok: false, reason: 'offline' };
    if (res.ok) return { ok: true, res, url: currentUrl };
    await dropBody(res);
    // Hosts of files answer 403 for what they don't have.
    if ([403, 404, 410].includes(res.status)) return { ok: false, reason: 'not-found' };
    if (res.status < 300 || res.status > 399) return { ok: false, reason: 'http-error', detail: `HTTP ${res.status}` };
    const target = redirectOf(res, currentUrl);
    if (typeof target !== 'string') return target;
    currentUrl = target;
  }
  return { ok: false, reason: 'unsafe-redirect', detail: `more than ${SHELF_MAX_REDIRECTS} redirects` };
}

/** Hands on a body of at most `cap` bytes and answers its length; of a longer one, no more than that is read. */
export async function streamCapped(
  res: Response,
  cap: number,
  onChunk: (piece: Uint8Array) => void | Promise<void>,
): Promise<number | 'too-large'> {
  // A server that compresses what it sends makes a collection, which is compressed already, a little longer.
  if (Number(res.headers.get('content-length')) > cap && !res.headers.has('content-encoding')) {
    await dropBody(res);
    return 'too-large';
  }
  let total = 0;
  for await (const piece of res.body ?? []) {
    total += piece.length;
    if (total > cap) return 'too-large';
    await onChunk(piece);
  }
  return total;
}
