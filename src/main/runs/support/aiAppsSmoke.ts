/*
 * Checks how AI applications are detected and how the health check words the result. The first
 * part uses made-up hosts for Windows, Linux and macOS, so its detection results do not depend on
 * what is installed here. It also reads source text for two rules that results alone can't show.
 * The second part builds the sentence from a made-up host and then asks for the real row, of which
 * only those things are checked that must hold on any computer.
 */
import { isDeepStrictEqual } from 'node:util';
import {
  type AiAppFinding,
  type AiAppId,
  APP_USE,
  aiAppsFound,
  detectAiApps,
  type Host,
  knownPlaces,
} from '../../services/support/aiApps';
import { HEALTH_CHECK_IDS, runHealthCheck } from '../../services/support/healthCheck';
import { withNeutralProviderEnv } from '../kit/gateEnvNeutral';
import { type Recorder, selfCheck } from '../kit/selfCheck';
import { findModule } from '../kit/sourceText';
import { FAILED_NUMBERS } from './closings';
import { PLANTED_ANTHROPIC } from './plantedSecrets';

const HOME = 'C:\\Users\\author';
const LOCAL = `${HOME}\\AppData\\Local`;
const ROAMING = `${HOME}\\AppData\\Roaming`;
/**
 * This folder and that of GEMINI_AT are both on the PATH of WINDOWS below. The two programs differ
 * in their endings, so the search has to try more than one from PATHEXT.
 */
const CLAUDE_AT = 'C:\\tools\\bin\\claude.exe';
const GEMINI_AT = `${ROAMING}\\tools\\gemini.cmd`;
/**
 * WINDOWS.exists does not know this path. It can get into the findings only by being passed to
 * detectAiApps, and check 5 rests on that.
 */
const OLLAMA_AT = `${LOCAL}\\Programs\\Ollama\\ollama.exe`;

const WINDOWS: Host = {
  platform: 'win32',
  home: HOME,
  env: {
    PATH: `C:\\Windows;C:\\tools\\bin;${ROAMING}\\tools`,
    PATHEXT: '.COM;.EXE;.BAT;.CMD',
    LOCALAPPDATA: LOCAL,
    APPDATA: ROAMING,
  },
  // Compares without regard to case, as Windows does: a name built with '.CMD' from PATHEXT still
  // matches gemini.cmd.
  exists: (path) => [CLAUDE_AT, GEMINI_AT].some((file) => file.toLowerCase() === path.toLowerCase()),
  // Answers for the Packages folder only, and with a foreign package next to the wanted one, so
  // that the prefix has to tell them apart.
  list: (folder) => (folder === `${LOCAL}\\Packages` ? ['Microsoft.Photos_8wekyb', 'Claude_pzs8sxrjxfjjc'] : []),
};
/**
 * A computer on which nothing exists. LINUX and MAC share it, so only their paths can differ in
 * the results.
 */
const NO_FILES = { exists: () => false, list: () => [] };
const LINUX: Host = { platform: 'linux', home: '/home/author', env: { PATH: '/usr/bin:/bin' }, ...NO_FILES };
const MAC: Host = { platform: 'darwin', home: '/Users/author', env: { PATH: '/usr/bin' }, ...NO_FILES };

/**
 * Gives undefined for an application without a finding. The checks read it with `?.`, so a lost
 * finding fails them and does not throw.
 */
const findingOf = (findings: AiAppFinding[], wanted: AiAppId) => findings.find(({ id }) => id === wanted);

