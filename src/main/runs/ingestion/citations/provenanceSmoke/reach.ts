import type { Recorder } from '../../../kit/selfCheck';
import { findModule, hasSourceTree } from '../../../kit/sourceText';

/** The modules that the answer passes on its way to the author, and what each must hold. */
export const REACH_TARGETS = [
  {
    label: 'the IPC channel is registered in main',
    module: 'ipc-handlers',
    pattern: /handle\(\s*'bible:factIngestProvenance'/,
  },
  {
    // The bridge is made from the contract: a row without options is a method of the page under its own name.
    label: 'the page bridge exposes it to the page',
    module: 'ipc/citations',
    pattern: /'bible:factIngestProvenance':\s*channel<.*>\(\)\(\),/,
  },
  {
    label: 'a renderer SURFACE consumes the shared resolver',
    module: 'FactProvenancePanel',
    pattern: /resolveFactAttribution\(/,
  },
];

export function checkReach({ ok }: Recorder): void {
  for (const { label, module, pattern } of REACH_TARGETS) {
    const text = hasSourceTree() ? findModule(module).text : '';
    ok(`17g. reach source is readable — ${label}`, text !== '');
    ok(`17h. …and is non-empty (${text.length} bytes) — ${label}`, text.length > 1000, text.length);
    ok(`17i. ★★ REACH — ${label}`, pattern.test(text), `no match for ${pattern}`);
  }
}
