import { asRecord, isOneOf, isRecord } from '../common/unknownValues';
import { RELEASE_SITE } from './makerAddresses';

/** The published list of releases, and what it means for this copy on this computer. */

const OSES = ['windows', 'macos', 'linux'] as const;
const ARCHES = ['x64', 'arm64'] as const;
const FORMATS = ['exe', 'dmg', 'AppImage', 'deb'] as const;

export interface ReleaseDownload {
  os: (typeof OSES)[number];
  arch: (typeof ARCHES)[number];
  format: (typeof FORMATS)[number];
  url: string;
}

export interface ReleaseList {
  schema: 1;
  latest: { version: string; date: string; downloads: ReleaseDownload[] };
}

export interface Computer extends Pick<ReleaseDownload, 'os' | 'arch'> {
  /** Whether the application runs as one. */
  appImage: boolean;
}

type UnreadableReason = 'offline' | 'not-found' | 'http-error' | 'not-json' | 'bad-shape';

export type ReleaseVerdict = { current: string; say: string } & (
  | { kind: 'unreadable'; why: UnreadableReason }
  | { kind: 'current'; latest: string }
  | { kind: 'newer'; latest: string; date: string; prerelease: boolean; downloads: ReleaseDownload[] }
);

const SEMVER = /^(\d+\.\d+\.\d+)(?:-([0-9A-Za-z.-]+))?$/;

const isReleaseNumber = (text: unknown): text is string => typeof text === 'string' && SEMVER.test(text);
const isPrerelease = (text: string): boolean => text.match(SEMVER)?.[2] !== undefined;

function partsOf(release: string): { numbers: string[]; prerelease: string[] } {
  const [, numbers, prerelease] = release.match(SEMVER) ?? [];
  if (!numbers) throw new Error(`Not a release number: ${release}`);
  return { numbers: numbers.split('.'), prerelease: prerelease?.split('.') ?? [] };
}

/** Digits compare as numbers, and stand below words. */
function compareIdentifiers(a: string, b: string): number {
  const [aIsNumber, bIsNumber] = [/^\d+$/.test(a), /^\d+$/.test(b)];
  if (aIsNumber && bIsNumber) return Number(a) - Number(b);
  return Number(bIsNumber) - Number(aIsNumber) || Number(a > b) - Number(a < b);
}

function compareLists(a: string[], b: string[]): number {
  const differences = a.slice(0, b.length).map((identifier, at) => compareIdentifiers(identifier, b[at] ?? ''));
  return differences.find((difference) => difference !== 0) ?? a.length - b.length;
}

/** In the order of Semantic Versioning: a pre-release stands below its release. */
export function compareReleases(a: string, b: string): number {
  const [first, second] = [partsOf(a), partsOf(b)];
  return (
    compareLists(first.numbers, second.numbers) ||
    Number(isPrerelease(b)) - Number(isPrerelease(a)) ||
    compareLists(first.prerelease, second.prerelease)
  );
}

export function isSafeLink(url: unknown): url is string {
  if (typeof url !== 'string' || !URL.canParse(url)) return false;
  const { protocol, hostname, username, password } = new URL(url);
  return protocol === 'https:' && hostname !== '' && username === '' && password === '';
}

export function thisComputer(
  platform: string,
  arch: string,
  environment: Record<string, string | undefined>,
): Computer {
  const os = platform === 'win32' ? 'windows' : platform === 'darwin' ? 'macos' : 'linux';
  return { os, arch: arch === 'arm64' ? 'arm64' : 'x64', appImage: os === 'linux' && Boolean(environment.APPIMAGE) };
}

const jsonOf = (value: unknown): string => JSON.stringify(value) ?? 'none';

function problemOfDownload(download: unknown, index: number): string | null {
  const { os, arch, format, url } = asRecord(download);
  const name = `download ${index + 1}`;
  if (!isOneOf(OSES, os)) return `${name} names no known computer (${jsonOf(os)})`;
  if (!isOneOf(ARCHES, arch)) return `${name} names no known chip (${jsonOf(arch)})`;
  if (!isOneOf(FORMATS, format)) return `${name} names no known file kind (${jsonOf(format)})`;
  return isSafeLink(url) ? null : `${name}'s link is not an https address`;
}

function problemOfList(data: unknown): string | null {
  if (!isRecord(data)) return 'it is not a list';
  if (data.schema !== 1) {
    return `it is a kind of list this copy of Taleweft does not know (schema ${jsonOf(data.schema)})`;
  }
  if (!isRecord(data.latest)) return 'it names no latest release';
  const { version, date, downloads } = data.latest;
  if (!isReleaseNumber(version)) return `its latest release, ${jsonOf(version)}, is not a release number`;
  if (typeof date !== 'string' || !/^\d{4}-\d\d-\d\d$/.test(date)) return 'its release date is missing';
  if (!Array.isArray(downloads)) return 'it has no downloads list';
  return downloads.map(problemOfDownload).find((problem) => problem !== null) ?? null;
}

/** One bad download refuses the whole list. */
export function checkListShape(data: unknown): { ok: true; list: ReleaseList } | { ok: false; problem: string } {
  const problem = problemOfList(data);
  return problem === null ? { ok: true, list: data as ReleaseList } : { ok: false, problem };
}

/** On Linux, the kind of file that the author already uses comes first. */
export function pickDownloads({ latest }: ReleaseList, me: Computer): ReleaseDownload[] {
  const fitting = latest.downloads.filter(({ os, arch }) => os === me.os && arch === me.arch);
  if (me.os !== 'linux') return fitting;
  const preferred = me.appImage ? 'AppImage' : 'deb';
  return fitting.sort((a, b) => Number(b.format === preferred) - Number(a.format === preferred));
}

export function describeRelease(list: ReleaseList, current: string, me: Computer): ReleaseVerdict {
  const { version: latest, date } = list.latest;
  if (compareReleases(latest, current) <= 0) {
    const say = `You have the latest Taleweft: ${current} (the newest listed is ${latest}).`;
    return { kind: 'current', current, latest, say };
  }
  const prerelease = isPrerelease(latest);
  const downloads = pickDownloads(list, me);
  const advice =
    downloads.length > 0
      ? 'The button opens the download in your browser; install it the way you installed this one.'
      : 'The list has no download for this computer yet.';
  const say = `A newer Taleweft, ${prerelease ? 'a test release, ' : ''}${latest}, came out on ${date}. You have ${current}. ${advice}`;
  return { kind: 'newer', current, latest, date, prerelease, downloads, say };
}

/** A list that can't be read is nothing that the author did, and nothing broke. */
const UNREADABLE_SAY: Record<UnreadableReason, string> = {
  offline: `Could not reach ${RELEASE_SITE} to read the list of releases. This computer may be offline`,
  'not-found': `${RELEASE_SITE} has no list of releases at its address yet`,
  'http-error': `${RELEASE_SITE} answered, but not with the list of releases`,
  'not-json': `The list of releases at ${RELEASE_SITE} could not be read: it is not in the expected format`,
  'bad-shape': `The list of releases at ${RELEASE_SITE} could not be used`,
};

export function unreadable(current: string, why: UnreadableReason, detail?: string): ReleaseVerdict {
  const say = `${UNREADABLE_SAY[why]}${detail ? `: ${detail}` : ''}. You have Taleweft ${current}.`;
  return { kind: 'unreadable', current, why, say };
}

const OS_NAMES: Record<ReleaseDownload['os'], string> = { windows: 'Windows', macos: 'macOS', linux: 'Linux' };

export const downloadLabel = ({ os, format }: ReleaseDownload): string => `Download for ${OS_NAMES[os]} (.${format})`;