function checkDetection({ ok }: Recorder): void {
  const windows = detectAiApps(WINDOWS, OLLAMA_AT);
  const bare = detectAiApps(LINUX, null);
  // In the same order as the expected paths, because the comparison goes by position.
  const onPath = [findingOf(windows, 'claude-code')?.at, findingOf(windows, 'gemini-cli')?.at];
  ok(
    '1. Windows: claude.exe on PATH is found at its path; PATHEXT finds gemini.cmd',
    isDeepStrictEqual(onPath, [CLAUDE_AT, GEMINI_AT]),
    onPath,
  );
  // The places are joined into one text for Claude Code, so their order counts too: PATH first,
  // then the two places under the home folder.
  ok(
    '2. a missing app is not found, with every place checked',
    bare.every(({ found, at }) => !found && at === null) &&
      findingOf(bare, 'claude-code')?.checked.join() ===
        'PATH (claude),/home/author/.local/bin/claude,/home/author/.claude/local/claude' &&
      findingOf(bare, 'gemini-cli')?.checked.includes('/usr/local/bin/gemini') === true,
    bare,
  );
  // Here the Store package is still the pattern 'Claude_*', because knownPlaces names places
  // without looking at the disk. For Linux no desktop app is expected, hence the empty list.
  const desktopPlaces = [WINDOWS, MAC, LINUX].map((host) => knownPlaces('claude-desktop', host));
  ok(
    "3. the known places are 76-01's and 80-01's (desktop app incl. the Store package; ~/.local/bin/claude)",
    isDeepStrictEqual(desktopPlaces, [
      [`${LOCAL}\\AnthropicClaude`, `${LOCAL}\\Programs\\claude`, `${LOCAL}\\Packages\\Claude_*`],
      ['/Applications/Claude.app', '/Users/author/Applications/Claude.app'],
      [],
    ]) &&
      knownPlaces('claude-code', WINDOWS)[0] === `${HOME}\\.local\\bin\\claude.exe` &&
      knownPlaces('claude-code', MAC)[0] === '/Users/author/.local/bin/claude',
    desktopPlaces,
  );
  // Now the pattern has to become the real folder name. `exists` denies this path, so the finding
  // can come only from what `list` answers.
  const fromStore = findingOf(windows, 'claude-desktop')?.at;
  ok(
    "4. the Claude app's Store package is found by its folder prefix",
    fromStore === `${LOCAL}\\Packages\\Claude_pzs8sxrjxfjjc`,
    String(fromStore),
  );
  ok(
    "5. Ollama is the ollama row's own finding, passed in (one lookup), and healthCheck passes it",
    findingOf(windows, 'ollama')?.at === OLLAMA_AT &&
      findModule('healthCheck').text.includes('detectAiApps(realHost(), ollamaInstalledAt())'),
    'detectAiApps(realHost(), ollamaInstalledAt()) not found in healthCheck, or the finding was not passed through',
  );
  // With the g flag, match gives all hits, or null if there are none, and null is what passes.
  // Names such as openExternal are caught as well, since they too would start something.
  const starters = findModule('aiApps').text.match(
    /\b(child_process|(spawn|exec|execFile)(Sync)?|fork|open[A-Z]\w+)\b/g,
  );
  ok(
    '6. aiApps starts no process (no process module, no spawn / exec / execFile / fork)',
    !starters,
    starters?.join(', '),
  );
}

async function checkRow({ ok }: Recorder): Promise<void> {
  // Leaves three applications to be found: Claude Code by this path, the Claude app through the
  // `list` taken over from WINDOWS, and Ollama because it is passed in. Only the Gemini CLI is
  // missing, so both halves of the sentence get tested.
  const withoutGemini = { ...WINDOWS, exists: (path: string) => path === CLAUDE_AT };
  const text = aiAppsFound(detectAiApps(withoutGemini, OLLAMA_AT));
  // The sentence on use must be there for each application but gemini-cli, and must begin with
  // 'Taleweft does not send work' for each but ollama. Both comparisons work in the two
  // directions, so a sentence too many fails as well.
  ok(
    '7. the row: found apps first, each with its Q-4 sentence; the three subscription apps say Taleweft does not send work; missing listed after',
    /^Claude Code is installed.*The Claude app is installed.*Ollama is installed.*Not found on this computer: The Gemini CLI\.$/.test(
      text,
    ) &&
      Object.entries(APP_USE).every(
        ([id, use]) =>
          text.includes(use) === (id !== 'gemini-cli') &&
          use.startsWith('Taleweft does not send work') === (id !== 'ollama'),
      ),
    text,
  );
  // This asks the real computer, so the text found may be anything but empty. The planted key is
  // set up around this call, which gives the search for it in the row something to find if the row
  // ever showed keys.
  const row = await runHealthCheck('ai-apps');
  ok(
    '8. the real ai-apps row: after models, labelled, info, and no key in it',
    HEALTH_CHECK_IDS.join().includes('models,ai-apps') &&
      row.label === 'AI apps on this computer' &&
      row.status === 'info' &&
      row.found !== '' &&
      !JSON.stringify(row).includes(PLANTED_ANTHROPIC),
    row,
  );
  console.log(`  (this machine: ${row.found})`);
}

export const runAiAppsSmoke = (): Promise<number> =>
  selfCheck({ name: 'AI_APPS', closing: FAILED_NUMBERS }, (recorder) => {
    checkDetection(recorder);
    // The promise is handed back so that selfCheck can wait for the row. Detection ran before
    // this, since it takes its environment from the made-up hosts and needs no neutral one.
    return withNeutralProviderEnv([{ provider: 'anthropic', key: PLANTED_ANTHROPIC }], () => checkRow(recorder));
  });
