/*
 * Plants log files with known secrets, an error line and a harmless line in a temporary folder,
 * builds support bundles from them and checks what the bundles say, hide and leave out. plantLogs
 * writes one set of logs and returns a Builder bound to that folder, with the clock and the system
 * facts fixed, so a check can rebuild with other options. checkSections and checkRedaction read
 * one shared bundle, while the clean, cap and scope checks build their own. checkSources builds
 * nothing: it reads module source as text, so it depends on exact spellings there. A result is
 * reported through the recorder's ok.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { SUPPORT_CC, SUPPORT_TO } from '../../../shared/support/makerAddresses';
import type { SupportBundle } from '../../../shared/types/app/support';
import { CHANNELS } from '../../../shared/types/ipc';
import {
  buildSupportBundle,
  redactSecrets,
  SUPPORT_MAX_BYTES,
  type SupportBundleOptions,
  type SystemFacts,
} from '../../services/support/supportBundle';
import { type Recorder, selfCheck } from '../kit/selfCheck';
import { withTemporaryFolder } from '../kit/series';
import { findModule } from '../kit/sourceText';
import { FAILURES_AT_END } from './closings';
import { PLANTED_ANTHROPIC, PLANTED_GOOGLE, PLANTED_TOKEN } from './plantedSecrets';

const NOW = new Date('2026-08-08T12:00:00Z');
/**
 * The user name in this path also stands in SYSTEM.dataRoot, so one search for the name covers
 * both the logs and the SYSTEM section.
 */
const PLANTED_HOME = 'C:\\Users\\mavrel\\Documents\\book.txt';
/**
 * Holds a timestamp and numbers but nothing secret. It shows that redaction leaves ordinary lines
 * whole, and it also serves as proof that a log's content reached the bundle.
 */
const INNOCENT = '[2026-08-08T11:00:05.100Z] DONE — 646 of 646 entries';
const RUN_LOG = 'promote-clean-marrowby-11111111-2222-3333-4444-555555555555.log';

/**
 * checkSections looks for these values in their printed form, so a change here needs a change
 * there: textScale 150 is sought as "150%" and 48 * 1024 ** 3 bytes as "48.0 GB".
 */
const SYSTEM: SystemFacts = {
  platform: 'win32',
  release: '10.0.26200',
  arch: 'x64',
  appVersion: '0.6.0',
  browserVersion: '31.0.0',
  engineVersion: '126.0.0',
  nodeVersion: '20.0.0',
  locale: 'en-GB',
  cpu: 'Intel(R) Core(TM) i9-9900K',
  cpuCount: 8,
  totalMemBytes: 48 * 1024 ** 3,
  freeMemBytes: 12 * 1024 ** 3,
  packaged: false,
  dataRoot: 'C:\\Users\\mavrel\\AppData\\Roaming\\taleweft-dev',
  dataRootIsDefault: false,
  textScale: 150,
  theme: 'light',
};
const APP = {
  provider: 'ollama',
  models: ['qwen2.5:7b', 'qwen2.5:7b-instruct'],
  localRunDevice: 'auto',
  activeSeries: 'clean-marrowby',
};
/**
 * The printed forms follow from division by 1024: 12,345,678 bytes give 11.8 MB and 566,000 bytes
 * give 553 KB. logFileCount is 47 although only two logs are planted, so the figure in the text
 * can only come from this injected value and not from a count of the folder.
 */
const STORAGE = { seriesCount: 3, seriesBytes: 12_345_678, logBytes: 566_000, logFileCount: 47 };

/**
 * The run log holds four things to redact, three secrets and one home path, and a single [ERROR]
 * line. checkRedaction and checkSections rely on exactly these amounts, so another planted secret
 * or error changes their expected counts.
 */
const PLANTED_LOGS = {
  [RUN_LOG]: [
    '[2026-08-08T11:00:00.000Z] START promote clean-marrowby',
    `[2026-08-08T11:00:01.000Z] using key ${PLANTED_ANTHROPIC}`,
    `[2026-08-08T11:00:02.000Z] google fallback ${PLANTED_GOOGLE}`,
    `[2026-08-08T11:00:03.000Z] authorization: Bearer ${PLANTED_TOKEN}`,
    `[2026-08-08T11:00:04.000Z] reading ${PLANTED_HOME}`,
    '[2026-08-08T11:00:05.000Z] [ERROR] SqliteError: CHECK constraint failed: ingestion_candidates',
    INNOCENT,
  ],
  'session-2026-08-08-4242.log': ['[2026-08-08T10:59:00.000Z] [INFO] [Main] Taleweft starting...', ''],
};

