import { copyFileSync } from 'node:fs';
import { join } from 'node:path';
import { closeDatabase, initDatabase, inTransaction } from '../../src/main/db/database';
import { listTexts } from '../../src/main/db/queries/identity/tableRows';
import { withTemporaryFolder } from '../../src/main/runs/kit/series';
import { notedWrite } from '../../src/main/services/history/notedWrites';
import { rollbackMerges } from '../../src/main/services/identity/identityMerge';
import { assembleIdentityQueue } from '../../src/main/services/identity/identityQueue';
import { mergeSubject } from '../../src/main/services/identity/mergeSubject';
import { countTriage, listTriage } from '../../src/main/services/identity/nameTriage';
import { renameCharacterSaved } from '../../src/main/services/identity/rename';
import { groupNames } from '../../src/shared/identity/nameGroups';
import { PHONETIC_WIDE } from '../../src/shared/identity/phonetics';
import { show, within } from '../kit/figures';
import { fillStory } from '../kit/heroStory';
import { longSeries } from '../kit/longSeries';
import { median, medianMs } from '../kit/timing';

/** Finding names that are alike, and changing the most cited one, in a long series; the graph's rebuild is not in it. */
export const measure = (): Promise<void> =>
  withTemporaryFolder(async (folder) => {
    const series = join(folder, 'taleweft.db');
    copyFileSync(longSeries(), series);
    initDatabase(series);
    const names = listTexts('character_profiles', 'name');
    const [hero = '', friend = ''] = names;
    inTransaction(() => fillStory(names));

    const firstNames = names.map((name) => name.replace(/\W|\d/g, ''));
    show(within(100, 'grouping 2,000 names'), await medianMs(9, () => groupNames(names)));
    show('… of one word', await medianMs(9, () => groupNames(firstNames)));
    show('… with the wide reach', await medianMs(3, () => groupNames(firstNames, PHONETIC_WIDE)));
    show(within(200, 'the identity queue'), await medianMs(9, () => assembleIdentityQueue()));
    show('the names to sort out', await medianMs(9, () => listTriage('character')));
    show('… and their counts', await medianMs(9, countTriage));

    const acts = {
      'a rename of the hero': async () => (await renameCharacterSaved(hero, 'Mara Voss')).renamed,
      'a merge of the hero': () => notedWrite('merge', () => mergeSubject('character', hero, friend)),
    };
    for (const [what, act] of Object.entries(acts)) {
      const [done, undone]: [number[], number[]] = [[], []];
      for (let round = 0; round < 5; round += 1) {
        let runId = '';
        done.push(await medianMs(1, async () => ({ runId } = await act())));
        undone.push(await medianMs(1, () => notedWrite('undo', () => rollbackMerges(runId))));
      }
      show(within(500, what), median(done));
      show('… and its undo', median(undone));
    }
    closeDatabase();
  });
