import { expect, test } from 'vitest';
import { listFactsForSubject, setFactCanonical } from '../../../../../src/main/db/queries/facts/bibleFacts';
import { SUBJECT_ROWS } from '../../../../../src/main/db/queries/facts/subjectRows';
import {
  listAllCandidates,
  listCandidatesByStatus,
  updateCandidate,
  updateCandidateStatusBulk,
} from '../../../../../src/main/db/queries/ingestion/candidates';
import { finishRun, openRun, recordModelUsed } from '../../../../../src/main/db/queries/ingestion/ingestionRuns';
import { listCharacterProfiles } from '../../../../../src/main/db/queries/records/characters/characterProfiles';
import { listBooks } from '../../../../../src/main/db/queries/sections/books';
import { listChapters } from '../../../../../src/main/db/queries/sections/chapters';
import { getSectionTexts, updateSectionBody } from '../../../../../src/main/db/queries/sections/sections';
import { scriptedExtractor, worthyClassifier } from '../../../../../src/main/runs/ingestion/kit/engines';
import { inferred, item, revealed } from '../../../../../src/main/runs/ingestion/kit/items';
import type { GraphClient } from '../../../../../src/main/services/graph/GraphClient';
import { deletedWrite } from '../../../../../src/main/services/history/savedWrites';
import { mergeSubject } from '../../../../../src/main/services/identity/mergeSubject';
import { renameSubject } from '../../../../../src/main/services/identity/rename';
import { runChapterSpineDetection } from '../../../../../src/main/services/ingestion/chapterSpineRun';
import { runConsolidation } from '../../../../../src/main/services/ingestion/consolidation';
import { settleHeld, settleWaiting } from '../../../../../src/main/services/ingestion/earlierFindings/settleWaiting';
import { EDGE_KEYS } from '../../../../../src/main/services/ingestion/findings/recordFields';
import { dispositionForHand } from '../../../../../src/main/services/ingestion/ingestDisposition';
import { runPromotion } from '../../../../../src/main/services/ingestion/promotion';
import { runIngestionFunnel } from '../../../../../src/main/services/ingestion/reading/funnel';
import { toResolution } from '../../../../../src/main/services/lanes/consolidationResolver';
import { updateStoryArc } from '../../../../../src/main/services/records/arcGraph';
import {
  createCharacter,
  deleteCharacterRows,
  updateCharacter,
} from '../../../../../src/main/services/records/characters/characters';
import { asList } from '../../../../../src/shared/common/unknownValues';
import { isPendingCitation } from '../../../../../src/shared/facts/evidence';
import type { CandidateType, ExtractedItem } from '../../../../../src/shared/types/ingestion/extraction';
import { emptySeriesForEachTest } from '../../../emptySeries';
import { graphForAllTests } from '../../../graphs';

/**
 * An author's evenings, each in one line. On an evening she hands in her novel, says yes to all that she is asked, and
 * promotes it. What a sentence tells is found in it, and said with the same sentence afterwards:
 *
 *   { life: 'whoever was missing comes back',
 *     evenings: ['Storm: Wren is missing. / Mill', '… / Ford: Wren is alive.'],      “…” is the text of the evening before
 *     asked: 'Wren is alive.',       what waited for her on the last evening, and nothing else ('' for nothing)
 *     bible: 'Wren is alive.' }      what the bible says in the end
 *
 * | Wren is dead. Wren is a nurse.          | her status, her trade                                  |
 * | Again, Wren is dead. Wren is dead by now. | the same in other words                              |
 * | Wren seems dead.                        | the same, but only concluded, without a quotation      |
 * | Wren must be dead.                      | the same, quoted so freely that a person has to place it |
 * | Wren may be dead.                       | the same, without a word on where it says so           |
 * | Wren's greatest fear: water.            | any field, of whatever `THINGS` doesn't call otherwise |
 * | Tom has the ring. The fire is out.      | who has a thing; how an arc or a secret stands         |
 * | Ada and Tom are cold.                   | their tie, under another title for each order of names |
 * | Ada and Tom seem cold.                  | the same, but only concluded                           |
 * | Ada and Tom are cold friends.           | another tie under the same title                       |
 * | Ada loves Tom dearly since May.         | a tie that goes one way, and may say since when        |
 * | Ada raises Tom gently.                  | another such tie: see `TIES`                           |
 * | The mill lies in the marsh.             | a place inside another                                 |
 * | Ada can swim well.                      | a skill, and how good she is at it                     |
 * | The gun pays off: Ada shoots.           | a setup                                                |
 * | The ball's participants: Ada and Tom.   | a scene                                                |
 * | Zed comes by.                           | that he is there, and nothing else of him              |
 */

