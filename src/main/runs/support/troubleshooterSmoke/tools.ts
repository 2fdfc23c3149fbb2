/*
 * Reads the standalone troubleshooting scripts as text and checks what they would run, how their
 * files are encoded and whether bash can parse them. TOOLS is the single list of scripts, and a
 * tool's kind decides which comment syntax applies to it. codeLines drops comment lines and
 * executed drops quoted text, so that a command which is merely shown to the user is not taken for
 * one that runs. None of the scripts is started here.
 */
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { LINUX_KEYRING_FIX } from '../../../services/support/healthCheck/fixes';
import type { Recorder } from '../../kit/selfCheck';

interface Tool {
  folder: string;
  file: string;
  kind: 'cmd' | 'ps1' | 'shell';
}

export const TOOLS = {
  winCmd: { folder: 'windows', file: 'Troubleshoot Taleweft.cmd', kind: 'cmd' },
  winPs1: { folder: 'windows', file: 'troubleshoot.ps1', kind: 'ps1' },
  mac: { folder: 'macos', file: 'Troubleshoot Taleweft.command', kind: 'shell' },
  linux: { folder: 'linux', file: 'troubleshoot-taleweft.sh', kind: 'shell' },
} satisfies Record<string, Tool>;

const SHELL_TOOLS = [TOOLS.mac, TOOLS.linux];

/**
 * Resolved from the working directory, so the run has to start at the root of the checkout.
 */
export const pathOf = ({ folder, file }: Tool): string => resolve('troubleshooter', folder, file);

/**
 * A word counts only after a line start, a space or a shell separator and before a space or the
 * line end: `rm x` matches, `confirm x` does not. dpkg and xattr are caught only with options that
 * change something. Case is ignored because PowerShell ignores it too.
 */
const ONLY_PRINTED =
  /(^|[;&|({\s])(sudo|apt|apt-get|dpkg\s+-i|brew|chmod|rm|curl|wget|Invoke-WebRequest|Invoke-RestMethod|Remove-Item|Set-ItemProperty)(\s|$)|xattr\s+-[dwc]/i;

/**
 * Trimming also removes the CR of the Windows files. A shebang starts with # and is dropped along
 * with the comments.
 */
const codeLines = (tool: Tool): string[] =>
  readFileSync(pathOf(tool), 'utf8')
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line !== '' && !(tool.kind === 'cmd' ? /^(rem\b|::)/i : /^#/).test(line));

/** What of a line would run: not its quoted texts, and not a comment behind it. */
function executed(line: string, { kind }: Tool): string {
  // Double quotes go first, so an apostrophe inside them is not taken for an opening quote. For
  // example `say "sudo apt install x" # rm later` becomes `say "" # rm later` and then `say ""`,
  // which matches nothing.
  const unquoted = line.replace(/"(\\.|[^"\\])*"/g, '""').replace(/'[^']*'/g, "''");
  // In a cmd file # starts no comment. Elsewhere a space must stand before it, so `$#` stays.
  return kind === 'cmd' ? unquoted : unquoted.replace(/\s#.*/, '');
}

function windowsFormProblems(tool: Tool): string[] {
  // latin1 maps each byte to one character, so any byte above 0x7f shows up in the ASCII test
  // below, a byte order mark included.
  const text = readFileSync(pathOf(tool), 'latin1');
  // Every CRLF also counts as an LF, so equal counts mean that no bare LF exists: 39 against 40
  // reveals one. A count of zero is refused as well.
  const [crlf, lf] = ['\r\n', '\n'].map((end) => text.split(end).length - 1);
  return [
    ...(crlf && crlf === lf ? [] : [`${tool.file} is not CRLF (crlf=${crlf} lf=${lf})`]),
    ...(/[\x80-\xff]/.test(text) ? [`${tool.file} is not ASCII`] : []),
  ];
}

/**
 * One CR is enough to refuse a file, since on the shebang line it would become part of the
 * interpreter's name. The shebang must be the very first text for the system to honour it.
 */
function shellFormProblems(tool: Tool): string[] {
  const text = readFileSync(pathOf(tool), 'utf8');
  return [
    ...(text.includes('\r') ? [`${tool.file} has CR`] : []),
    ...(text.startsWith('#!') ? [] : [`${tool.file} has no shebang`]),
  ];
}

export function checkToolTexts({ ok }: Recorder): void {
  const linux = codeLines(TOOLS.linux).join('\n');
  // Searched with the quotes around it and in code lines only, so a copy in a comment does not
  // count.
  const missing = [LINUX_KEYRING_FIX.say, ...(LINUX_KEYRING_FIX.commands ?? [])].filter(
    (text) => !linux.includes(`"${text}"`),
  );
  ok(
    '3. the Linux tool prints LINUX_KEYRING_FIX (the sentence and both commands) verbatim, as quoted strings in code',
    missing.length === 0,
    `not found verbatim: ${missing.map((text) => text.slice(0, 60)).join(' | ')}`,
  );
  const running = Object.values(TOOLS).flatMap((tool) =>
    codeLines(tool)
      .map((line) => executed(line, tool))
      .filter((line) => ONLY_PRINTED.test(line))
      .map((line) => `${tool.file}: ${line.slice(0, 80)}`),
  );
  ok(
    '4. ★ no tool RUNS an installer, a permission change, a delete or a download (it only prints them)',
    running.length === 0,
    running.join(' | '),
  );
  const problems = [
    ...[TOOLS.winCmd, TOOLS.winPs1].flatMap(windowsFormProblems),
    ...SHELL_TOOLS.flatMap(shellFormProblems),
  ];
  ok(
    '5. the Windows files are CRLF + ASCII; the macOS and Linux tools are LF with a shebang',
    problems.length === 0,
    problems.join('; '),
  );
}

const BASHES =
  process.platform === 'win32'
    ? ['C:\\Program Files\\Git\\bin\\bash.exe', 'C:\\Program Files (x86)\\Git\\bin\\bash.exe']
    : ['/bin/bash'];

export function checkShellSyntax({ ok }: Recorder): void {
  const bash = BASHES.find(existsSync);
  // A machine without bash gets a printed note and no result, so a skipped check cannot look like
  // a success.
  if (!bash) {
    console.log('  · 6. bash -n NOT RUN: no bash on this machine (counted as nothing, not as a pass)');
    return;
  }
  const refused = SHELL_TOOLS.flatMap((tool) => {
    // With -n bash reads the script and reports syntax errors but executes nothing.
    const { status, stderr } = spawnSync(bash, ['-n', pathOf(tool)], { encoding: 'utf8' });
    return status === 0 ? [] : [`${tool.file}: ${stderr.trim().slice(0, 120)}`];
  });
  ok(`6. bash -n parses both shell tools (${bash})`, refused.length === 0, refused.join(' | '));
}
