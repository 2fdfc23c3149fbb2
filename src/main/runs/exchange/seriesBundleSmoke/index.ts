/*
 * Runs the bundle checks in sequence inside a temporary registry and resolves to the number that
 * the self-check harness returns. A single exported bundle is shared by the content and import
 * checks, so it is made first; the preview timing and the history check plant series of their own.
 */
import { statSync } from 'node:fs';
import { selfCheck } from '../../kit/selfCheck';
import { withTemporaryRegistry } from '../../kit/series';
import { checkContents, checkPreviewIsCheap, exportVarrick } from './export';
import { checkHistoryTravels } from './history';
import { checkImports } from './import';
import { checkOlderShapeOpens } from './olderShape';

/** One machine writes bundles and another, which has the registry, imports them; both live in one temporary folder. */
export const runSeriesBundleSmoke = (): Promise<number> =>
  selfCheck(
    { name: 'BUNDLE', banner: 'BUNDLE smoke — the corpus bundle, two machines (28-03)', numbered: true },
    (recorder) =>
      withTemporaryRegistry(async (root) => {
        console.log(`  temp root (NEVER the real userData): ${root}`);
        const sent = await exportVarrick(root);
        await checkContents(recorder, sent, root);
        await checkImports(recorder, sent, root);
        await checkPreviewIsCheap(recorder, root);
        // Not awaited because it is synchronous, and it takes no root because its database lives
        // in memory.
        checkOlderShapeOpens(recorder);
        await checkHistoryTravels(recorder, root);
        const { entries, tables } = sent.manifest;
        console.log(
          `  · bundle ${statSync(sent.file).size} bytes · ${entries.length} entries · ${tables.length} tables · planted -wal ${sent.walBytes} bytes`,
        );
      }),
  );