type Builder = (options?: Partial<SupportBundleOptions>) => SupportBundle;

/** Writes the logs into a new folder, and answers the way to reports of it. */
function plantLogs(logsDir: string, logs: Record<string, string[]>): Builder {
  // Without the recursive option this throws when the folder exists, so each set of logs needs a
  // folder name of its own under an existing parent.
  mkdirSync(logsDir);
  for (const [fileName, lines] of Object.entries(logs)) writeFileSync(join(logsDir, fileName), lines.join('\n'));
  // The caller's options are spread last and therefore win over the defaults, which is how
  // checkCap lowers maxBytes and checkScope narrows to one file.
  return (options) => buildSupportBundle({ logsDir, system: SYSTEM, now: () => NOW, ...options });
}

function checkSections({ ok }: Recorder, { text, summary, files, problemLines }: SupportBundle): void {
  ok('M1 1b the artefact must announce what it is on its first line', text.startsWith('TALEWEFT SUPPORT BUNDLE\n'));
  // Takes the names out of the "=== NAME ===" header lines and joins them with commas, so one
  // comparison covers presence, order and extra sections. With no header at all the match is null,
  // sections is undefined and the check fails without throwing.
  const sections = text.match(/(?<=^=== ).*(?= ===$)/gm)?.join();
  ok(
    `M1 1c every section must be there, what went wrong first — got ${sections}`,
    sections === 'WHAT WENT WRONG,SYSTEM,APP,STORAGE,FILES,LOGS',
  );
  for (const fact of ['10.0.26200', '0.6.0', '150%', 'light', '3 (11.8 MB)', '47 files (553 KB)']) {
    ok(`M1 1f the sections must carry the injected facts: ${fact}`, text.includes(fact));
  }
  // Two logs are planted and both fit, so two rows with "included" are expected. Joining the
  // dispositions checks their number and their value together.
  ok(
    `M1 1h every file on disk needs a manifest row — got ${files.length}`,
    files.map(({ disposition }) => disposition).join() === 'included,included',
  );
  ok(
    'M1 1k the summary must be shorter than the artefact — otherwise it is not a summary',
    summary.length < text.length,
  );
  const told = [
    '10.0.26200',
    '48.0 GB',
    '8 cores',
    'ollama',
    'qwen2.5:7b',
    'series clean-marrowby',
    'CHECK constraint',
  ];
  for (const fact of told) ok(`M7 1m the body must do without the file, and carry: ${fact}`, summary.includes(fact));
  // The only [ERROR] line is the sixth of seven in the run log, so an extraction that simply took
  // the head of the file would be caught here.
  ok(
    'M7 1t the extracted lines must be the ERROR lines, not the first lines of the file',
    problemLines.length === 1 && problemLines.join().includes('CHECK constraint failed'),
  );
  // Encoding makes text longer: a space becomes three characters and a long dash nine. The limit
  // is therefore measured on the encoded summary and not on summary.length.
  const { length } = encodeURIComponent(summary);
  ok(`M7 1w the ENCODED body must stay within reach of a mailto URL — got ${length} chars`, length < 4000);
  ok(
    'M8 9a the SYSTEM section must name the data root with the NAME redacted and the TAIL intact',
    text.includes('~\\AppData\\Roaming\\taleweft-dev'),
  );
  ok('M8 9b a data root that is not the expected one must be MARKED', text.includes('NOT the usual data root'));
}

/**
 * Covers the empty case with a log that has no error line: the list must be empty, and the summary
 * must still contain a sentence about it.
 */
function checkCleanRun({ ok }: Recorder, folder: string): void {
  const { problemLines, summary } = plantLogs(join(folder, 'clean-probe'), {
    'promote-quiet-99999999-8888-7777-6666-555555555555.log': [
      '[2026-08-08T09:00:00.000Z] START promote quiet',
      INNOCENT,
    ],
  })();
  ok(`M7 1u a clean run must report NO problem lines — got ${JSON.stringify(problemLines)}`, problemLines.length === 0);
  ok('M7 1v and it must SAY nothing was found, rather than going quiet', summary.includes('no error lines found'));
}

