import { SECRET_FIELDS } from '../../../../shared/facts/bibleFields';
import type { PromotionSummary } from '../../../../shared/types/ingestion/promotion';
import { getDatabase, schema } from '../../../db/database';
import { SUBJECT_CANON_COLUMNS } from '../../../db/subjectCanon';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { storedRowOf } from '../../../services/ingestion/findings/recordFields';
import { getSecrets } from '../../../services/records/secretGraph';
import type { Recorder } from '../../kit/selfCheck';
import { allHold, matches } from '../../kit/verdicts';
import { inferAll, item, phraseExtractor, readAndPromote, revealed, seedDocument } from '../kit';
import { checkPoorCandidates, domainSelfCheck } from './domainSelfCheck';
import {
  areProvisional,
  catalogueIsTable,
  citationTally,
  citesExactly,
  factOf,
  factsAreFresh,
  factsOf,
  goesStaleAfter,
  holdsEveryScalar,
  isFoundBy,
  isOnlyReasoned,
  promotedAll,
  rowLacks,
  type Subject,
  skippedOnly,
} from './subjectChecks';

const KEEPER = 'Orla Vantry';
const DOC = `# The Harbour Affair

## The Photograph
Five years ago the king was photographed with ${KEEPER} in
Marrowgate. She has kept the picture. She uses it as a
threat to prevent his marriage to a foreign princess, whose family
would break the match off if they saw it.

## What Became of It
The king sat beside her, and that photograph is the whole of his
danger. She marries Edmund Harle and leaves the country, keeping the picture
only to safeguard herself. In another business, a stepfather courts
his own stepdaughter under a false name.
`;
const Q_CONTENT_1 = `the king was photographed with ${KEEPER} in Marrowgate`;
const Q_CONTENT_2 = 'that photograph is the whole of his danger';
const Q_LEVERAGE = 'She uses it as a threat to prevent his marriage';
const BLOB = 'She possesses a photograph of herself and the king.';

const UNKNOWN_KEYS = { known_by: 'a few', stakes_if_revealed: 'ruin' };
const PHOTOGRAPH = {
  name: 'The Harbour Photograph',
  aliases: ['the picture', 'the cabinet portrait'],
  secretType: 'scandal',
  content: 'The king was photographed with his former love.',
  keeper: KEEPER,
  knownBy: [KEEPER, 'The King', 'Ambrose Ferrant', 'Pellow'],
  keptFrom: ['The Princess', 'Her royal house'],
  leverage: 'It can stop the wedding.',
  stakes: 'A royal match.',
  carrier: 'a photograph',
  firstHinted: 'at the consultation',
  revelation: 'It is never shown.',
  currentStatus: 'kept',
  ...UNKNOWN_KEYS,
};
const SUITOR = {
  name: "The Suitor's Identity",
  secretType: 'identity',
  content: 'The suitor is her stepfather.',
  keeper: 'Josias Crane',
  keptFrom: ['Hetty Crane'],
  stakes: 'Her income.',
  currentStatus: 'hidden',
};
const photograph: Subject = ['secret', PHOTOGRAPH.name];
const suitor: Subject = ['secret', SUITOR.name];

const QUOTED = [revealed('content', Q_CONTENT_1), revealed('leverage', Q_LEVERAGE)];
const PHOTOGRAPH_AGAIN = { name: PHOTOGRAPH.name, content: PHOTOGRAPH.content };
const ITEMS = {
  Marrowgate: [item('secret', PHOTOGRAPH.name, PHOTOGRAPH, inferAll(PHOTOGRAPH, QUOTED))],
  'Edmund Harle': [
    item('secret', PHOTOGRAPH.name, PHOTOGRAPH_AGAIN, [revealed('content', Q_CONTENT_2)]),
    item('secret', SUITOR.name, SUITOR, inferAll(SUITOR)),
  ],
};