const THINGS: Record<string, CandidateType> = {
  'The ring': 'prop',
  'The mill': 'location',
  'The barn': 'location',
  'The fire': 'story_arc',
  'The blaze': 'story_arc',
  'The gun': 'setup_payoff',
  'The pistol': 'setup_payoff',
  'The will': 'secret',
  'The ball': 'scene',
  'The old will': 'secret',
  'The last will': 'secret',
  'The remark': 'commentary',
};
const LISTS = ['aliases', 'speechPatterns', 'knownBy', 'keptFrom', 'participants'];
const TRADE = /^(?:an?|the) /;
/** Of the last, no series has heard. */
const TIES: Record<string, string> = { raises: 'PARENT_OF', obeys: 'CHILD_OF', teaches: 'MENTOR_OF', haunts: 'HAUNTS' };

type Told = Pick<ExtractedItem, 'candidateType' | 'title' | 'payload'>;

function found(name: string, field: string, value: string): Told {
  const title = name.replace(/^the /, 'The ');
  const payload = { name: title, [field]: LISTS.includes(field) ? value.split(' and ') : value };
  return { candidateType: THINGS[title] ?? 'character', title, payload };
}

/** What a sentence tells, if anything. */
function readSentence(sentence: string): Told | undefined {
  const words = sentence.replace(/^[\w ]+, /, '').replace(/( by now)?\.$/, '');
  const [, one = '', other = '', dynamic = ''] = /^(\w+) and (\w+) (?:are|seem) (.+)$/.exec(words) ?? [];
  if (dynamic) {
    const [from, to] = [one, other].sort();
    const type = dynamic.endsWith(' friends') ? 'KNOWS' : 'LOVES';
    return {
      candidateType: 'relationship',
      title: `${one} and ${other}`,
      payload: { from, to, type, dynamic: dynamic.replace(' friends', '') },
    };
  }
  const [, holder = '', thing = ''] = /^(\w+) has (the \w+)$/.exec(words) ?? [];
  if (thing) return found(thing, 'currentHolder', holder);
  const [, owner = '', field = '', value = ''] = /^(.+?)'s ([\w ]+): (.+)$/.exec(words) ?? [];
  if (value)
    return found(
      owner,
      field.replace(/ (\w)/g, (_, letter: string) => letter.toUpperCase()),
      value,
    );
  const [, lover = '', loved = '', how, since] =
    /^(\w+) loves (\w+)(?: (?!since )(\w+))?(?: since (\w+))?$/.exec(words) ?? [];
  if (loved)
    return {
      candidateType: 'relationship',
      title: `${lover} and ${loved}`,
      payload: { from: lover, to: loved, type: 'LOVES', ...(how && { dynamic: how }), ...(since && { since }) },
    };
  const [, doer = '', verb = '', whom = '', manner = ''] = /^(\w+) (\w+) (\w+) (\w+)$/.exec(words) ?? [];
  const type = TIES[verb];
  if (type)
    return {
      candidateType: 'relationship',
      title: `${doer} and ${whom}`,
      payload: { from: doer, to: whom, type, dynamic: manner },
    };
  const [, child = '', parent = ''] = /^(.+) lies in (.+)$/.exec(words) ?? [];
  if (parent) {
    const [inner = '', outer] = [child, parent].map((place) => place.replace(/^the /, 'The '));
    return { candidateType: 'containment', title: inner, payload: { child: inner, parent: outer, status: 'within' } };
  }
  const [, character = '', skill = '', level = ''] = /^(\w+) can (\w+) (\w+)$/.exec(words) ?? [];
  if (skill) return { candidateType: 'skill', title: skill, payload: { character, skill, level } };
  const [, setup = '', payoff = ''] = /^(The \w+) pays off: (.+)$/.exec(words) ?? [];
  if (setup) return { candidateType: 'setup_payoff', title: setup, payload: { setup, payoff } };
  const [, guest = ''] = /^(\w+) comes by$/.exec(words) ?? [];
  if (guest) return { candidateType: 'character', title: guest, payload: { name: guest } };
  const [, name = '', what = ''] = /^(.+?) (?:is|seems|must be|may be) (.+)$/.exec(words) ?? [];
  if (!what) return undefined;
  return TRADE.test(what) ? found(name, 'occupation', what.replace(TRADE, '')) : found(name, 'currentStatus', what);
}

const sentencesOf = (text: string): string[] => (text.match(/[^.]+\./g) ?? []).map((one) => one.trim());

