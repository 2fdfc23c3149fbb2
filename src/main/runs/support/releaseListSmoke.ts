import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { posix } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { APP_VERSION } from '../../../shared/app/appVersion';
import { RELEASE_LIST_URL, RELEASE_SITE } from '../../../shared/support/makerAddresses';
import {
  checkListShape,
  compareReleases,
  isSafeLink,
  pickDownloads,
  type ReleaseDownload,
  type ReleaseList,
  thisComputer,
} from '../../../shared/support/releaseList';
import { checkForNewerRelease } from '../../services/support/releaseList';
import { type Recorder, selfCheck } from '../kit/selfCheck';
import { findModule, readSource } from '../kit/sourceText';
import { FAILED_NUMBERS } from './closings';

const WINDOWS = thisComputer('win32', 'x64', {});
const APPLE_SILICON = thisComputer('darwin', 'arm64', {});

const downloadsOf = (version: string): ReleaseDownload[] =>
  (
    [
      ['windows', 'x64', 'exe', 'x64'],
      ['macos', 'arm64', 'dmg', 'arm64'],
      ['macos', 'x64', 'dmg', 'x64'],
      ['linux', 'x64', 'deb', 'amd64'],
      ['linux', 'x64', 'AppImage', 'x86_64'],
    ] as const
  ).map(([os, arch, format, chip]) => ({
    os,
    arch,
    format,
    url: `https://example.com/Taleweft-${version}-${chip}.${format}`,
  }));

const listOf = (version: string, downloads = downloadsOf(version)): ReleaseList => ({
  schema: 1,
  latest: { version, date: '2026-10-15', downloads },
});

const served = (list: object): [number, string] => [200, JSON.stringify(list)];
const SITE: Record<string, [status: number, body: string]> = {
  '/newer.json': served(listOf('0.18.0')),
  '/same.json': served(listOf('0.17.0')),
  '/older.json': served(listOf('0.16.0')),
  '/rc.json': served(listOf('0.18.0-rc.1')),
  '/server-error.json': [500, 'oops'],
  '/not-json.json': [200, '<html>a web page, not a list</html>'],
  '/no-date.json': served({ schema: 1, latest: { version: '0.18.0', downloads: [] } }),
  '/no-mac.json': served(
    listOf(
      '0.18.0',
      downloadsOf('0.18.0').filter(({ os }) => os !== 'macos'),
    ),
  ),
};

