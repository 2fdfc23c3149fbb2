import { CANDIDATE_TYPES } from '../../../../shared/types/ingestion/extraction';
import type { PromotionSummary } from '../../../../shared/types/ingestion/promotion';
import {
  countCharacterSkills,
  deleteCharacterSkill,
  listSkillsFor,
  upsertCharacterSkill,
} from '../../../db/queries/records/characters/characterSkills';
import { renderFieldCatalog } from '../../../services/ai/extractionPrompt/systemBlocks';
import { skillSubjectRef } from '../../../services/facts/authoredWrites';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { storedRowOf } from '../../../services/ingestion/findings/recordFields';
import { runPromotion } from '../../../services/ingestion/promotion';
import { runExtraction } from '../../../services/ingestion/reading/extraction';
import { addCharacterSkill, getCharacterSkills } from '../../../services/records/characters/characterSkills';
import { createCharacter } from '../../../services/records/characters/characters';
import { rebuildGraphFromSqlite } from '../../../services/series/GraphRebuilder';
import { CLOSINGS } from '../../kit/closings';
import { withGraph } from '../../kit/graph';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../../kit/selfCheck';
import { withSeriesFile } from '../../kit/series';
import { allHold, countOf, matches } from '../../kit/verdicts';
import { approveAllPending, BOOK, item, phraseExtractor, revealed, seedDocument } from '../kit';
import { citesExactly, factOf, factsOf, type Subject } from './subjectChecks';

const [KELLOW, GORST] = ['Thaddeus Kellow', 'Colonel Gorst'];
const Q_BOXING = 'Kellow was a fair hand at boxing';
const Q_SINGLESTICK = 'no mean singlestick player';
const DOC = `# Lomax Street — the tenant

## His accomplishments
${Q_BOXING}, as half the district had learnt.
He was also ${Q_SINGLESTICK}.
`;

const skillOf = (character: string, skill: string): Subject => ['skill', skillSubjectRef(character, skill)];
const [boxing, singlestick] = [skillOf(KELLOW, 'boxing'), skillOf(KELLOW, 'singlestick')];
const VIOLIN_ONLY = { edges: [{ name: 'the violin', level: 'expert' }] };

const found = (title: string, quote: string, payload: Record<string, string>) =>
  item('skill', title, payload, [revealed('level', quote)]);

const ITEMS = {
  singlestick: [
    found('Kellow · boxing', Q_BOXING, { character: KELLOW, skill: 'boxing', level: 'a fair hand' }),
    found('Kellow · singlestick', Q_SINGLESTICK, { character: KELLOW, skill: 'singlestick' }),
    found('Gorst · marksmanship', Q_BOXING, { character: GORST, skill: 'marksmanship', level: 'deadly' }),
  ],
};

const edgesIn = async (graph: GraphClient) => ({ edges: await getCharacterSkills(graph, KELLOW) });

async function checkAuthored({ ok }: Recorder, graph: GraphClient): Promise<void> {
  await addCharacterSkill(graph, KELLOW, 'the violin', 'expert', 'human');
  ok('2. an authored skill writes a row', ...matches({ rows: countCharacterSkills() }, { rows: 1 }));
  ok('2b. and an edge with its level', ...matches(await edgesIn(graph), VIOLIN_ONLY));
  const facts = factsOf(skillOf(KELLOW, 'the violin'));
  ok(
    '2c. and one authored, ratified fact',
    ...matches(
      { ...facts[0], facts: facts.length },
      { facts: 1, field: 'level', assertedValue: 'expert', origin: 'authored', ratified: true },
    ),
  );
}

async function checkRestart({ ok }: Recorder, restarted: GraphClient): Promise<void> {
  upsertCharacterSkill('Nobody', 'archery', 'expert');
  ok('3. a new graph holds no skill', ...matches(await edgesIn(restarted), { edges: [] }));
  const counts = await rebuildGraphFromSqlite(restarted);
  ok('3b. a rebuild restores the edge from its row', ...matches(await edgesIn(restarted), VIOLIN_ONLY));
  ok('3c. the skill of a missing character is counted apart', ...matches(counts, { skills: 1, skillsUnresolved: 1 }));
  ok('3d. and its row stays', ...matches({ rows: countCharacterSkills() }, { rows: 2 }));
  deleteCharacterSkill('Nobody', 'archery');
}