/** What a life expects has to be said so that it can be read, or nothing would be compared. */
const readAll = (sentences: string): Told[] =>
  sentencesOf(sentences).map((sentence) => {
    const told = readSentence(sentence);
    if (!told) throw new Error(`"${sentence}" tells nothing that can be compared.`);
    return told;
  });

function extract(sentence: string, meaning = sentence): ExtractedItem[] {
  const told = readSentence(meaning);
  if (!told) return [];
  const { candidateType, title, payload } = told;
  const keys = ['name', 'from', 'to', 'type', 'character', 'skill', 'child', 'parent'];
  const isSourced = !/ may be /.test(sentence);
  const fields = Object.keys(payload).filter((field) => isSourced && !keys.includes(field));
  const isConcluded = / seems? /.test(sentence);
  const quote = / must be /.test(sentence) ? `At midnight, alas, ${sentence}` : sentence;
  return [
    item(
      candidateType,
      title,
      payload,
      fields.map((field) => (isConcluded ? inferred(field) : revealed(field, quote))),
    ),
  ];
}

const WORDS =
  'tide lamp rope salt gull mast quay bell stone reed oar net sail drum coal moss fern crow pike wren'.split(' ');

/** A chapter that is longer than a passage. What it tells stands in the middle, in one paragraph. */
function chapter(number: number, title: string, told: string): string {
  const lines = Array.from({ length: 60 }, (_, n) => {
    const [one, other] = [WORDS[n % 20], WORDS[(n * 7 + title.length) % 20]];
    return `In ${title} number ${n} the ${one} and the ${other} were counted before the ${title} came to rest once more.`;
  });
  const paragraphs = Array.from({ length: 10 }, (_, n) => lines.slice(n * 6, n * 6 + 6).join(' '));
  return [`Chapter ${number}: ${title}`, ...paragraphs.toSpliced(5, 0, told)].filter(Boolean).join('\n\n');
}

/** "Storm: Wren is alive. / Mill / Ford": the titles of the chapters, and what they tell beside their own sentences. */
function book(outline: string, first = 1): string {
  const chapters = outline.split(' / ').map((one) => one.split(': '));
  return chapters.map(([title = '', ...told], at) => chapter(at + first, title, told.join(': '))).join('\n\n');
}

interface How {
  /** Her notes stand in no chapter. */
  as?: 'notes';
  /** She hands in only these chapters, of which the first has this number. */
  from?: number;
  /** What stands above the first chapter, as a foreword does. */
  above?: string;
  model?: string;
  /** Read again, though nothing is new. */
  force?: boolean;
  hand?: string;
  /** A passage with this word in it has no answer on this evening. */
  unheard?: string;
  /** The model overlooks a sentence with this word in it. */
  overlooked?: string;
  /** What its file is called, and so the world that it tells of, if that is another (`hand: 'variant'`). */
  called?: string;
  /** What the model makes of a sentence, which it quotes all the same. */
  takes?: Record<string, string>;
  /** She says yes to all of it and promotes it, but for these. */
  answer?: 'no' | 'later' | 'yes, and promotes nothing';
}

interface Series {
  graph: GraphClient;
  /** Her novel as she has handed it in last. */
  novel: string;
  /** What waited for her on the last evening. */
  asked: string[];
  /** How many passages a model was paid for on the last evening. */
  paid: number;
}
type Act = (series: Series) => unknown;

interface Life {
  life: string;
  evenings: readonly (string | Act)[];
  asked?: string;
  bible?: string;
  /** What is quoted for a fact in the end, or waits to be placed: `{ 'Wren is dead.': 'Wren is dead. Again, Wren is dead.' }`. */
  cites?: Record<string, string>;
}

let evenings = 0;

const NOT_ASKED = ['name', 'from', 'to', 'type', 'character', 'skill', 'child', 'parent'];
const say = (candidateType: string, payload: object): string =>
  JSON.stringify([
    candidateType,
    ...Object.entries(payload)
      .filter(([field]) => !NOT_ASKED.includes(field))
      .sort(),
  ]);

const listWaiting = (): string[] =>
  listCandidatesByStatus('pending')
    .map(({ candidateType, payload }) => say(candidateType, payload))
    .sort();

/** The same of what these sentences tell, one for each subject. */
function listTold(sentences: string): string[] {
  const told = new Map<string, Told>();
  for (const one of readAll(sentences)) {
    const key = `${one.candidateType} ${one.title}`;
    told.set(key, { ...one, payload: { ...told.get(key)?.payload, ...one.payload } });
  }
  return [...told.values()].map(({ candidateType, payload }) => say(candidateType, payload)).sort();
}