async function checkRecord({ ok }: Recorder, graph: GraphClient): Promise<void> {
  const { name, keeper, knownBy, keptFrom } = PHOTOGRAPH;
  ok('3. ★ THE ROW IS RICH: all nine scalars are stored', ...holdsEveryScalar(photograph));
  const stored = { keeper, knownBy: JSON.stringify(knownBy), keptFrom: JSON.stringify(keptFrom) };
  ok('3b. ★ AC-5 THE REVEAL MACHINERY PERSISTED', ...matches(storedRowOf(...photograph), stored));
  ok('3c. ★ the SCHEMA-BLIND snake_case keys are dropped', ...rowLacks(photograph, ...Object.keys(UNKNOWN_KEYS)));
  ok(
    '3d. ★ PARITY: the catalogue and the table have the same twelve names',
    ...allHold(
      catalogueIsTable('secret', schema.secretProfiles, ['name', ...SUBJECT_CANON_COLUMNS]),
      matches(SECRET_FIELDS, { length: 12 }),
    ),
  );
  const node = (await getSecrets(graph)).find((secret) => secret.name === name);
  ok(
    "4. ★ Secret NODE in the graph, found by search, and the keeper's own text untouched",
    ...allHold(
      matches(node, { keeper, knownBy, keptFrom }),
      isFoundBy('photograph', 'secret', name),
      matches(storedRowOf('character', keeper), { secrets: BLOB }),
    ),
  );
}

function checkFacts({ ok }: Recorder, promotion: PromotionSummary): void {
  ok('5. AC-4 ★ CHECKABLE: 14 facts, all fresh', ...factsAreFresh(promotion, [photograph, 9], [suitor, 5]));
  const edit = `UPDATE secret_profiles SET current_status = 'burnt' WHERE name = '${PHOTOGRAPH.name}'`;
  ok('6. ★ CONTROL: an edit by hand makes its fact stale', ...goesStaleAfter(edit, photograph, 'currentStatus'));
  ok('7. CITATIONS RESOLVE across a line break', ...citesExactly(photograph, 'leverage', Q_LEVERAGE));
  ok(
    '7b. ★ CORROBORATION: two passages make one fact with two citations',
    ...allHold(
      citesExactly(photograph, 'content', Q_CONTENT_1, Q_CONTENT_2),
      matches(promotion, { factsCorroborated: 1 }),
    ),
  );
  ok(
    '8. NOTHING DROPPED IN SILENCE: every list and unknown key is counted',
    ...skippedOnly(promotion, {
      'not-provenanceable': ['aliases', 'knownBy', 'keptFrom', 'keptFrom'],
      'not-on-row': Object.keys(UNKNOWN_KEYS),
    }),
  );
  ok(
    '8b. ★ THE INFERRED SECRET cites nothing and points at its chunk',
    ...allHold(matches(factOf(suitor, 'content'), { confidence: 'medium' }), ...factsOf(suitor).map(isOnlyReasoned)),
  );
  ok('9. PROVISIONAL: no fact is ratified', ...areProvisional(photograph, suitor));
}

const DOMAIN = {
  name: 'SECRET',
  banner: 'SECRET smoke — the first-class secret domain (18-03)',
  kind: 'secret',
  kindBefore: 'prop',
  olderKind: 'draft',
} as const;

/** A secret that was read becomes a subject of its own, with who keeps it, who knows it and who must not. */
export const runSecretDomainSmoke = (): Promise<0 | 1> =>
  domainSelfCheck(DOMAIN, async (recorder, graph) => {
    getDatabase().insert(schema.characterProfiles).values({ name: KEEPER, secrets: BLOB }).run();
    const promotion = await readAndPromote(graph, seedDocument('The Harbour Affair', DOC), phraseExtractor(ITEMS));
    recorder.ok(
      '2. AC-3 THE SECRETS CROSS THE FIREWALL: three items, two secrets',
      ...promotedAll(promotion, 'secret', 2),
    );
    await checkRecord(recorder, graph);
    checkFacts(recorder, promotion);
    await checkPoorCandidates(recorder, graph, {
      kind: 'secret',
      number: 10,
      offCatalogue: UNKNOWN_KEYS,
      nameless: { content: 'a nameless concealment' },
    });
    const { promoted, factsWritten, factsCorroborated } = promotion;
    return `SECRET ${promoted} ${factsWritten} — all assertions PASS (${citationTally(photograph, suitor)}; corroborated: ${factsCorroborated})`;
  });
