/*
 * Checks how rival values of one field are classified, how an absorb preview reports them, and how
 * citations are placed among scenes. The classifier is first called on literal values; after that,
 * rows are written to the series and read back through previewAbsorb. The two profiles written for
 * the preview verdicts are named again by the citation checks, so the order of the parts matters.
 * Both previewing parts take their snapshot after their own inserts, so a later difference can
 * only come from the preview.
 */
import { isDeepStrictEqual } from 'node:util';
import { classifyContest } from '../../../../../shared/identity/fieldContest';
import type { ContestClass } from '../../../../../shared/types/identity/identity';
import { countRowsOf } from '../../../../db/queries/identity/tableRows';
import { upsertCharacterProfile } from '../../../../db/queries/records/characters/characterProfiles';
import { previewAbsorb } from '../../../../services/identity/absorb';
import type { Recorder } from '../../../kit/selfCheck';
import { addRows, changesSince, snapshotSeries } from '../../seriesRows';
import { colOf } from './fixture';

const PAIR = { keep: 'Reconcile Keep', absorb: 'Reconcile Take' };

/**
 * Lays the expected keys over a copy and compares the copy with the value, so keys that aren't
 * expected are ignored. {a: 1, b: 2} holds {a: 1}, but an expected key that is absent fails even
 * when its expected value is undefined.
 */
const holds = (value: object, expected: object): boolean => isDeepStrictEqual(value, { ...value, ...expected });

function checkClasses({ ok }: Recorder): void {
  // The results are compared as one joined string, so these pairs must stay in the order of the
  // class names below.
  const classes = [
    ['["a"]', '["b"]'],
    ['{"title":"x"}', 'a plain claim'],
    ['a real value', 'none indicated'],
    ['gardener', 'gardener and miller'],
    ['31 years old', 'likely in his 30s'],
    ['steady and purposeful', 'determined, loyal'],
  ].map((values) => classifyContest(values).klass);
  ok(
    '29. each of the six classes is told from the others',
    classes.join() === 'array,json-in-text,null-in-prose,subsumption,hedged,genuine',
    classes,
  );

  // A null resolvedIndex means that no side wins, and then nothing may be dropped. Otherwise every
  // other value must be listed as dropped, in its original order: index 1 of three leaves the
  // first and the third. The default for says is contained in any sentence, so it asks nothing of
  // the wording.
  function check(label: string, values: string[], klass: ContestClass, resolvedIndex: number | null, says = ''): void {
    const verdict = classifyContest(values);
    const dropped = resolvedIndex === null ? [] : values.filter((_, at) => at !== resolvedIndex);
    ok(label, holds(verdict, { klass, resolvedIndex, dropped }) && verdict.why.includes(says), verdict);
  }
  // The second value contains the whole first one, so containment alone would favour it. The hedge
  // has to be noticed before that, which leaves no proposed side.
  check('30. a hedge is not proposed for being longer', ['ranger', 'ranger or ranger-like figure'], 'hedged', null);
  check(
    '31. a value that asserts nothing is set aside by name',
    ['a gardener of the Downs', 'none indicated'],
    'null-in-prose',
    0,
    'none indicated',
  );
  check('31b. two of those resolve to nothing', ['none indicated', 'not explicitly stated'], 'null-in-prose', null);
  check(
    '32. of three that say the same, the fullest is kept',
    ['Common Tongue', 'Ostrick (Common tongue of Outer-hollow)', 'Common Tongue of Outer-hollow'],
    'subsumption',
    1,
    'Common Tongue',
  );
  // Both values hold the same words in another order and case, so neither is fuller and position
  // decides.
  check('32b. of two with the same words, the first', ['Miller, Gardener', 'gardener and miller'], 'subsumption', 0);
}