/** She says yes to all that waits, and promotes it. */
export async function promote({ graph }: Series): Promise<void> {
  const ids = listCandidatesByStatus('pending').map(({ id }) => id);
  updateCandidateStatusBulk(ids, 'approved');
  await runPromotion(graph);
}

/** She hands in a text, and answers what she is asked. */
export const evening =
  (
    outline: string,
    {
      as,
      from,
      above = '',
      model = 'big',
      force,
      hand = 'author',
      unheard,
      overlooked,
      takes,
      called,
      answer,
    }: How = {},
  ): Act =>
  async (series) => {
    const told = outline.replace('…', series.novel);
    const isNovel = !as && from === undefined;
    if (isNovel) series.novel = told;
    const text = as
      ? `# Notes\n\n${told} ${'So say the notes. '.repeat(30)}`
      : `${above}\n\n${book(told, from)}`.trim();
    const materialKind = as ?? (isNovel ? 'prose' : 'chapter_draft');
    const runId = `evening ${++evenings}`;
    openRun({
      id: runId,
      kind: 'ingest',
      hand,
      disposition: dispositionForHand(hand),
      provider: 'anthropic',
      materialKind,
    });
    series.paid = 0;
    const extractor = scriptedExtractor((passage) => {
      series.paid += 1;
      if (unheard && passage.text.includes(unheard)) return null;
      recordModelUsed(runId, model);
      const told = sentencesOf(passage.text.replace(/^(#.*|Chapter \d+: .*)$/gm, ''));
      return told
        .filter((one) => !overlooked || !one.includes(overlooked))
        .flatMap((one) => extract(one, takes?.[one]));
    });
    const input = {
      text,
      title: called ?? `${as ?? 'salt'}.txt`,
      book: { title: 'Salt', logline: '' },
      runId,
      materialKind,
      force,
    };
    await runIngestionFunnel(
      { ...input, readerModels: [model], nonCanonical: hand === 'variant' },
      { classifier: worthyClassifier(), extractor },
    );
    finishRun(runId, 'done');
    series.asked = listWaiting();
    if (answer === 'later') return;
    if (!answer) return promote(series);
    const ids = listCandidatesByStatus('pending').map(({ id }) => id);
    updateCandidateStatusBulk(ids, answer === 'no' ? 'rejected' : 'approved');
  };

/** Somebody changes the bible itself: the ghostwriter, or she. */
const changeBible =
  (actor: 'tool' | 'human') =>
  (sentence: string): Act =>
  async ({ graph }) => {
    const { candidateType, title, payload } = readSentence(sentence) ?? found(sentence, 'notes', '');
    const { name, ...changes } = payload;
    await (candidateType === 'story_arc' ? updateStoryArc : updateCharacter)(graph, title, changes, actor);
  };
export const ghostwriter = changeBible('tool');
export const author = changeBible('human');

/** She takes a sentence out of its chapter here, or writes another in its place. */
export const strike =
  (sentence: string, instead = 'It rained.'): Act =>
  () => {
    for (const { id, body } of listBooks().flatMap((one) => getSectionTexts(listChapters(one.id).map(({ id }) => id))))
      if (body.includes(sentence)) updateSectionBody(id, body.replace(sentence, instead));
  };

/** She types into a card that waits for her. */
export const correct =
  (title: string, payload: Record<string, unknown>, newTitle?: string): Act =>
  () => {
    for (const one of listCandidatesByStatus('pending').filter((each) => each.title === title))
      updateCandidate(one.id, { payload: { ...one.payload, ...payload }, ...(newTitle && { title: newTitle }) });
  };

/** Two names of one person in the bible. */
export const merge =
  (from: string, into: string): Act =>
  () =>
    mergeSubject('character', from, into);

/** She answers the last card of this name that waits, or puts the last one that she has answered back among them. */
export const rule =
  (title: string, status: 'approved' | 'rejected' | 'pending'): Act =>
  () => {
    const isPutBack = status === 'pending';
    const cards = listAllCandidates().filter((one) => one.title === title && (one.status !== 'pending') === isPutBack);
    updateCandidateStatusBulk(
      cards.slice(-1).map(({ id }) => id),
      status,
    );
  };

/** She has the chapters of her texts detected. */
export const detect: Act = async (series) => {
  await runChapterSpineDetection();
  series.asked = listWaiting();
};

/** She promotes only what she has said yes to so far. */
export const promoteApproved: Act = async (series) => {
  await runPromotion(series.graph);
  await settleHeld();
  series.asked = listWaiting();
};

/** She gives somebody another name in the bible, and what waits is settled by it. */
export const rename =
  (from: string, to: string): Act =>
  async (series) => {
    renameSubject('character', from, to);
    await settleWaiting();
    series.asked = listWaiting();
  };

/** Consolidate makes one card of the first two that wait. */
export const consolidate =
  (name: string): Act =>
  () =>
    runConsolidation({
      resolver: {
        resolve: async () => [
          toResolution('cluster-0', { groups: [{ canonical_title: name, member_indexes: [0, 1], payload: {} }] }),
        ],
      },
      book: { title: 'Salt', logline: '' },
    });

function recordOf({ candidateType, title, payload }: Told): object {
  const keys = EDGE_KEYS[candidateType as 'relationship']?.map((key) => payload[key]);
  const row = SUBJECT_ROWS[candidateType as 'character']?.(keys?.join('|') ?? title) ?? {};
  const shown = Object.keys(payload).filter((field) => !NOT_ASKED.includes(field));
  return Object.fromEntries(
    shown.map((field) => [field, LISTS.includes(field) ? asList(JSON.parse(String(row[field] ?? '[]'))) : row[field]]),
  );
}

export const beginSeries = (graph: GraphClient): Series => ({ graph, novel: '', asked: [], paid: 0 });

/** What the bible says of whatever these sentences tell, and what they say themselves. */
export function compareBible(sentences: string): Record<'bible' | 'told', object[]> {
  const told = readAll(sentences);
  const valuesOf = ({ payload }: Told) =>
    Object.fromEntries(Object.entries(payload).filter(([field]) => !NOT_ASKED.includes(field)));
  return { bible: told.map(recordOf), told: told.map(valuesOf) };
}

/** Whatever only seems to be so in the end is concluded. */
function expectCited(sentence: string, quoted: string): void {
  const { candidateType, title, payload } = readSentence(sentence) ?? found(sentence, 'notes', '');
  const { name, from, to, type, ...told } = payload;
  const facts = listFactsForSubject(candidateType, from ? [from, to, type].join('|') : title);
  const cited = facts
    .filter(({ field }) => field in told)
    .map(({ field, assertedValue, origin, evidence, context }) => ({
      [field]: assertedValue,
      isConcluded: origin === 'inferred',
      quoted: [...evidence, ...context.filter(({ locator }) => isPendingCitation(locator))]
        .map(({ quote }) => quote.replace(/\.?$/, '.'))
        .sort(),
    }));
  expect(cited).toEqual([{ ...told, isConcluded: / seems /.test(sentence), quoted: sentencesOf(quoted).sort() }]);
}

async function lead({ evenings, asked, bible = '', cites = {} }: Life, graph: GraphClient): Promise<void> {
  const series = beginSeries(graph);
  for (const one of evenings) await (typeof one === 'string' ? evening(one) : one)(series);
  if (asked !== undefined) expect(series.asked).toEqual(listTold(asked));
  const compared = compareBible(bible);
  expect(compared.bible).toEqual(compared.told);
  for (const [sentence, quoted] of Object.entries(cites)) expectCited(sentence, quoted);
}

/** Each life in a series of its own. */
export function leadLives(lives: readonly Life[]): void {
  const graph = graphForAllTests();
  emptySeriesForEachTest();
  test.each(lives.map((one) => [one.life, one] as const))('%s', (_, life) => lead(life, graph));
}

/** Those who only stand in the bible, as ties need them. */
export const enter =
  (...names: string[]): Act =>
  async ({ graph }) => {
    for (const name of names) await createCharacter(graph, { name });
  };

/** Who stands in the bible by now, and nobody else. */
export const cast =
  (...names: string[]): Act =>
  () =>
    expect(new Set(listCharacterProfiles().map(({ name }) => name))).toEqual(new Set(names));

/** She leaves what the bible says of somebody out of the canon. */
export const outOfCanon =
  (name: string): Act =>
  () => {
    for (const { id } of listFactsForSubject('character', name)) setFactCanonical(id, false, 'human');
  };

/** She deletes somebody from the bible. */
export const remove =
  (name: string): Act =>
  ({ graph }) =>
    deletedWrite('character', name, () => deleteCharacterRows(graph, name));

/** What the bible says of this cites these words by now, and no others. */
export const cites =
  (...sentences: [string, ...string[]]): Act =>
  () =>
    expectCited(sentences[0], sentences.join(' '));
