/*
 * Times the search for names that are alike, and then a rename and a merge of the hero together
 * with their undo. It works on a copy of the long series, which `fillStory` first gives scenes,
 * ties and name variants, so that the hero is cited in many tables. The readings come first and
 * change nothing that they are given; the acts then run in rounds, each undone before the next.
 */
import { randomUUID } from 'node:crypto';
import { copyFileSync } from 'node:fs';
import { join } from 'node:path';
import { closeDatabase, initDatabase, inTransaction } from '../src/main/db/database';
import { insertRow, listTexts, rowsOf } from '../src/main/db/queries/identity/tableRows';
import { withTemporaryFolder } from '../src/main/runs/kit/series';
import { notedWrite } from '../src/main/services/history/notedWrites';
import { rollbackMerges } from '../src/main/services/identity/identityMerge';
import { assembleIdentityQueue } from '../src/main/services/identity/identityQueue';
import { mergeSubject } from '../src/main/services/identity/mergeSubject';
import { countTriage, listTriage } from '../src/main/services/identity/nameTriage';
import { renameCharacterSaved } from '../src/main/services/identity/rename';
import { groupNames } from '../src/shared/identity/nameGroups';
import { PHONETIC_WIDE } from '../src/shared/identity/phonetics';
import { show, within } from './kit/figures';
import { longSeries } from './longSeries';
import { median, medianMs } from './timing';

const SCENES = 1_500;
const HERO_TIES = 100;
const ALIKE_NAMES = 300;

/** Makes the first character the hero, who is in two scenes of three, and gives the queue something to ask about. */
export function fillStory([hero = '', ...others]: string[]): void {
  // All 1,500 pieces of evidence below hang on this one fact about the hero.
  const [fact] = rowsOf('bible_facts', { subject_kind: 'character', subject_ref: hero });
  for (let at = 0; at < SCENES; at += 1) {
    // The other four move on by one with each scene: scene 0 has others 0 to 3 and no hero, scene
    // 1 has the hero with others 1 to 4. The hero is thus in 1,000 of the 1,500 scenes.
    const cast = [...(at % 3 === 0 ? [] : [hero]), ...others.slice(at, at + 4)];
    const id = `scene ${at}`;
    insertRow('scene_profiles', {
      name: id,
      synopsis: 'they meet and part '.repeat(15),
      participants: JSON.stringify(cast),
    });
    // The event's id is the scene's name, and the participants below refer to it by the same
    // string.
    insertRow('story_events', { id, seq_index: at, title: id });
    for (const entity_ref of cast) {
      insertRow('event_participants', { id: randomUUID(), event_id: id, entity_kind: 'character', entity_ref });
    }
    insertRow('bible_fact_evidence', { id: randomUUID(), fact_id: fact?.id ?? '', quote: 'she said so '.repeat(7) });
  }
  for (const other of others.slice(0, HERO_TIES)) {
    insertRow('character_relationships', { from_ref: hero, to_ref: other, rel_type: 'LOVES' });
    for (const field of ['relation', 'since', 'history']) {
      // The hero's name stands inside a longer key here, so a rename has to reach into 300 such
      // facts, three for each of 100 ties.
      const subject = { subject_kind: 'relationship', subject_ref: `${hero}|${other}|LOVES`, field };
      insertRow('bible_facts', { id: randomUUID(), ...subject, origin: 'authored' });
    }
  }
  for (const [at, name] of others.slice(0, ALIKE_NAMES).entries()) {
    // The three variants take turns, so 300 names give 100 in capitals, 100 with '(young)' and 100
    // with 'Lady'.
    insertRow('character_profiles', { name: [name.toUpperCase(), `${name} (young)`, `Lady ${name}`][at % 3] ?? '' });
  }
}

/** Finding names that are alike, and changing the most cited one, in a long series; the graph's rebuild is not in it. */
export const measure = (): Promise<void> =>
  withTemporaryFolder(async (folder) => {
    const series = join(folder, 'taleweft.db');
    copyFileSync(longSeries(), series);
    initDatabase(series);
    // Read before the story is filled, so the added variants are not among the names that are
    // grouped.
    const names = listTexts('character_profiles', 'name');
    const [hero = '', friend = ''] = names;
    inTransaction(() => fillStory(names));

    // Spaces and digits go, which joins the parts: 'bake linora 7' becomes 'bakelinora'.
    const firstNames = names.map((name) => name.replace(/\W|\d/g, ''));
    show(within(100, 'grouping 2,000 names'), await medianMs(9, () => groupNames(names)));
    show('… of one word', await medianMs(9, () => groupNames(firstNames)));
    show('… with the wide reach', await medianMs(3, () => groupNames(firstNames, PHONETIC_WIDE)));
    show(within(200, 'the identity queue'), await medianMs(9, () => assembleIdentityQueue()));
    show('the names to sort out', await medianMs(9, () => listTriage('character')));
    show('… and their counts', await medianMs(9, countTriage));

    // Both acts have to answer an object with a `runId`, as the undo below finds its run by it.
    const acts = {
      'a rename of the hero': async () => (await renameCharacterSaved(hero, 'Mara Voss')).renamed,
      'a merge of the hero': () => notedWrite('merge', () => mergeSubject('character', hero, friend)),
    };
    for (const [what, act] of Object.entries(acts)) {
      const [done, undone]: [number[], number[]] = [[], []];
      // The undo brings the hero back under the old name, so every round does the same work.
      // Repeats are made here and not in `medianMs`, because an act cannot run twice without its
      // undo.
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