function checkRedaction({ ok }: Recorder, { text, summary, redactionCount }: SupportBundle): void {
  // Each entry pairs the text that must vanish with the line that must remain. For the home path
  // the first is the bare user name, because the tail of the path is meant to survive.
  const secrets = {
    '2a an Anthropic key': [PLANTED_ANTHROPIC, 'using key [REDACTED anthropic-key]'],
    '2b a Google key': [PLANTED_GOOGLE, 'google fallback [REDACTED google-key]'],
    '2c a bearer token': [PLANTED_TOKEN, 'authorization: Bearer [REDACTED bearer-token]'],
    '2d a user home path': ['mavrel', 'reading ~\\Documents\\book.txt'],
  } as const;
  for (const [what, [secret, line]] of Object.entries(secrets)) {
    // Text and summary are searched together, so a secret that is removed from one but left in the
    // other still fails.
    ok(`M2 ${what} must not survive into the bundle`, !(text + summary).includes(secret));
    ok(`M2 ${what} must leave its line, marked where it stood`, text.includes(line));
  }
  // Five is the four items of the run log plus the home path in SYSTEM.dataRoot. The space after
  // the 5 in the searched text keeps a figure such as 52 from matching.
  ok(
    `M2 2g the header must report how many redactions happened — got ${redactionCount}`,
    redactionCount === 5 && text.includes('redactions    5 '),
  );
  // One key and one home path in a single string, hence the expected count of 2.
  const direct = redactSecrets(`key=${PLANTED_ANTHROPIC} path=${PLANTED_HOME}`);
  ok('M2 2h redactSecrets must remove a key when called directly', !direct.text.includes(PLANTED_ANTHROPIC));
  ok(`M2 2i redactSecrets must COUNT what it removed — got ${direct.count}`, direct.count === 2);
  const innocent = redactSecrets(INNOCENT);
  ok('M2 2j redactSecrets must leave an innocent line alone', innocent.count === 0 && innocent.text === INNOCENT);
}

/**
 * Uses one set of four equal logs under three caps: 8000 bytes, the default, and 300 bytes. The
 * first makes the builder choose between files, the second leaves room for all of them, and the
 * third does not even hold the facts.
 */
function checkCap({ ok }: Recorder, folder: string): void {
  // A line has 67 to 69 characters, so a log of 200 lines comes to 13,889 bytes with its line
  // breaks. One log alone exceeds the 8000 cap, while all four, about 55 KB, stay far below 2 MB.
  const lines = Array.from({ length: 200 }, (_, number) => `line ${number} ${'x'.repeat(60)}`);
  const logs = [0, 1, 2, 3].map((at) => [`ingest-big-${at}-aaaaaaaa-bbbb-cccc-dddd-eeeeeeeeeeee.log`, lines]);
  const build = plantLogs(join(folder, 'cap-probe'), Object.fromEntries(logs));
  const { bytes, text, files } = build({ maxBytes: 8000 });
  // The text is measured again in bytes, because a character outside ASCII takes more than one and
  // text.length would come out too low.
  ok(`M3 3b the bundle must land at or under the cap — got ${bytes} against 8000`, Buffer.byteLength(text) <= 8000);
  ok(
    'M3 3c an elision must be MARKED in the text, with how much it dropped, between the first line and the last',
    /line 0 x[\s\S]*\d+ bytes \/ \d+ lines elided[\s\S]*line 199 x/.test(text),
  );
  ok(
    'M3 3e every file must still be listed in the manifest even when the cap excluded it',
    files.map(({ disposition }) => disposition).join() === 'elided,excluded,excluded,excluded' &&
      files.every(({ fileName }) => text.includes(fileName)),
  );
  // The first file is skipped because it is the elided one and does carry some bytes.
  ok(
    'M3 3g an excluded file must carry zero bytes',
    files.slice(1).every(({ carriedBytes }) => carriedBytes === 0),
  );
  // Called without maxBytes, so the default cap applies. The size must pass 8000, which shows that
  // the smaller cap was what caused the cuts above.
  const whole = build();
  ok(
    'M3 3i under the real cap nothing should be elided',
    whole.bytes > 8000 && whole.files.every(({ disposition }) => disposition === 'included'),
  );
  const tiny = build({ maxBytes: 300 });
  ok(
    'M3 3j a cap without room for the facts must cut them, and say so',
    tiny.bytes <= 300 && tiny.text.includes('truncated'),
  );
  ok(`8a the shipped cap must be 2 MB — got ${SUPPORT_MAX_BYTES}`, SUPPORT_MAX_BYTES === 2_097_152);
}

