import { counted } from '../../../../shared/common/counted';
import type { BundledLogFile, LogFileRow, SupportBundle } from '../../../../shared/types/app/support';

/** The wording of a support report. */

export interface SystemFacts {
  platform: string;
  release: string;
  arch: string;
  appVersion: string;
  packaged: boolean;
  dataRoot: string;
  dataRootIsDefault: boolean;
  /** The browser that shows the window, the engine that runs the page in it, and what runs the main process. */
  browserVersion: string;
  engineVersion: string;
  nodeVersion: string;
  cpu: string;
  cpuCount: number;
  totalMemBytes: number;
  freeMemBytes: number;
  locale: string;
  textScale?: number;
  theme?: string;
}

export interface AppFacts {
  provider: string;
  providerOverridden?: boolean;
  providerReason?: string | null;
  models: string[];
  localRunDevice?: string;
  /** The slug of the open series. */
  activeSeries?: string | null;
}

export interface StorageFacts {
  seriesCount: number;
  seriesBytes: number;
  logFileCount: number;
  logBytes: number;
}

/** The newest log that tells of something going wrong. */
export interface Problem {
  fileName: string;
  lines: string[];
}

const NOT_AVAILABLE = '(not available)';

function human(bytes: number): string {
  if (bytes >= 1024 ** 3) return `${(bytes / 1024 ** 3).toFixed(1)} GB`;
  if (bytes >= 1024 ** 2) return `${(bytes / 1024 ** 2).toFixed(1)} MB`;
  return bytes >= 1024 ? `${Math.round(bytes / 1024)} KB` : `${bytes} B`;
}

const row = (label: string, value: string): string => label.padEnd(14) + value;
const section = (title: string, lines: string[]): string => [`=== ${title} ===`, ...lines].join('\n');
const indented = (lines: string[]): string[] => lines.map((line) => `  ${line}`);
const kindAndSeries = ({ kind, series }: LogFileRow): string => (series ? `${kind} · ${series}` : kind);

export function headSection(
  { generatedAt, redactionCount, files }: Pick<SupportBundle, 'generatedAt' | 'redactionCount' | 'files'>,
  maxBytes: number,
  onlyFileName?: string,
): string {
  const count = (wanted: BundledLogFile['disposition']) => files.filter((file) => file.disposition === wanted).length;
  return [
    'TALEWEFT SUPPORT BUNDLE',
    row('generated', generatedAt),
    row('redactions', `${redactionCount} (keys and personal paths removed — see [REDACTED …] markers)`),
    row(
      'log files',
      `${files.length} listed · ${count('included')} whole · ${count('elided')} elided · ${count('excluded')} not included (size cap ${human(maxBytes)})`,
    ),
    row('scope', onlyFileName ? `one run: ${onlyFileName}` : 'every log on this machine'),
  ].join('\n');
}

export const problemSection = (problem: Problem | null): string =>
  section(
    'WHAT WENT WRONG',
    problem
      ? [`from ${problem.fileName}:`, ...indented(problem.lines)]
      : ['(no error-shaped lines found in any log — the problem may be something the app did not notice)'],
  );

export const systemSection = (system: SystemFacts): string =>
  section('SYSTEM', [
    row('os', `${system.platform} ${system.release} (${system.arch})`),
    row('app version', `${system.appVersion} ${system.packaged ? '(installed)' : '(dev run)'}`),
    row('data root', `${system.dataRoot}${system.dataRootIsDefault ? '' : '   ⚠️ NOT the usual data root'}`),
    row('browser', `${system.browserVersion}   engine ${system.engineVersion}   node ${system.nodeVersion}`),
    row('cpu', `${system.cpu} (${system.cpuCount} cores)`),
    row('memory', `${human(system.totalMemBytes)} total · ${human(system.freeMemBytes)} free`),
    row('locale', system.locale),
    row('text scale', `${system.textScale ?? '(default)'}%`),
    row('theme', system.theme ?? '(default)'),
  ]);

export function appSection(app?: AppFacts): string {
  if (!app) return section('APP', [NOT_AVAILABLE]);
  return section('APP', [
    row('provider', `${app.provider}${app.providerOverridden ? '  ⚠️ NOT the stored choice' : ''}`),
    ...(app.providerOverridden && app.providerReason ? [row('  reason', app.providerReason)] : []),
    row('models', app.models.join(', ') || '(none chosen)'),
    ...(app.localRunDevice ? [row('local device', app.localRunDevice)] : []),
    row('active series', app.activeSeries ?? '(none open)'),
  ]);
}

export function storageSection(storage?: StorageFacts): string {
  if (!storage) return section('STORAGE', [NOT_AVAILABLE]);
  return section('STORAGE', [
    row('series', `${storage.seriesCount} (${human(storage.seriesBytes)})`),
    row('logs', `${storage.logFileCount} files (${human(storage.logBytes)})`),
  ]);
}

export function filesSection(files: BundledLogFile[]): string {
  const lines = files.map(
    ({ disposition, kind, bytes, modifiedAt, fileName }) =>
      `${disposition.padEnd(8)} ${kind.padEnd(11)} ${human(bytes).padStart(8)}  ${modifiedAt}  ${fileName}`,
  );
  return section('FILES', indented(lines.length > 0 ? lines : ['(no log files found)']));
}

export const logHeader = (file: LogFileRow): string =>
  `\n--- ${file.fileName} (${kindAndSeries(file)}, ${human(file.bytes)}, ${file.modifiedAt}) ---\n`;

function appSummary({ provider, providerOverridden, models, localRunDevice, activeSeries }: AppFacts): string[] {
  const device = localRunDevice ? ` · device ${localRunDevice}` : '';
  return [
    `provider ${provider}${providerOverridden ? ' (NOT the stored choice)' : ''} · models ${models.join('/') || 'none'}${device}`,
    `series ${activeSeries ?? '(none open)'}`,
  ];
}

export function summaryText(
  { generatedAt, redactionCount, files, bytes }: Omit<SupportBundle, 'summary'>,
  problem: Problem | null,
  system: SystemFacts,
  app?: AppFacts,
): string {
  const [newest] = files;
  return [
    `Taleweft support — v${system.appVersion}${system.packaged ? '' : ' (dev run)'} — ${generatedAt}`,
    `${system.platform} ${system.release} ${system.arch} · ${human(system.totalMemBytes)} RAM (${human(system.freeMemBytes)} free) · ${system.cpuCount} cores · ${system.cpu}`,
    `browser ${system.browserVersion} · locale ${system.locale} · text ${system.textScale ?? '?'}% · ${system.theme ?? '?'}`,
    ...(app ? appSummary(app) : []),
    `last run: ${newest ? `${kindAndSeries(newest)} at ${newest.modifiedAt}` : '(none recorded)'}`,
    ...(problem
      ? [`what went wrong (${problem.fileName}):`, ...indented(problem.lines)]
      : ['what went wrong: no error lines found in any log']),
    `attached: ${counted(files.length, 'log')}, ${human(bytes)}, ${redactionCount} item(s) hidden`,
  ].join('\n');
}