async function withSite<T>(job: (address: string) => T | Promise<T>): Promise<T> {
  const server = createServer(({ url = '' }, response) => {
    const [status, body] = SITE[url] ?? [404, 'Not Found'];
    response.writeHead(status, { 'content-type': status === 200 ? 'application/json' : 'text/html' }).end(body);
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  try {
    return await job(`http://127.0.0.1:${(server.address() as AddressInfo).port}`);
  } finally {
    server.closeAllConnections();
    await once(server.close(), 'close');
  }
}

function checkRules({ ok }: Recorder): void {
  const inOrder = [
    ...['0.6.0', '0.7.0-rc.1', '0.7.0', '0.11.0-rc.1', '0.11.0', '0.13.0', '0.17.0'],
    ...['0.18.0-1', '0.18.0-beta', '0.18.0-rc', '0.18.0-rc.1', '0.18.0-rc.2', '0.18.0-rc.9', '0.18.0-rc.10'],
    ...['0.99.99', '1.0.0'],
  ];
  ok(
    '1. release numbers order as numbers, a pre-release before its release',
    inOrder.every((a, i) => inOrder.every((b, j) => Math.sign(compareReleases(a, b)) === Math.sign(i - j))),
    [...inOrder].sort(compareReleases),
  );

  const offered = [
    WINDOWS,
    APPLE_SILICON,
    thisComputer('darwin', 'x64', {}),
    thisComputer('linux', 'x64', { APPIMAGE: '/opt/Taleweft.AppImage' }),
    thisComputer('linux', 'x64', {}),
  ].map((me) =>
    pickDownloads(listOf('0.18.0'), me).map(({ url }) => posix.basename(url).replace('Taleweft-0.18.0-', '')),
  );
  ok(
    '2. each computer is offered its own download',
    isDeepStrictEqual(offered, [
      ['x64.exe'],
      ['arm64.dmg'],
      ['x64.dmg'],
      ['x86_64.AppImage', 'amd64.deb'],
      ['amd64.deb', 'x86_64.AppImage'],
    ]),
    offered,
  );

  const refusals = [
    'http://example.com/a.exe',
    'file:///C:/Windows/a.exe',
    'javascript:alert(1)',
    '/downloads/a.exe',
    'https://user:password@example.com/a.exe',
  ].map((url) => checkListShape(listOf('0.18.0', [{ os: 'windows', arch: 'x64', format: 'exe', url }])));
  ok(
    '3. a link that is no plain https address refuses the whole list',
    refusals.every((shape) => !shape.ok && shape.problem.includes('https')) && checkListShape(listOf('0.18.0')).ok,
    refusals,
  );
}

const read = (url: string, me = WINDOWS) => checkForNewerRelease({ url, current: '0.17.0', me, timeoutMs: 3000 });

async function checkVerdicts({ ok }: Recorder, site: string): Promise<void> {
  const verdicts = await Promise.all(['newer', 'same', 'older', 'rc'].map((name) => read(`${site}/${name}.json`)));
  const [newer, same, older, rc] = verdicts;
  ok(
    '4. a newer, equal, older and pre-release list each give their verdict',
    newer?.kind === 'newer' &&
      newer.latest === '0.18.0' &&
      !newer.prerelease &&
      newer.downloads.map(({ format }) => format).join() === 'exe' &&
      newer.say.startsWith('A newer Taleweft, 0.18.0, came out on 2026-10-15. You have 0.17.0.') &&
      same?.kind === 'current' &&
      same.say.includes('latest') &&
      older?.kind === 'current' &&
      rc?.kind === 'newer' &&
      rc.prerelease &&
      rc.say.includes('test release'),
    verdicts,
  );

  const deadAddress = await withSite((address) => `${address}/releases.json`);
  const pages = ['nothing-here', 'server-error', 'not-json', 'no-date'].map((name) => `${site}/${name}.json`);
  const unread = await Promise.all([deadAddress, ...pages].map((url) => read(url)));
  const noMac = await read(`${site}/no-mac.json`, APPLE_SILICON);
  const reasons = unread.map((verdict) => verdict.kind === 'unreadable' && verdict.why);
  const sentences = [...unread, noMac].map(({ say }) => say);
  ok(
    '5. each way of learning nothing has a sentence of its own, which blames nobody',
    reasons.join() === 'offline,not-found,http-error,not-json,bad-shape' &&
      unread.at(-1)?.say.includes('release date') === true &&
      noMac.kind === 'newer' &&
      noMac.downloads.length === 0 &&
      noMac.say.includes('no download for this computer yet') &&
      new Set(sentences).size === sentences.length &&
      !/\b(error|failed|fault|broken)\b/i.test(sentences.join(' ')) &&
      unread.every(({ say }) => say.endsWith('You have Taleweft 0.17.0.')),
    { reasons, sentences },
  );
}

function checkSources({ ok }: Recorder): void {
  const reader = ['services', 'shared'].map((layer) => findModule(`${layer}/support/releaseList`).text).join('\n');
  const section = findModule('ReleaseSection').text;
  const handlers = findModule('ipc-handlers').text;
  const holds = {
    onlyReads: !/child_process|node:fs|\/files\/|\/desktop/.test(reader),
    buttonOnly:
      /onClick=\{\(\) => check\.run\(\)\}/.test(section) &&
      section.includes('release.check(') &&
      !/use(Layout)?Effect|useRequest/.test(section),
    oneCaller:
      handlers.match(/checkForNewerRelease\(/g)?.length === 1 &&
      /'release:check'.*checkForNewerRelease\(/.test(handlers),
    notAtStart: !/checkForNewerRelease|release:check/.test(readSource('main/index.ts')),
    openRechecks: /'release:open'[\s\S]{0,300}isSafeLink\(url\)[\s\S]{0,300}openAddress\(/.test(handlers),
  };
  ok(
    '7. the check runs from its button alone, and opening a link judges it again',
    Object.values(holds).every(Boolean),
    holds,
  );
  ok(
    '8. the health check never reads the list, which lies at an https address',
    !['releaseList', 'release:check', 'makerAddresses', RELEASE_SITE].some((name) =>
      findModule('healthCheck').text.includes(name),
    ) && isSafeLink(RELEASE_LIST_URL),
    RELEASE_LIST_URL,
  );
}

function checkShippedList({ ok }: Recorder): void {
  const shape = checkListShape(JSON.parse(readFileSync('release/releases.json', 'utf8')));
  ok(
    `6. the shipped list can be read, and its latest release is at least ${APP_VERSION}`,
    shape.ok && compareReleases(shape.list.latest.version, APP_VERSION) >= 0,
    shape,
  );
}

export const runReleaseListSmoke = (): Promise<number> =>
  selfCheck({ name: 'RELEASE_LIST', closing: FAILED_NUMBERS }, async (recorder) => {
    checkRules(recorder);
    await withSite((site) => checkVerdicts(recorder, site));
    checkShippedList(recorder);
    checkSources(recorder);
  });
