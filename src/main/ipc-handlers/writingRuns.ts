import { join } from 'node:path';
import { showInFolder } from '../../../desktop';
import { failureMessage } from '../services/app/failureMessage';
import { prepareScene } from '../services/writing/runs/sceneRequest';
import { makeChapterFromGeneration } from '../services/writing/runs/writingRunIngest';
import { listWritingRuns, readWritingGeneration, resolveRunRoot } from '../services/writing/runs/writingRuns';
import { getHandlerContext, handle, pushToPage } from './frame';

/** What speaks to a provider brings its client along, which start-up shouldn't wait for. */
const generating = () => import('../services/writing/runs/generateScene');
const runDoors = () => import('./runDoors');

export const runRoot = () => resolveRunRoot(getHandlerContext().userDataFolder);

export function registerWritingRunChannels(): void {
  handle('writing:generate', async (chapterId, arrangementId, options, instruction, retryWith) => {
    const scene = prepareScene(chapterId, arrangementId, options, instruction);
    if (!scene.ok) return scene;
    const asks = (await runDoors()).windowAsks(getHandlerContext().window);
    const onSent = () => pushToPage('writing:sceneSent', scene.site.seriesId ?? '');
    return (await generating()).generateScene(scene, { root: runRoot().root, asks, onSent, retryWith });
  });
  handle('writingRuns:list', () => {
    const { root, source } = runRoot();
    return { ...listWritingRuns(root), source };
  });
  handle('writingRuns:read', (runId, callIndex) => readWritingGeneration(runRoot().root, runId, callIndex));
  handle('writingRuns:reveal', async (runId, callIndex) => {
    const { root } = runRoot();
    const { file, missing } = readWritingGeneration(root, runId, callIndex);
    if (missing !== null) return { ok: false, why: missing };
    try {
      await showInFolder(join(root, runId, file ?? ''));
      return { ok: true };
    } catch (failure) {
      return { ok: false, why: failureMessage(failure) };
    }
  });
  handle('writing:makeChapterFromGeneration', (runId, callIndex) => {
    const result = makeChapterFromGeneration({ root: runRoot().root, runId, callIndex });
    const successWord = result.ok && result.alreadyPromoted ? 'already a chapter' : 'made';
    const [outcome, detail] = result.ok ? [successWord, result.chapterId] : ['refused', result.why];
    console.log(`[writing:makeChapterFromGeneration] ${outcome} run=${runId}#${callIndex} — ${detail}`);
    return result;
  });
}
