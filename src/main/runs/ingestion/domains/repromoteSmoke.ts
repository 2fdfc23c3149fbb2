import { asText } from '../../../../shared/common/unknownValues';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { storedRowOf } from '../../../services/ingestion/findings/recordFields';
import { createCharacter } from '../../../services/records/characters/characters';
import { CLOSINGS } from '../../kit/closings';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../../kit/selfCheck';
import { allHold, matches } from '../../kit/verdicts';
import { inferAll, item, phraseExtractor, readAndPromote, revealed, seedDocument, withSeriesAndGraph } from '../kit';
import { citesExactly, factOf, factsOf } from './subjectChecks';

const HERO = {
  label: '1a. AC-1 CHARACTER',
  subject: ['character', 'Ambrose Ferrant'],
  rich: { occupation: 'consulting detective', psychology: 'restless', role: 'protagonist', fatalFlaw: 'vanity' },
  added: { field: 'moralCode', value: 'justice before the law', quote: 'Ferrant puts justice before the law' },
} as const;
const SUBJECTS = [
  HERO,
  {
    label: '1b. AC-1 PROP',
    subject: ['prop', 'The Photograph'],
    rich: { propType: 'picture', description: 'two sitters', narrativeFunction: 'the prize', symbolism: 'the past' },
    added: { field: 'origin', value: 'Marrowgate, five years ago', quote: 'It was taken in Marrowgate five years ago' },
  },
  {
    label: '1c. AC-1 SECRET',
    subject: ['secret', 'The Old Attachment'],
    rich: { secretType: 'scandal', content: 'the king loved her', keeper: 'Orla Vantry', leverage: 'stops a wedding' },
    added: { field: 'revelation', value: 'by a letter', quote: 'The truth comes out in a parting letter' },
  },
] as const;
const NEWCOMER = { name: 'Edmund Harle', occupation: 'barrister', role: 'minor' };

const PASS_ONE = '# PASSONE\n\nAmbrose Ferrant hunts The Photograph, which would prove The Old Attachment.\n';
const PASS_TWO = `# PASSTWO\n\n${SUBJECTS.map(({ added }) => `${added.quote}.`).join(' ')}\n`;

const RICH_ITEMS = SUBJECTS.map(({ subject: [kind, name], rich }) =>
  item(kind, name, { name, ...rich }, inferAll(rich)),
);
const NARROW_ITEMS = [
  ...SUBJECTS.map(({ subject: [kind, name], added: { field, value, quote } }) => {
    const leftEmpty = kind === 'character' && { occupation: '' };
    return item(kind, name, { name, [field]: value, ...leftEmpty }, [revealed(field, quote)]);
  }),
  item('character', NEWCOMER.name, NEWCOMER, inferAll(NEWCOMER)),
];

function checkSecondReading({ ok }: Recorder, promoted: number): void {
  for (const { label, subject, rich, added } of SUBJECTS) {
    ok(
      `${label}: the gap is filled, and what was established stays`,
      ...matches(storedRowOf(subject[0], subject[1]), { ...rich, [added.field]: added.value }),
    );
  }
  const { occupation } = HERO.rich;
  const row = storedRowOf(...HERO.subject);
  ok(
    '2. AC-1 PROVENANCE: the new field is cited, and the old fact is as it was',
    ...allHold(
      citesExactly(HERO.subject, 'moralCode', HERO.added.quote),
      matches(factOf(HERO.subject, 'occupation'), { origin: 'inferred', assertedValue: occupation }),
    ),
  );
  const occFacts = factsOf(HERO.subject).filter(({ field }) => field === 'occupation').length;
  ok(
    '3. EMPTY-VALUE GUARD: an empty value is not carried',
    ...matches({ ...row, occFacts }, { occFacts: 1, occupation }),
  );
  ok(
    '4. AC-2 NEW ENTITY: a subject first met now is made whole',
    ...matches({ ...storedRowOf('character', NEWCOMER.name), promoted }, { ...NEWCOMER, promoted: 4 }),
  );
  const filled = [...Object.keys(HERO.rich), 'moralCode'].filter((field) => asText(row?.[field]).trim()).length;
  ok('5. NET GROWTH: the record only gained', filled === 5, `filled=${filled}`);
}

async function checkCreateBlanks({ ok }: Recorder, graph: GraphClient): Promise<void> {
  const [name, moralCode] = ['Pellow', 'loyalty first'];
  await createCharacter(graph, { name, occupation: 'army doctor', psychology: 'steady', role: 'narrator' });
  const before = storedRowOf('character', name)?.occupation;
  await createCharacter(graph, { name, moralCode });
  ok(
    '6. ★ NON-VACUOUS: making the record again would have blanked it',
    ...matches(
      { before, ...storedRowOf('character', name) },
      { before: 'army doctor', occupation: '', psychology: '', role: '', moralCode },
    ),
  );
}

const RUN: SelfCheckOptions = {
  name: 'REPROMPT',
  banner: 'REPROMPT smoke — targeted-write promotion (18-04-FIX)',
  closing: CLOSINGS.ownLine,
};

/** A second reading that says less than the first adds what is new and blanks nothing. */
export const runRepromoteSmoke = (): Promise<0 | 1> =>
  selfCheck(RUN, (recorder) =>
    withSeriesAndGraph(async (graph) => {
      const extractor = phraseExtractor({ PASSONE: RICH_ITEMS, PASSTWO: NARROW_ITEMS });
      const first = await readAndPromote(graph, seedDocument('Pass one', PASS_ONE), extractor);
      recorder.ok(
        '0. PASS 1 landed rich rows',
        ...matches({ ...storedRowOf(...HERO.subject), ...first }, { promoted: 3, ...HERO.rich, moralCode: '' }),
      );
      const second = await readAndPromote(graph, seedDocument('Pass two', PASS_TWO), extractor);
      checkSecondReading(recorder, second.promoted);
      await checkCreateBlanks(recorder, graph);
      return `REPROMPT ${first.promoted} ${second.promoted} — all assertions PASS (targeted enrich preserves established fields; createX-always proven lossy)`;
    }),
  );
