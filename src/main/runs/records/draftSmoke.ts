/*
 * Saves, filters, overwrites and deletes drafts in a graph. The file name identifies a draft, so
 * saving the same name again updates it and must keep the time of its first creation.
 */
import { deleteDraft, getDraft, getDrafts, saveDraft } from '../../services/records/draftGraph';
import { CLOSINGS } from '../kit/closings';
import { withGraph } from '../kit/graph';
import { must, selfCheck } from '../kit/selfCheck';

export const runDraftSmoke = (): Promise<0 | 1> =>
  selfCheck({ name: 'DRAFT_SMOKE', lines: 'none', closing: CLOSINGS.summaryEitherWay }, ({ ok }) =>
    withGraph(async (graph) => {
      // Both times are empty, so whatever is read back later was filled in by the save.
      const rough = { version: 1, stage: 'rough', content: 'the opening', createdAt: '', updatedAt: '' };
      const first = { ...rough, filename: 'ch02-v1.md', episodeNumber: 2 };
      await saveDraft(graph, first);
      await saveDraft(graph, { ...rough, filename: 'ch03-v1.md', episodeNumber: 3 });

      must((await getDrafts(graph)).length === 2, 'getDrafts(all) count mismatch');
      const [ofChapter, ...others] = await getDrafts(graph, 2);
      const isOne = ofChapter?.episodeNumber === 2 && others.length === 0;
      must(isOne, 'getDrafts(byEpisode) failed (INT64 chapter bridge)');
      must(Boolean(ofChapter?.createdAt), 'createdAt not set on first save');

      // Still carries an empty createdAt and the old file name. The save has to keep the stored
      // time and not overwrite it with the blank one.
      await saveDraft(graph, { ...first, version: 2, content: 'the revised opening' });
      const again = await getDraft(graph, first.filename);
      must(again?.version === 2, 're-save version not updated');
      must(again?.createdAt === ofChapter?.createdAt, 'createdAt NOT preserved across re-save');
      must(Boolean(again?.updatedAt), 'updatedAt not refreshed');

      await deleteDraft(graph, first.filename);
      // Only the draft of episode 3 should be left.
      const remaining = (await getDrafts(graph)).length;
      ok('the counts are right', remaining === 1);
      return `remaining→${remaining}`;
    }),
  );
