/*
 * Judges the built application from its files and its window's preferences, without opening a
 * page. `readShipped` loads the text files into a record once, and each check takes the whole
 * `Build` and answers with a `Verdict`, so the same checks can also run on a build that was
 * changed in memory. A broken rule gives a failed verdict, but a missing page or script throws,
 * since there is nothing to judge. `judgeBuild` leaves out 5 and 6 because index.ts gives those
 * numbers to its walks.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join, sep } from 'node:path';
import type { EffectivePreferences } from '../../../../../desktop';
import { cspString, PACKAGED_CSP } from '../../../../shared/app/csp';
import { stripComments } from '../../kit/gateSource';
import { builtPath } from '../builtPage';

export interface Verdict {
  passes: boolean;
  /**
   * Printed after a pass too, so each check words both outcomes.
   */
  detail: string;
}

/** What the checks look at, and what a mutation changes one thing of. */
export interface Build {
  /** The text of every page, script, style sheet and data file, by its path below `out`. */
  shipped: Record<string, string>;
  window: EffectivePreferences;
}

/**
 * Both paths are keys of `shipped`, so they use forward slashes on every platform.
 */
export const ENTRY_PAGE = 'renderer/index.html';
export const BRIDGE_SCRIPT = 'preload/index.js';
const PLATFORM_MODULE = 'desktop-bridge';

/**
 * The quotes are captured and matched again at the end, because a policy in double quotes holds
 * single ones, as in `'none'`. That makes the policy itself group 3. `matchAll` throws on a
 * pattern without the `g` flag, and `s` lets a policy run over several lines.
 */
export const CSP_META = /<meta\s+http-equiv=(["'])Content-Security-Policy\1\s+content=(["'])(.*?)\2\s*\/?>/gis;
/**
 * Group 2 is the module's name, for `require('x')` and `import('x')` alike.
 */
const MODULE_LOAD = /\b(?:require|import)\s*\(\s*(["'`])(.+?)\1/g;

export function readShipped(): Build['shipped'] {
  // `readdirSync` gives paths relative to the folder that it reads, so `part` goes back in front.
  // The filter then drops images, fonts and plain folders, which couldn't be read as text.
  const paths = ['renderer', 'preload']
    .flatMap((part) => readdirSync(builtPath(part), { recursive: true, encoding: 'utf8' }).map((at) => join(part, at)))
    .filter((path) => /\.(html|[cm]?js|css|json)$/i.test(path));
  // On Windows `join` writes backslashes, and without the replacement `ENTRY_PAGE` and
  // `BRIDGE_SCRIPT` would match no key.
  return Object.fromEntries(paths.map((path) => [path.replaceAll(sep, '/'), readFileSync(builtPath(path), 'utf8')]));
}

/**
 * Only a missing file throws; an empty one is returned as it is and left to the checks.
 */
export function textOf({ shipped }: Build, path: string): string {
  const text = shipped[path];
  if (text === undefined) throw new Error(`out/${path} is missing. Build the application first.`);
  return text;
}

const policiesOf = (build: Build): string[] =>
  Array.from(textOf(build, ENTRY_PAGE).matchAll(CSP_META), (meta) => meta[3] ?? '');

/**
 * From `script-src 'self'; object-src 'none'`, asking for `object-src` gives `["'none'"]`. A
 * directive that is absent gives an empty list, and of two with the same name the first counts, as
 * it does in a browser.
 */
function sourcesIn(policy: string, directive: string): string[] {
  // Without the trim, the space after a semicolon would put an empty piece where the directive's
  // name belongs.
  const pieces = policy.split(';').map((piece) => piece.trim().split(/\s+/));
  return pieces.find(([name]) => name === directive)?.slice(1) ?? [];
}

/**
 * The text has to equal the packaged policy character for character, so a different order of
 * directives fails as well. A second meta fails whatever it says.
 */
function carriesPackagedPolicy(build: Build): Verdict {
  const policies = policiesOf(build);
  if (policies.length !== 1) return { passes: false, detail: `${policies.length} CSP metas` };
  const passes = policies[0] === cspString(PACKAGED_CSP);
  return { passes, detail: passes ? 'one meta, the packaged policy' : `one meta, a DIFFERENT policy: ${policies[0]}` };
}

/**
 * Each line yields either a sentence or `false`, and the filter keeps the sentences. The policy
 * `script-src 'self' 'unsafe-inline'` gives two problems: the unsafe source, and the `object-src`
 * that isn't there.
 */
function problemsOf(policy: string): string[] {
  const scripts = sourcesIn(policy, 'script-src').join(' ');
  return [
    /'unsafe-(inline|eval)'/i.test(scripts) && `script-src ${scripts}`,
    /localhost|ws:|http:/i.test(policy) && 'names localhost / ws: / http:',
    sourcesIn(policy, 'object-src').join(' ') !== "'none'" && "object-src is not 'none'",
  ].filter((problem) => problem !== false);
}

function locksScripts(build: Build): Verdict {
  const policies = policiesOf(build);
  // Without this case a page with no policy would pass, since an empty list of policies has no
  // problems.
  if (policies.length === 0) return { passes: false, detail: 'no policy to check' };
  const problems = policies.flatMap(problemsOf);
  return { passes: problems.length === 0, detail: problems.join(' · ') || 'scripts locked, nothing local or remote' };
}

/**
 * Searches every shipped text and not just the entry page, and either mark is enough to fail. M2
 * counts on the socket address, which its relaxed page contains.
 */
function shipsNoRelaxation({ shipped }: Build): Verdict {
  const files = Object.entries(shipped);
  const naming = files.filter(([, text]) => /DEV_ONLY_RELAXED_CSP|ws:\/\/localhost/.test(text)).map(([path]) => path);
  if (naming.length > 0) return { passes: false, detail: `the switch or its socket appears in ${naming.join(', ')}` };
  return { passes: true, detail: `${files.length} renderer/preload files, none names the switch` };
}

const shutsPageIn = ({ window: { sandbox, contextIsolation, nodeIntegration } }: Build): Verdict => ({
  passes: sandbox && contextIsolation && !nodeIntegration,
  detail: `sandbox ${sandbox} · contextIsolation ${contextIsolation} · nodeIntegration ${nodeIntegration}`,
});

function bridgeLoadsPlatformAlone(build: Build): Verdict {
  // Comments go first, so that a `require` that is only mentioned in one doesn't count as a load.
  const loads = stripComments(textOf(build, BRIDGE_SCRIPT)).matchAll(MODULE_LOAD);
  const names = [...new Set(Array.from(loads, (load) => load[2]))];
  const others = names.filter((name) => name !== PLATFORM_MODULE);
  if (others.length > 0) return { passes: false, detail: `also requires ${JSON.stringify(others)}` };
  // Only the platform module can be left here, so the one way to fail is a script that loads
  // nothing.
  return { passes: names.length === 1, detail: `requires ${JSON.stringify(names)}` };
}

/** By the numbers that they are printed under. */
export const judgeBuild = (build: Build) => ({
  1: carriesPackagedPolicy(build),
  2: locksScripts(build),
  3: shipsNoRelaxation(build),
  4: shutsPageIn(build),
  7: bridgeLoadsPlatformAlone(build),
});
