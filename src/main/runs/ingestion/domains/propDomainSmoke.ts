import type { PromotionSummary } from '../../../../shared/types/ingestion/promotion';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { storedRowOf } from '../../../services/ingestion/findings/recordFields';
import { getProps } from '../../../services/records/propGraph';
import type { Recorder } from '../../kit/selfCheck';
import { allHold, countOf, matches } from '../../kit/verdicts';
import { inferAll, item, phraseExtractor, readAndPromote, revealed, seedDocument } from '../kit';
import { checkPoorCandidates, domainSelfCheck } from './domainSelfCheck';
import {
  areProvisional,
  citationTally,
  citesExactly,
  factsAreFresh,
  goesStaleAfter,
  holdsEveryScalar,
  isFoundBy,
  promotedAll,
  rowLacks,
  type Subject,
  skippedOnly,
} from './subjectChecks';

const TITLE = 'The Blue Carbuncle — working notes';
const Q_STONE = 'every good stone is a bait to the baser sort of man';
const Q_HAT = 'There is not a hat in London that tells more about a man';
const DOC = `# ${TITLE}

## The Stone
It came out of the crop of a goose, no bigger than a bean.
Varnes called it forty grains of crystallised charcoal, and said that
${Q_STONE}.
It had been taken from the countess at her hotel.
He locked it in his safe.

## The Hat
The billycock was left in the street beside the goose.
There is not a hat in London that tells more
about a man, said Varnes,
and he read its owner's fall from the felt.
`;

const STONE = {
  name: 'The Blue Carbuncle',
  aliases: ["the countess of Morcar's blue carbuncle", 'the stone'],
  propType: 'jewel',
  description: 'A blue stone no bigger than a bean.',
  narrativeFunction: 'Everybody is after it.',
  symbolism: 'Greed that draws crime.',
  origin: 'It was taken from a hotel room.',
  firstAppearance: 'In the crop of a goose.',
  owner: 'The Countess of Morcar',
  currentHolder: 'Aldric Varnes',
  currentStatus: "recovered, held in Varnes's safe until the countess is sent for",
  lastKnownLocation: "Varnes's safe at 221B Baker Street",
  contents: 'none — it is a solid stone',
  associatedCharacters: ['James Ryder', 'Henry Baker', 'the Countess of Morcar'],
  narrative_function: "the schema-blind extractor's guess",
  symbolic_meaning: 'another of its guesses',
};
const HAT = {
  name: "Henry Baker's billycock",
  propType: 'hat',
  description: 'A battered felt hat.',
  narrativeFunction: 'It tells who its owner is.',
  firstAppearance: 'In the street, beside the goose.',
  owner: 'Henry Baker',
  currentStatus: 'abandoned',
};
const UNKNOWN_KEYS = ['narrative_function', 'symbolic_meaning'];
const stone: Subject = ['prop', STONE.name];
const hat: Subject = ['prop', HAT.name];

const ITEMS = {
  'crystallised charcoal': [item('prop', STONE.name, STONE, inferAll(STONE, [revealed('symbolism', Q_STONE)]))],
  billycock: [item('prop', HAT.name, HAT, inferAll(HAT, [revealed('narrativeFunction', Q_HAT)]))],
};

async function checkRecord({ ok }: Recorder, graph: GraphClient): Promise<void> {
  const { name, owner, aliases, associatedCharacters } = STONE;
  ok(
    '3. AC-3 ★ THE ROW IS RICH: every one of the 11 catalogued scalars reached prop_profiles — none dropped',
    ...holdsEveryScalar(stone),
  );
  ok(
    '3b. the ARRAY columns landed as JSON (taught + persisted, though they carry no provenance)',
    ...matches(storedRowOf(...stone), {
      aliases: JSON.stringify(aliases),
      associatedCharacters: JSON.stringify(associatedCharacters),
    }),
  );
  ok(
    '3c. ★ the SCHEMA-BLIND keys were DROPPED BY THE WRITER — prop_profiles has no `narrative_function` column',
    ...allHold(
      rowLacks(stone, ...UNKNOWN_KEYS),
      matches(storedRowOf(...stone), { narrativeFunction: STONE.narrativeFunction }),
    ),
  );
  const node = (await getProps(graph)).find((prop) => prop.name === name);
  const retired = countOf("search_index WHERE entity_type = 'prop'");
  ok(
    "4. AC-1 ★ Prop NODE in the graph + searchable as 'prop_profile' — and the retired 'prop' namespace is EMPTY",
    ...allHold(
      matches({ ...node, retired }, { owner, aliases, retired: 0 }),
      isFoundBy('carbuncle', 'prop_profile', name),
    ),
  );
}

function checkFacts({ ok }: Recorder, promotion: PromotionSummary): void {
  ok(
    '5. AC-4 ★ CHECKABLE: 17 prop facts (11 + 6), every one stale=FALSE — none null, none stale',
    ...factsAreFresh(promotion, [stone, 11], [hat, 6]),
  );
  const edit = `UPDATE prop_profiles SET current_holder = 'returned to the countess' WHERE name = '${STONE.name}'`;
  ok(
    '6. ★ CONTROL: hand-edit the prop row → its citation goes STALE (so assertion 5 is not vacuous)',
    ...goesStaleAfter(edit, stone, 'currentHolder'),
  );
  ok(
    '7. CITATIONS RESOLVE: the revealed `symbolism` cites an EXACT span, and slice(start,end) === the stored quote',
    ...citesExactly(stone, 'symbolism', Q_STONE),
  );
  ok(
    "8. NOTHING DROPPED IN SILENCE: 4 skips — arrays 'not-provenanceable', off-catalog keys 'not-on-row'",
    ...skippedOnly(promotion, {
      'not-provenanceable': ['aliases', 'associatedCharacters'],
      'not-on-row': UNKNOWN_KEYS,
    }),
  );
  ok(
    '9. PROVISIONAL: every prop fact lands unratified — the tool does not canonise its own findings',
    ...areProvisional(stone, hat),
  );
}

const DOMAIN = {
  name: 'PROP',
  banner: 'PROP smoke — the narrative prop domain (18-02)',
  kind: 'prop',
  kindBefore: 'draft',
} as const;

/** A prop that was read becomes a whole row, a node, a search hit and facts that can be compared with the row. */
export const runPropDomainSmoke = (): Promise<0 | 1> =>
  domainSelfCheck(DOMAIN, async (recorder, graph) => {
    const promotion = await readAndPromote(graph, seedDocument(TITLE, DOC), phraseExtractor(ITEMS));
    recorder.ok(
      '2. AC-1 THE PROPS CROSS THE FIREWALL: 2 promoted, 0 skipped, 0 errors (they used to be dropped silently)',
      ...promotedAll(promotion, 'prop', 2),
    );
    await checkRecord(recorder, graph);
    checkFacts(recorder, promotion);
    await checkPoorCandidates(recorder, graph, {
      kind: 'prop',
      number: 10,
      offCatalogue: { narrative_function: 'all keys off-catalog', symbolic_meaning: 'still off-catalog' },
      nameless: { description: 'a nameless thing' },
    });
    return `PROP ${promotion.promoted} ${promotion.factsWritten} — all assertions PASS (${citationTally(stone, hat)})`;
  });
