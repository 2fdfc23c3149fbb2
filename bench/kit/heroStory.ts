/*
 * Plants a story around one character in the open series, straight into its tables. Scenes,
 * events, evidence, ties and facts all cite the hero, and the last loop adds profiles under
 * variants of other names.
 */
import { randomUUID } from 'node:crypto';
import { insertRow, rowsOf } from '../../src/main/db/queries/identity/tableRows';

const SCENES = 1_500;
const HERO_TIES = 100;
const ALIKE_NAMES = 300;

/** Makes the first character the hero, who is in two scenes of three, and gives the queue something to ask about. */
export function fillStory([hero = '', ...others]: string[]): void {
  const [fact] = rowsOf('bible_facts', { subject_kind: 'character', subject_ref: hero });
  for (let at = 0; at < SCENES; at += 1) {
    // Every third scene goes without the hero: scene 3 has others 3 to 6, scene 4 the hero with
    // others 4 to 7.
    const cast = [...(at % 3 === 0 ? [] : [hero]), ...others.slice(at, at + 4)];
    const id = `scene ${at}`;
    insertRow('scene_profiles', {
      name: id,
      synopsis: 'they meet and part '.repeat(15),
      participants: JSON.stringify(cast),
    });
    insertRow('story_events', { id, seq_index: at, title: id });
    for (const entity_ref of cast) {
      insertRow('event_participants', { id: randomUUID(), event_id: id, entity_kind: 'character', entity_ref });
    }
    insertRow('bible_fact_evidence', { id: randomUUID(), fact_id: fact?.id ?? '', quote: 'she said so '.repeat(7) });
  }
  for (const other of others.slice(0, HERO_TIES)) {
    insertRow('character_relationships', { from_ref: hero, to_ref: other, rel_type: 'LOVES' });
    for (const field of ['relation', 'since', 'history']) {
      // The key joins both names and the type, so the hero's name is only a part of it.
      const subject = { subject_kind: 'relationship', subject_ref: `${hero}|${other}|LOVES`, field };
      insertRow('bible_facts', { id: randomUUID(), ...subject, origin: 'authored' });
    }
  }
  for (const [at, name] of others.slice(0, ALIKE_NAMES).entries()) {
    // The position decides the variant: 0 gives capitals, 1 adds '(young)', 2 puts 'Lady' in
    // front, 3 starts over.
    insertRow('character_profiles', { name: [name.toUpperCase(), `${name} (young)`, `Lady ${name}`][at % 3] ?? '' });
  }
}