function checkPromoted({ ok }: Recorder, { promoted, declined, errors }: PromotionSummary): void {
  ok(
    '4b. two are promoted and one is declined, without an error',
    ...matches({ promoted, declined: declined.length, errors }, { promoted: 2, declined: 1, errors: [] }),
  );
  ok('4c. an extracted skill lands a row with its level', ...matches(storedRowOf(...boxing), { level: 'a fair hand' }));
  ok(
    '4d. and a revealed fact that cites the text',
    ...allHold(
      matches(factOf(boxing, 'level'), { assertedValue: 'a fair hand', context: [] }),
      citesExactly(boxing, 'level', Q_BOXING),
    ),
  );
  ok(
    '4e. an unrated skill is "unspecified", and cited all the same',
    ...allHold(
      matches(storedRowOf(...singlestick), { level: 'unspecified' }),
      matches(factOf(singlestick, 'level'), { assertedValue: 'unspecified' }),
      citesExactly(singlestick, 'level', Q_SINGLESTICK),
    ),
  );
  const bare = countOf(`bible_facts WHERE subject_kind = 'skill' AND (
    origin = 'revealed' AND id NOT IN (SELECT fact_id FROM bible_fact_evidence)
    OR origin = 'inferred' AND trim(reasoning) = '')`);
  ok('4f. no skill fact is bare', bare === 0, `bare=${bare}`);
  const authored = factsOf(boxing, singlestick).filter(({ origin }) => origin === 'authored');
  ok("5. promotion writes no fact in the author's name", authored.length === 0, authored);

  const refusal = declined.find(({ label }) => label === skillSubjectRef(GORST, 'marksmanship'));
  ok(
    '6. the skill of an unknown character is declined, by name',
    refusal?.reason === 'unresolvable-ref' && refusal.subjectKind === 'skill' && !!refusal.detail?.includes(GORST),
    declined,
  );
  const facts = countOf(`bible_facts WHERE subject_kind = 'skill' AND subject_ref LIKE '${GORST}|%'`);
  ok('6b. and nothing of it is written', ...matches({ rows: listSkillsFor(GORST), facts }, { rows: [], facts: 0 }));
  ok('7. a level is compared with its row', ...matches(factOf(boxing, 'level'), { stale: false }));
}

async function checkSkills(recorder: Recorder, graph: GraphClient): Promise<string> {
  const { ok } = recorder;
  await createCharacter(graph, { name: KELLOW });
  ok('1. a skill is a type of candidate', CANDIDATE_TYPES.includes('skill'), CANDIDATE_TYPES.join());
  const catalogue = renderFieldCatalog();
  ok(
    '1b. the model is taught its level',
    catalogue.includes('skill payload fields:\n- level'),
    `section present=${catalogue.includes('skill payload fields:')}`,
  );
  await checkAuthored(recorder, graph);
  await withGraph((restarted) => checkRestart(recorder, restarted));

  await runExtraction(seedDocument('Lomax Street notes', DOC), { extractor: phraseExtractor(ITEMS), book: BOOK });
  ok('4. a reading leaves three candidates', ...matches({ approved: approveAllPending() }, { approved: 3 }));
  const promotion = await runPromotion(graph);
  checkPromoted(recorder, promotion);
  const { promoted, declined, factsWritten } = promotion;
  return `\nSKILL: all assertions passed (${promoted} promoted, ${declined.length} declined, ${factsWritten} facts)`;
}

const RUN: SelfCheckOptions = {
  name: 'SKILL',
  banner: '\nSKILL — the thing a character can DO, made durable, provenanced and extractable (20-13)\n',
  closing: { ...CLOSINGS.ownLine, failed: (outcome) => `\n${CLOSINGS.ownLine.failed(outcome)}` },
};

/** What a character can do outlasts a restart and says where it came from, whether typed or read. */
export const runSkillSmoke = (): Promise<0 | 1> =>
  selfCheck(RUN, (recorder) => withSeriesFile(() => withGraph((graph) => checkSkills(recorder, graph))));
