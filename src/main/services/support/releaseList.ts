import { APP_VERSION } from '../../../shared/app/appVersion';
import { parseJson } from '../../../shared/common/unknownValues';
import { RELEASE_LIST_URL } from '../../../shared/support/makerAddresses';
import {
  type Computer,
  checkListShape,
  describeRelease,
  type ReleaseVerdict,
  thisComputer,
  unreadable,
} from '../../../shared/support/releaseList';

interface ReleaseCheckOptions {
  url?: string;
  fetch?: typeof fetch;
  current?: string;
  me?: Computer;
  timeoutMs?: number;
}

/** Runs only when the author asks. Whatever the site answers, or doesn't, is a verdict. */
export async function checkForNewerRelease({
  url = process.env.KELMO_RELEASE_LIST_URL || RELEASE_LIST_URL,
  fetch: request = fetch,
  current = APP_VERSION,
  me = thisComputer(process.platform, process.arch, process.env),
  timeoutMs = 10_000,
}: ReleaseCheckOptions = {}): Promise<ReleaseVerdict> {
  let body: string;
  try {
    const signal = AbortSignal.timeout(timeoutMs);
    const response = await request(url, { headers: { 'Cache-Control': 'no-cache' }, signal });
    if (!response.ok) return unreadable(current, [403, 404].includes(response.status) ? 'not-found' : 'http-error');
    body = await response.text();
  } catch {
    return unreadable(current, 'offline');
  }
  const data = parseJson(body);
  if (data === undefined) return unreadable(current, 'not-json');
  const shape = checkListShape(data);
  return shape.ok ? describeRelease(shape.list, current, me) : unreadable(current, 'bad-shape', shape.problem);
}
