import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { UNFILTERED } from '../../src/shared/types/ingestion/candidate';
import { ask } from '../../test/main/ipc-handlers/handlerContext';
import { makeNovel, NOW, withLocalReader } from '../kit/localReader';
import { showLongWork } from '../kit/timing';

const ONE_ACT = 'the earlier candidates go in the transaction that stores the new ones';

/** A novel in a long series that comes back as a second draft, while half of what was found in the first is in the bible, and the rest waits. */
export const measure = (): Promise<void> =>
  withLocalReader(async ({ folder, openLongSeries }) => {
    const chapters = makeNovel().split(/(?=^# )/m);
    const [first, second] = [join(folder, 'first.md'), join(folder, 'second.md')];
    writeFileSync(first, chapters.join(''));
    writeFileSync(
      second,
      chapters.toSpliced(7, 1).join('').replaceAll('said nothing of the letter', 'spoke of the letter'),
    );
    await openLongSeries();
    await showLongWork('a first draft', () => ask(NOW, 'ingestion:runFunnel', first, { hand: 'author' }), ONE_ACT);
    const ids = await ask(NOW, 'ingestion:listCandidateIds', { ...UNFILTERED, status: 'pending' });
    await ask(NOW, 'ingestion:updateStatusBulk', ids.slice(0, ids.length / 2), 'approved');
    await ask(NOW, 'ingestion:promote');
    await showLongWork('a second one', () => ask(NOW, 'ingestion:runFunnel', second, { hand: 'author' }), ONE_ACT);
  });