function checkPreviewVerdicts({ ok }: Recorder): void {
  // Each column sets up one outcome. The other occupation contains this one, and this moral code
  // asserts nothing, so both point to the absorbed side; the hedged age points to neither.
  upsertCharacterProfile({
    name: PAIR.keep,
    speechPatterns: ['clipped, practical'],
    occupation: 'gardener',
    moralCode: 'none indicated',
    age: '31 years old',
  });
  upsertCharacterProfile({
    name: PAIR.absorb,
    speechPatterns: ['formal, deferential'],
    occupation: 'gardener and miller',
    moralCode: 'loyal to the errand',
    age: 'likely in his 30s or early 40s',
  });
  const before = snapshotSeries();
  const { contested, refusal } = previewAbsorb('character', PAIR);
  // Reads the lists back as stored text, because the classifier recognises an array by its JSON
  // form. The class is checked apart from the preview, which must leave the column out altogether.
  const speech = classifyContest([PAIR.keep, PAIR.absorb].map((name) => colOf(name, 'speech_patterns')));
  const offered = contested.map(({ column, klass, suggested }) => `${column} ${klass} ${suggested}`);
  ok(
    '33. two lists are no contest',
    speech.klass === 'array' && contested.every(({ column }) => column !== 'speech_patterns') && refusal === null,
    [offered, refusal],
  );
  // The joined text fixes the order of the contests as well as their content. A missing suggestion
  // is printed as the word null.
  ok(
    '34. the preview gives each contest its class, its sentence and a side where one follows, and writes nothing',
    offered.join() === 'age hedged null,occupation subsumption absorb,moral_code null-in-prose absorb' &&
      contested.every(({ why }) => why !== '') &&
      changesSince(before).length === 0,
    [offered, changesSince(before)],
  );
}

function checkCitedRanges({ ok }: Recorder): void {
  const [long, short] = ['derived:sceneprofile:long', 'derived:sceneprofile:short'] as const;
  // The range 400 to 500 lies within 0 to 1000 of the same document, so a quote at 450 is held by
  // both scenes and one at 100 by the outer scene alone.
  addRows('scene_profiles', 'name synopsis document_id char_start char_end', [
    ['a long scene', 'the outer stretch', 'doc-1', 0, 1000],
    ['a short scene', 'nested inside it', 'doc-1', 400, 500],
  ]);
  // An event is tied to its scene by name through occurred_ref. The sequence numbers 10 and 20
  // make the long scene the first event and the short one the last.
  addRows('story_events', 'id title seq_index occurred_kind occurred_ref', [
    [long, 'a long scene', 10, 'scene', 'a long scene'],
    [short, 'a short scene', 20, 'scene', 'a short scene'],
  ]);
  addRows('bible_facts', 'id subject_kind subject_ref field asserted_value origin confidence', [
    ['f-rk', 'character', PAIR.keep, 'role', 'a gardener', 'revealed', 'high'],
    ['f-rt', 'character', PAIR.absorb, 'role', 'a gardener', 'revealed', 'high'],
  ]);
  // The quote at 100 belongs to the long scene and the one at 450 to the short scene. The one at
  // 5000 lies past the end of both, so it can be counted but not placed.
  addRows('bible_fact_evidence', 'id fact_id document_id quote char_start char_end', [
    ['e-rk1', 'f-rk', 'doc-1', 'a quoted passage', 100, 110],
    ['e-rk2', 'f-rk', 'doc-1', 'a quoted passage', 450, 460],
    ['e-rt1', 'f-rt', 'doc-1', 'a quoted passage', 5000, 5010],
  ]);
  const before = snapshotSeries();
  const { keep, absorb } = previewAbsorb('character', PAIR).citedAt;
  // Two distinct events prove the choice of the smaller scene. If the quote at 450 went to the
  // outer one, there would be one event, and it would be both first and last.
  ok(
    '35. a citation falls into the smallest scene that holds it',
    holds(keep, { ref: PAIR.keep, citations: 2, resolved: 2, distinctEvents: 2 }) &&
      holds(keep, { firstEventId: long, lastEventId: short }) &&
      changesSince(before).length === 0,
    [keep, changesSince(before)],
  );
  ok(
    '36. one outside every scene counts as cited, though not placed',
    holds(absorb, { citations: 1, resolved: 0, unresolved: 1, firstEventId: null }),
    absorb,
  );
  // Confirms that the name really has no facts, so the zeros below describe an empty range. The
  // keeping side must still resolve its two citations beside it.
  const facts = countRowsOf('bible_facts', { subject_kind: 'character', subject_ref: 'Ghost Name' });
  const bare = previewAbsorb('character', { keep: PAIR.keep, absorb: 'Ghost Name' });
  ok(
    '37. a name without facts has an empty range',
    facts === 0 &&
      holds(bare, { refusal: null, absorbHasRow: false }) &&
      holds(bare.citedAt.absorb, { ref: 'Ghost Name', citations: 0, resolved: 0, unresolved: 0, firstEventId: null }) &&
      bare.citedAt.keep.resolved === 2,
    [facts, bare.citedAt],
  );
}

export function checkContests(recorder: Recorder): void {
  checkClasses(recorder);
  checkPreviewVerdicts(recorder);
  checkCitedRanges(recorder);
}