function checkScope({ ok }: Recorder, folder: string, build: Builder): void {
  // Lies in the parent of the logs folder, so '../' really leads to an existing file. A missing
  // target would let the check succeed without proving anything.
  const canary = join(folder, 'canary-outside-logs.txt');
  writeFileSync(canary, `SUPPORT-CANARY-${process.pid}`);
  // Covers both separators, an absolute path and a name with a subfolder. The comparison below
  // uses the canary's content and not its name.
  for (const onlyFileName of ['../canary-outside-logs.txt', '..\\canary-outside-logs.txt', canary, 'sub/dir.log']) {
    const { text, files } = build({ onlyFileName });
    ok(
      `M5 5a a name that escapes the logs directory must read NOTHING: ${JSON.stringify(onlyFileName)}`,
      files.length === 0 && !text.includes(readFileSync(canary, 'utf8')),
    );
  }
  const { text, files } = build({ onlyFileName: RUN_LOG });
  ok(`M5 5b a legitimate single-file scope must still work — got ${files.length} files`, files.length === 1);
  ok("M5 5c the scoped bundle must carry that run's content — this is the LastRunCard route", text.includes(INNOCENT));
  ok(
    'M5 5d the scoped route is redacted too — a second door is a second way to leak',
    !text.includes(PLANTED_ANTHROPIC),
  );
}

function checkSources({ ok }: Recorder): void {
  const builder = findModule('supportBundle').text;
  // The next two checks succeed when a pattern is absent, and they would also do so on empty or
  // wrong text. This one first shows that the right source was found.
  ok('M4 4c sanity: the scan found the function it is auditing', builder.includes('function buildSupportBundle('));
  ok(
    'M4 4d the builder must not import the desktop layer — it must take its paths, not resolve them',
    !/\/desktop|\/installation|node:os/.test(builder),
  );
  ok('M4 4e the builder must not open a database — storage facts are injected', !/\/db\/|censusApp/.test(builder));

  const handlers = findModule('ipc-handlers').text;
  const dialog = findModule('SupportReportDialog').text;
  for (const verb of ['preview', 'save', 'mail'] as const) {
    ok(`M6 6b the main process must register support:${verb}`, handlers.includes(`handle('support:${verb}'`));
    // A channel counts as exposed here when its declared options have no "page" entry.
    ok(`M6 6c the preload bridge must expose support:${verb}`, !('page' in CHANNELS[`support:${verb}`].options));
    ok(`M6 6k the support dialog must actually call support.${verb}`, dialog.includes(`support.${verb}(`));
  }
  // Compares the first positions in the source text, not the order at run time. indexOf gives -1
  // for a missing name, which would satisfy the comparison, so the loop above must have required
  // support.preview first.
  ok(
    'M6 6l the preview must be reached before the save — otherwise the confirm step is decoration',
    dialog.indexOf('support.preview') < dialog.indexOf('support.save'),
  );
  const settings = findModule('SupportSection').text;
  const lastRun = findModule('LastRunCard').text;
  ok(
    'M6 6g Settings must offer the support route',
    findModule('SettingsPage').text.includes('<SupportSection') && settings.includes('<SupportReportDialog'),
  );
  ok('M6 6h LastRunCard must offer a route too', lastRun.includes('<SupportReportDialog'));
  ok('M6 6i logs.list/logs.read must have a renderer caller', /logs\.(list|read)\(/.test(settings + lastRun));

  const mailboxes = [SUPPORT_TO, SUPPORT_CC];
  ok(
    '7a both mailboxes must be real addresses',
    mailboxes.every((address) => address.includes('@')),
  );
  ok("7c the maker's own mailbox must be the To:, not the Cc:", SUPPORT_TO.startsWith('support@'));
  // The address literals may stand in none of these three sources, so a changed address needs an
  // edit only where the constants are defined.
  const users = handlers + dialog + findModule('supportReport').text;
  ok(
    '7d mail and dialog must import the addresses, not restate them',
    !mailboxes.some((address) => users.includes(address)),
  );
}

export const runSupportSmoke = (): Promise<number> =>
  selfCheck({ name: 'SUPPORT', lines: 'none', closing: FAILURES_AT_END }, (recorder) =>
    withTemporaryFolder((folder) => {
      const build = plantLogs(join(folder, 'logs'), PLANTED_LOGS);
      // Only this build gets the app and storage facts; the other checks do without them. The same
      // result then goes to both checkSections and checkRedaction.
      const bundle = build({ app: APP, storage: STORAGE });
      checkSections(recorder, bundle);
      checkCleanRun(recorder, folder);
      checkRedaction(recorder, bundle);
      checkCap(recorder, folder);
      checkScope(recorder, folder, build);
      checkSources(recorder);
      return 'sections named, secrets redacted and counted, cap crossed and marked, builder pure, path escape refused against a live canary, doors registered and CALLED from the renderer';
    }),
  );
