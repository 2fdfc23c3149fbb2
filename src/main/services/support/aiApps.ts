import { existsSync, readdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { posix, win32 } from 'node:path';

/** Which AI applications are installed, told from their files alone: none of them is ever started. */

const AI_APPS = [
  { id: 'claude-code', name: 'Claude Code', command: 'claude' },
  { id: 'claude-desktop', name: 'The Claude app', command: null },
  { id: 'gemini-cli', name: 'The Gemini CLI', command: 'gemini' },
  { id: 'ollama', name: 'Ollama', command: null },
] as const;
export type AiAppId = (typeof AI_APPS)[number]['id'];

export const APP_USE: Record<AiAppId, string> = {
  'claude-code':
    "Taleweft does not send work through it: Anthropic has not said that another app may use your Claude subscription this way, and its script mode does not use your sign-in. To use Claude in Taleweft, save a Claude API key in Settings, or take your notes to Claude yourself (Writer's Room → Export the notes…).",
  'claude-desktop':
    "Taleweft does not send work to it: the app offers no way for another program to use it. You can take your notes to it yourself (Writer's Room → Export the notes…).",
  'gemini-cli':
    "Taleweft does not send work through it: Google's terms do not allow another program to use the Gemini CLI's sign-in. To use Gemini in Taleweft, save a Gemini API key in Settings.",
  ollama: 'Taleweft uses it directly, with no key; the Ollama row above says whether it is running.',
};

export interface AiAppFinding {
  id: AiAppId;
  name: string;
  found: boolean;
  at: string | null;
  /** The places that were looked at, for display. */
  checked: string[];
}

/** A computer, as far as the search asks of it. */
export interface Host {
  platform: NodeJS.Platform;
  env: Record<string, string | undefined>;
  home: string;
  exists(path: string): boolean;
  /** Empty for a folder that can't be read. */
  list(folder: string): string[];
}

export const realHost = (): Host => ({
  platform: process.platform,
  env: process.env,
  home: homedir(),
  exists: existsSync,
  list(folder) {
    try {
      return readdirSync(folder);
    } catch {
      return [];
    }
  },
});

const pathsOf = ({ platform }: Host) => (platform === 'win32' ? win32 : posix);

/** Where an installer puts the application. A last step that ends in "*" stands for any name that begins so. */
export function knownPlaces(id: AiAppId, host: Host): string[] {
  const below = (folder: string | undefined, ...places: string[]): string[] =>
    folder ? places.map((place) => pathsOf(host).join(folder, place)) : [];
  const { home, env } = host;
  if (host.platform === 'win32') {
    return {
      'claude-code': below(home, '.local/bin/claude.exe'),
      'claude-desktop': below(env.LOCALAPPDATA, 'AnthropicClaude', 'Programs/claude', 'Packages/Claude_*'),
      'gemini-cli': below(env.APPDATA, 'npm/gemini.cmd'),
      ollama: below(env.LOCALAPPDATA, 'Programs/Ollama/ollama.exe'),
    }[id];
  }
  if (id === 'claude-code') return below(home, '.local/bin/claude', '.claude/local/claude');
  if (host.platform === 'darwin') {
    return {
      'claude-desktop': ['/Applications/Claude.app', ...below(home, 'Applications/Claude.app')],
      'gemini-cli': ['/opt/homebrew/bin/gemini', '/usr/local/bin/gemini'],
      ollama: ['/Applications/Ollama.app', '/opt/homebrew/bin/ollama', '/usr/local/bin/ollama'],
    }[id];
  }
  return {
    'claude-desktop': [],
    'gemini-cli': ['/usr/local/bin/gemini', '/usr/bin/gemini', ...below(home, '.npm-global/bin/gemini')],
    ollama: ['/usr/local/bin/ollama', '/usr/bin/ollama'],
  }[id];
}

/** Every file that the command could be, in the order in which a terminal would try them. */
export function placesOnPath(command: string, host: Host, windowsEndings = host.env.PATHEXT): string[] {
  const paths = pathsOf(host);
  const folders = (host.env.PATH ?? host.env.Path ?? '').split(paths.delimiter).filter(Boolean);
  const endings =
    host.platform === 'win32' ? (windowsEndings || '.COM;.EXE;.BAT;.CMD').split(';').filter(Boolean) : [''];
  return folders.flatMap((folder) => endings.map((ending) => paths.join(folder, command + ending.toLowerCase())));
}

function lookAt(place: string, host: Host): string | null {
  if (!place.endsWith('*')) return host.exists(place) ? place : null;
  const paths = pathsOf(host);
  const { dir, base } = paths.parse(place);
  const beginning = base.slice(0, -1).toLowerCase();
  const entry = host.list(dir).find((name) => name.toLowerCase().startsWith(beginning));
  return entry ? paths.join(dir, entry) : null;
}

const firstExisting = (places: string[], host: Host): string | null =>
  places.map((place) => lookAt(place, host)).find((at) => at !== null) ?? null;

export const ollamaInstalledAt = (host = realHost()): string | null =>
  firstExisting([...placesOnPath('ollama', host, '.exe'), ...knownPlaces('ollama', host)], host);

/** Ollama is taken as its own row of the health check found it, so that the two can't disagree. */
export const detectAiApps = (host: Host, ollamaAt: string | null): AiAppFinding[] =>
  AI_APPS.map(({ id, name, command }) => {
    if (id === 'ollama') {
      return { id, name, found: ollamaAt !== null, at: ollamaAt, checked: ["the Ollama row's own lookup"] };
    }
    const usualPlaces = knownPlaces(id, host);
    const at = firstExisting([...(command ? placesOnPath(command, host) : []), ...usualPlaces], host);
    return { id, name, found: at !== null, at, checked: command ? [`PATH (${command})`, ...usualPlaces] : usualPlaces };
  });

export function aiAppsFound(findings: readonly AiAppFinding[]): string {
  const installedApps = findings.filter(({ found }) => found);
  const missingNames = findings.filter(({ found }) => !found).map(({ name }) => name);
  return [
    ...(installedApps.length === 0 ? ['No AI app was found. Taleweft does not need one.'] : []),
    ...installedApps.map(({ id, name, at }) => `${name} is installed (${at}). ${APP_USE[id]}`),
    ...(missingNames.length > 0 ? [`Not found on this computer: ${missingNames.join(', ')}.`] : []),
  ].join(' ');
}
