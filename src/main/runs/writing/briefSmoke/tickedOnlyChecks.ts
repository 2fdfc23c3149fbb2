/*
 * Checks what a brief says about bible records that were not ticked for the run. `checkSmallBible`
 * records six entries of five kinds and assembles three briefs over them: nothing ticked,
 * everything ticked, and the cast derived as usual. `checkEmptyBible` covers the opposite case,
 * where there is nothing to leave out. The line that counts the omissions must appear in the first
 * and third briefs and be absent from the other two.
 */
import type { BriefSelectionRef } from '../../../../shared/records/briefSelection';
import { upsertCharacterProfile } from '../../../db/queries/records/characters/characterProfiles';
import { upsertLocationProfile } from '../../../db/queries/records/locationProfiles';
import { upsertNote } from '../../../db/queries/records/roleRefNotes';
import { upsertSecretProfile } from '../../../db/queries/records/secretProfiles';
import { upsertSeriesBible } from '../../../db/queries/records/seriesBible';
import { upsertStoryArc } from '../../../db/queries/records/storyArcs';
import { createNextChapter } from '../../../services/sections/chapterFactory';
import type { Recorder } from '../../kit/selfCheck';
import { briefOf, omits, says, under } from './reading';

const NOTHING_RECORDED = 'Nothing has been recorded in the bible yet';
const SECRET = 'The Forged Log';
/**
 * Has to name the same six entries that `checkSmallBible` records. An entry recorded there but
 * missing here would be left out of the brief, and check 43 would then find a "Not carried" line.
 */
const EVERYTHING: BriefSelectionRef[] = [
  { kind: 'character', ref: 'Ada' },
  { kind: 'character', ref: 'Ben' },
  { kind: 'location', ref: 'Harbour' },
  { kind: 'arc', ref: 'The Long Flight' },
  { kind: 'secret', ref: SECRET },
  { kind: 'role', ref: 'Narrator' },
];

const firstChapter = (seriesName: string): string =>
  createNextChapter({ title: 'Chapter 1', synopsis: '' }, seriesName).id;
/**
 * Supplies the detail shown beside a verdict and decides nothing itself. The dot stops at a line
 * break, so the whole line around the phrase comes back, or '(none)' when there is no such line.
 */
const notCarriedLine = ({ text }: { text: string }): string => text.match(/^.*Not carried.*$/m)?.[0] ?? '(none)';

/**
 * The counts below are exact, so one more record in this bible breaks them. The series title
 * matches the one the chapter is made under.
 */
export function checkSmallBible({ ok }: Recorder): void {
  upsertSeriesBible({ title: 'Scratch Book' });
  upsertCharacterProfile({ name: 'Ada', occupation: 'pilot' });
  upsertCharacterProfile({ name: 'Ben' });
  upsertLocationProfile({ name: 'Harbour', description: 'a grey harbour town' });
  upsertStoryArc({ name: 'The Long Flight', summary: 'Ada flies home.' });
  upsertSecretProfile({ name: SECRET, content: 'Ben forged the flight log.', keeper: 'Ben', keptFrom: ['Ada'] });
  upsertNote('role', 'Narrator', 'Close third person on Ada.');
  const chapterId = firstChapter('Scratch Book');

  // No selection is passed, so nothing is ticked and each recorded entry counts as left out.
  const none = briefOf(chapterId, { explicitOnly: true });
  ok(
    '41. ★★ 74-02 — nothing checked over a bible: the cast says what is there and unchecked, never "nothing recorded"',
    omits(none, NOTHING_RECORDED) &&
      says(none, '2 characters and 1 location are in the bible but not checked for this run'),
    under(none, '## Who and what is in play').trim().slice(0, 160),
  );
  // The numbers follow from the records above: Ada and Ben make 2 characters, and Harbour, the
  // arc, the secret and the note add 1 each. The secret may be counted, but neither its name nor
  // its content may be printed, since the brief goes to a model.
  ok(
    '42. ★★ 74-02 — "How this brief was built" counts every kind left out, and no unchecked secret is named',
    says(
      none,
      "**Not carried**: 2 characters · 1 location · 1 story arc · 1 secret · 1 role note — in the bible, not checked for this run. Tick them in the Writer's Room to include them.",
    ) && omits(none, SECRET, 'forged the flight log'),
    notCarriedLine(none),
  );
  const all = briefOf(chapterId, { explicitOnly: true, selection: EVERYTHING });
  // The expected line is put together from the secret's fields: content first, then the keeper
  // Ben, then Ada from `keptFrom`.
  ok(
    '43. ★★ 74-02 — everything checked: no "Not carried" line, and the checked secret IS carried',
    omits(all, '**Not carried**') && says(all, `${SECRET}: Ben forged the flight log. Kept by Ben. Kept from Ada.\n`),
    notCarriedLine(all),
  );
  const derived = briefOf(chapterId);
  // The phrase goes straight from the colon to the story arc, which proves that characters and
  // locations are no longer counted: they are derived into the cast without a tick. Arcs, secrets
  // and role notes still need one, so they stay on the line.
  ok(
    '44. ★★ 74-02 — outside `explicitOnly` the cast derives as before, and only the ticked-only kinds are counted',
    says(derived, '**Not carried**: 1 story arc · 1 secret · 1 role note', '#### Ada') && omits(derived, SECRET),
    notCarriedLine(derived),
  );
}

export function checkEmptyBible({ ok }: Recorder): void {
  // This series gets a chapter but no bible entries. Nothing was left out, so the brief may say
  // that nothing is recorded, the very sentence that check 41 forbids.
  const brief = briefOf(firstChapter('Empty'), { explicitOnly: true });
  ok(
    '45. ★★ 74-02 — a truly empty bible still says "nothing recorded", and prints no "Not carried" line',
    says(brief, `${NOTHING_RECORDED}.`) && omits(brief, '**Not carried**'),
  );
}
