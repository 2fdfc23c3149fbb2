import type { Recorder } from '../../../kit/selfCheck';
import { findModule, hasSourceTree, listSourceFiles, standsOnlyInComments } from '../../../kit/sourceText';

/** The modules that the answer passes on its way to the author, and what each must hold. */
export const REACH_TARGETS = [
  {
    label: 'the IPC channel is registered in main',
    modules: ['ipc-handlers'],
    pattern: /handle\(\s*'bible:factIngestProvenance'/,
  },
  {
    // The bridge is made from the contract: a row without options is a method of the page under its own name.
    label: 'the page bridge exposes it to the page',
    modules: ['ipc/citations'],
    pattern: /'bible:factIngestProvenance':\s*channel<.*>\(\)\(\),/,
  },
  {
    label: 'a renderer SURFACE consumes the shared resolver',
    modules: ['FactProvenancePanel'],
    pattern: /resolveFactAttribution\(/,
  },
  {
    label: 'and so does /ratify (the `queue-too` ruling, 2026-08-21)',
    modules: ['RatificationQueuePage', 'QueueRows'],
    pattern: /<QueueRow\s[\s\S]*<ReadingChips\s/,
  },
];

/** Stands in a comment of the handlers, and nowhere in their code. */
const COMMENT_ONLY = 'none reads one with claims missing';

/** A module that isn't there fails its own assertions, and the run goes on. */
function readModule(name: string): { files: string[]; text: string } {
  const exists = hasSourceTree() && listSourceFiles().some((file) => `/${file}`.includes(`/${name}`));
  return exists ? findModule(name) : { files: [], text: '' };
}

export function checkReach({ ok }: Recorder): void {
  let found = 0;
  for (const { label, modules, pattern } of REACH_TARGETS) {
    const sources = modules.map(readModule);
    const isFound = sources.every(({ files }) => files.length > 0);
    const text = sources.map((source) => source.text).join('');
    if (isFound) found += 1;
    ok(`17g. reach source is readable — ${label}`, isFound);
    ok(`17h. …and is non-empty (${text.length} bytes) — ${label}`, text.length > 1000, text.length);
    ok(`17i. ★★ REACH — ${label}`, pattern.test(text), `no match for ${pattern}`);
  }
  const targets = REACH_TARGETS.length;
  ok(
    `17j. ★ the reach scan found all ${targets} of its target files (${found})`,
    found === targets,
    `${found}/${targets}`,
  );

  ok(
    '17k. ★ the comment stripper really fired (a comment-only phrase is gone from the scanned text)',
    standsOnlyInComments(readModule('ipc-handlers').files, COMMENT_ONLY),
  );
}
