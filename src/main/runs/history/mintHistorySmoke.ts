import { listFactsForSubject } from '../../db/queries/facts/bibleFacts';
import { listFactHistory } from '../../db/queries/facts/factHistoryEntries';
import { listRecordSaves } from '../../db/queries/history/recordSaves';
import { countRowsOf } from '../../db/queries/identity/tableRows';
import { mintOnTimeline, undoMintOnTimeline } from '../../services/audits/convergenceMint';
import { assembleRatificationQueue } from '../../services/facts/bibleFacts';
import { rebuildGraphReplacingAll } from '../../services/series/GraphRebuilder';
import { plantScene, who } from '../map/movementFixtures';
import { entriesOf, finds, type HistoryCheck, listedAs, makeCharacter } from './historyCheck';

/** Two characters meet in a scene of their own. */
async function plantMeeting({ graph }: HistoryCheck, number: number): Promise<string> {
  const [id, names] = [`derived:meet${number}`, [`Sable ${number}`, `Tern ${number}`]];
  for (const name of names) await makeCharacter(graph, name, { occupation: 'a pilot' });
  plantScene(
    number,
    names.map((name) => who(name)),
    { id },
  );
  return id;
}

/** A convergence and its undo are noted on each record that they make or remove. */
export async function checkMintedRecords(check: HistoryCheck): Promise<void> {
  const { graph, attempt } = check;
  const meeting = await plantMeeting(check, 94);
  const { mintId, minted } = await mintOnTimeline(graph, meeting, {});
  await attempt(
    'mint:convergence — each record it MADE is noted as its sibling door notes one, on the timeline',
    async () =>
      finds(
        minted.map(({ ref }) => listRecordSaves('character', ref).map(({ act, method, who }) => [act, method, who])),
        [[['variant', 'timeline', 'author']], [['variant', 'timeline', 'author']]],
      ),
  );
  await attempt('…minting the same scene again writes nothing', async () => {
    const before = countRowsOf('record_saves');
    await mintOnTimeline(graph, meeting, {});
    return finds(countRowsOf('record_saves'), before);
  });
  await attempt(
    'mint:undo — each record it removes ends `deleted` (on the timeline) and waits in Deleted',
    async () => {
      const { rowsRemoved } = await undoMintOnTimeline(mintId);
      await rebuildGraphReplacingAll(graph);
      const ends = minted.map(({ ref }) => `${entriesOf('character', ref).at(-1)} ${listedAs(ref).length}`);
      return finds([rowsRemoved, ends], [2, ['deleted/timeline 1', 'deleted/timeline 1']]);
    },
  );
}

export const checkMintedFacts = (check: HistoryCheck): Promise<void> =>
  check.attempt('undoing a meeting mint KEEPS the facts it copied (set aside until Bring it back)', async () => {
    const setAside = () => assembleRatificationQueue({ ratifiedState: 'all' }).setAside.byKind.character ?? 0;
    const { mintId, minted } = await mintOnTimeline(check.graph, await plantMeeting(check, 95), {});
    const countFacts = () => minted.flatMap(({ ref }) => listFactsForSubject('character', ref)).length;
    const acts = minted.flatMap(({ ref }) => listFactHistory('character', ref)).map(({ act }) => act);
    const [copied, asideBefore] = [countFacts(), setAside()];
    const { factsRemoved } = await undoMintOnTimeline(mintId);
    await rebuildGraphReplacingAll(check.graph);
    return finds(
      { copied, acts, left: countFacts(), factsRemoved, aside: setAside() - asideBefore },
      { copied: 2, acts: ['created', 'created'], left: 2, factsRemoved: 0, aside: 2 },
    );
  });
