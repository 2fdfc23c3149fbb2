/*
 * Takes stock of the AI programs on this computer and prints the result, once as a single line of
 * JSON and once with a line for each entry. The command line programs are looked for on PATH, and
 * Claude Code in its known place too; those found are started for their version, and Claude Code
 * for its help as well. The desktop app is only looked for by its folders, and the local server
 * gets one request for its list of models. What is missing becomes part of the report and not an
 * error, so the steps do not depend on each other's success.
 */
import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { asList, asRecord, messageOf } from '../../../shared/common/unknownValues';
import { thisComputer } from '../../../shared/support/releaseList';
import { askLocalServer, localHost } from '../../services/ai/ollama/localServer';
import { type Host, knownPlaces, placesOnPath, realHost } from '../../services/support/aiApps';

/** Which AI applications this computer has. They are asked for their version and their help, never for an answer. */

const FLAGS = [
  '-p, --print',
  '--output-format',
  '--json-schema',
  '--bare',
  '--model',
  '--system-prompt',
  '--append-system-prompt',
  '--tools',
  '--allowedTools',
  '--disallowedTools',
  '--max-turns',
  '--permission-mode',
  '--permission-prompts',
  '--no-session-persistence',
  '--settings',
  '--setting-sources',
  '--strict-mcp-config',
  '--mcp-config',
];

/** The lines that a program prints; none when it is missing or takes too long. */
function linesFrom(program: string, args: string[], timeout = 20_000): string[] {
  // Only a shell starts the ".cmd" files of Windows.
  const shell = process.platform === 'win32';
  // The shell splits its command line at spaces, so the path is put in quotes there. Without a
  // shell the quotes would become part of the file name.
  const { stdout, stderr } = spawnSync(shell ? `"${program}"` : program, args, {
    shell,
    timeout,
    encoding: 'utf8',
    stdio: ['ignore', 'pipe', 'pipe'],
    windowsHide: true,
  });
  // What was printed to stderr follows what went to stdout. The outputs can be null if the program
  // did not start, and blank lines drop out because an empty text becomes an empty list.
  return `${stdout ?? ''}\n${stderr ?? ''}`.split('\n').flatMap((line) => line.trim() || []);
}

/**
 * Relies on linesFrom having trimmed the lines, since the heading must match exactly. Help without
 * that heading gives an empty list.
 */
const commandLines = (help: string[]): string[] =>
  help.includes('Commands:') ? help.slice(help.indexOf('Commands:') + 1) : [];

/**
 * Keeps the order of placesOnPath, and callers start the first. `exists` is handed over without
 * its host, so it must work without `this`.
 */
const foundOnPath = (command: string, host: Host): string[] => placesOnPath(command, host).filter(host.exists);

function describeClaudeCode(host: Host): object {
  const paths = foundOnPath('claude', host);
  const [knownPath = ''] = knownPlaces('claude-code', host);
  const knownPathExists = host.exists(knownPath);
  if (paths.length === 0 && !knownPathExists) return { found: false, checked: ['PATH', knownPath] };
  // A place on PATH goes before the known one, which is used only when PATH has none.
  const program = paths[0] ?? knownPath;
  const [release = ''] = linesFrom(program, ['-v']);
  const help = linesFrom(program, ['--help']);
  // Takes the first word of a line if a space or the end follows it: 'mcp  Manage servers' gives
  // 'mcp', while 'update|upgrade' gives nothing because of the bar.
  const commands = commandLines(help).flatMap((line) => line.match(/^[a-z][a-z-]*(?=\s|$)/) ?? []);
  // A flag with a short form is looked for by its long one: '-p, --print' is cut to '--print'. The
  // help for auth is asked for only if that command was listed.
  return {
    found: true,
    paths,
    knownPath,
    knownPathExists,
    release,
    flags: FLAGS.filter((flag) => help.some((line) => line.includes(flag.replace(/^.*, /, '')))),
    commands,
    authCommands: commands.includes('auth') ? commandLines(linesFrom(program, ['auth', '--help'])) : [],
    bareLine: help.find((line) => line.includes('--bare')) ?? null,
  };
}

/** Wider than the health check's search: this is how a new place of the installer would be noticed. */
function desktopPlaces(host: Host): string[] {
  const local = host.env.LOCALAPPDATA;
  // The wider search needs the local data folder of Windows. On other systems, or without that
  // variable, the usual places have to do.
  if (host.platform !== 'win32' || !local) return knownPlaces('claude-desktop', host);
  const packages = host.list(join(local, 'Packages')).filter((name) => /^(Anthropic|Claude)/i.test(name));
  // The places are written with forward slashes and relative to the local folder; join makes full
  // paths of them with the separators of the system.
  return ['AnthropicClaude', 'Programs/claude', 'Programs/Claude', ...packages.map((name) => `Packages/${name}`)].map(
    (place) => join(local, place),
  );
}

function describeClaudeDesktop(host: Host): object {
  const checked = desktopPlaces(host);
  const foundAt = checked.filter(host.exists);
  return { found: foundAt.length > 0, foundAt, checked };
}

function describeGeminiCli(host: Host): object {
  const paths = foundOnPath('gemini', host);
  if (!paths[0]) return { found: false, checked: ['PATH'] };
  return { found: true, paths, release: linesFrom(paths[0], ['-v'], 10_000)[0] ?? '' };
}

async function describeLocalServer(): Promise<object> {
  const host = localHost();
  // A refused connection, no answer within three seconds or a reply that is not JSON all end in
  // the catch, so the census goes on and reports the reason.
  try {
    const response = await askLocalServer(`${host}/api/tags`, AbortSignal.timeout(3000));
    return { host, reachable: true, models: asList(asRecord(await response.json()).models).length };
  } catch (failure) {
    return { host, reachable: false, error: messageOf(failure) };
  }
}

export async function runAiAppsCensus(): Promise<number> {
  const host = realHost();
  const { os } = thisComputer(process.platform, process.arch, process.env);
  console.log(`AI APPS CENSUS · ${new Date().toISOString()} · ${os} · NO PROMPT IS SENT`);
  // The path to node_modules is relative, so that entry depends on the folder from which the run
  // is started.
  const report = {
    os,
    claudeCode: describeClaudeCode(host),
    claudeDesktop: describeClaudeDesktop(host),
    geminiCli: describeGeminiCli(host),
    ollama: { binaryOnPath: foundOnPath('ollama', host), server: await describeLocalServer() },
    agentSdkInstalled: existsSync('node_modules/@anthropic-ai/claude-agent-sdk'),
  };
  console.log(`AI_APPS_CENSUS ${JSON.stringify(report)}`);
  for (const [key, value] of Object.entries(report)) console.log(`  ${key.padEnd(22)} ${JSON.stringify(value)}`);
  // The census judges nothing, so finding no application is a normal result as well.
  return 0;
}
