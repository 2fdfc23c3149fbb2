import { listEvents } from '../../src/main/db/queries/timeline/storyEvents';
import { withGraph } from '../../src/main/runs/kit/graph';
import { mintOnTimeline, undoMintOnTimeline } from '../../src/main/services/audits/convergenceMint';
import { assembleGatherCatalog, assembleScenesFor } from '../../src/main/services/audits/gatherCatalog';
import { deriveTimeline } from '../../src/main/services/timeline/deriveTimeline';
import type { StoryEvent } from '../../src/shared/types/timeline/timeline';
import { show } from '../kit/figures';
import { withLongWorld } from '../kit/longWorld';
import { medianMs, showLongWork } from '../kit/timing';

/** Pins and convergences in a long series. */
export const measure = (): Promise<void> =>
  withLongWorld(async () => {
    deriveTimeline();
    const { id, participants } = listEvents().find((event) => event.participants.length > 2) as StoryEvent;
    const name = participants.find(({ entityKind }) => entityKind === 'character')?.entityRef ?? '';
    show('the gather catalogue', await medianMs(5, assembleGatherCatalog));
    show("a character's scenes", await medianMs(5, () => assembleScenesFor('character', name)));
    await withGraph(async (graph) => {
      let mintId = '';
      await showLongWork(
        `a mint of ${participants.length} participants`,
        async () => {
          ({ mintId } = await mintOnTimeline(graph, id, {}));
        },
        'it is one act, and its History compares all records with how they were before',
      );
      await showLongWork('its undo, without the rebuild', () => undoMintOnTimeline(mintId));
    });
  });
