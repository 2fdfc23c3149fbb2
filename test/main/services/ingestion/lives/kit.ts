import { expect, test } from 'vitest';
import { listFactsForSubject } from '../../../../../src/main/db/queries/facts/bibleFacts';
import { SUBJECT_ROWS } from '../../../../../src/main/db/queries/facts/subjectRows';
import {
  listCandidatesByStatus,
  updateCandidateStatusBulk,
} from '../../../../../src/main/db/queries/ingestion/candidates';
import { finishRun, openRun, recordModelUsed } from '../../../../../src/main/db/queries/ingestion/ingestionRuns';
import {
  type ScriptedExtractor,
  scriptedExtractor,
  worthyClassifier,
} from '../../../../../src/main/runs/ingestion/kit/engines';
import type { GraphClient } from '../../../../../src/main/services/graph/GraphClient';
import { EDGE_KEYS } from '../../../../../src/main/services/ingestion/findings/recordFields';
import { dispositionForHand } from '../../../../../src/main/services/ingestion/ingestDisposition';
import { runPromotion } from '../../../../../src/main/services/ingestion/promotion';
import { runIngestionFunnel } from '../../../../../src/main/services/ingestion/reading/funnel';
import { promoteAgainIn } from '../../../../../src/main/services/ingestion/tasks/promotionTask';
import { asList } from '../../../../../src/shared/common/unknownValues';
import { isPendingCitation } from '../../../../../src/shared/facts/evidence';
import type { PromotionSummary } from '../../../../../src/shared/types/ingestion/promotion';
import { emptySeriesForEachTest } from '../../../emptySeries';
import { graphForAllTests } from '../../../graphs';
import { pasteAnswers } from './pasting';
import { extract, inFirstWords, isConcluded, KEYS, LISTS, readAll, retell, sentencesOf, type Told } from './sentences';

/**
 * An author's evenings, each in one line. On an evening she hands in her novel, says yes to all that she is asked, and
 * promotes it. What a sentence tells is found in it, and said with the same sentence afterwards:
 *
 *   { life: 'whoever was missing comes back',
 *     evenings: ['Storm: Wren is missing. / Mill', '… / Ford: Wren is alive.'],      “…” is the text of the evening before
 *     asked: 'Wren is alive.',       what waited for her on the last evening, and nothing else ('' for nothing)
 *     bible: 'Wren is alive.' }      what the bible says in the end
 *
 * A text with other chapters is another book: 'Storm / Mill / Ford' is her first novel, and 'Inn / Quay / Well' the next. "Again,"
 * and "Still," are only other words for the same. `asked` goes by the last text that she has handed in.
 *
 * A model that reads a sentence again says the same in other words, and leaves out what the bible has (`retell`). Those words make
 * no difference to what is expected here.
 *
 * `sentences.ts` lists what a sentence can tell, and `acts.ts` what else she may do on an evening.
 */

const WORDS =
  'tide lamp rope salt gull mast quay bell stone reed oar net sail drum coal moss fern crow pike wren'.split(' ');

/** A chapter that is longer than a passage. What it tells stands in the middle, in one paragraph. */
function chapter(heading: string, title: string, told: string): string {
  const lines = Array.from({ length: 60 }, (_, n) => {
    const [one, other] = [WORDS[n % 20], WORDS[(n * 7 + title.length) % 20]];
    return `In ${title} number ${n} the ${one} and the ${other} were counted before the ${title} came to rest once more.`;
  });
  const paragraphs = Array.from({ length: 10 }, (_, n) => lines.slice(n * 6, n * 6 + 6).join(' '));
  return [heading, ...paragraphs.toSpliced(5, 0, told)].filter(Boolean).join('\n\n');
}

/** "Storm: Wren is alive. / Mill / Ford": the titles of the chapters, and what they tell beside their own sentences. */
function book(outline: string, first = 1, hasOnlyTitles = false): string {
  const chapters = outline.split(' / ').map((one) => one.split(': '));
  const headingOf = (title: string, at: number): string =>
    hasOnlyTitles ? `## ${title}` : `Chapter ${at + first}: ${title}`;
  return chapters
    .map(([title = '', ...told], at) => chapter(headingOf(title, at), title, told.join(': ')))
    .join('\n\n');
}

interface How {
  /** Her notes stand in no chapter. */
  as?: 'notes';
  /** She hands in only these chapters, of which the first has this number. */
  from?: number;
  /** Her chapters have no numbers, so that they make no book. */
  hasOnlyTitles?: true;
  /** Of a chapter, only its second half: a part that has no heading of its own. */
  secondHalf?: true;
  /** She takes these chapters for a manuscript, instead of a returning draft. */
  asManuscript?: true;
  /** What stands above the first chapter, as a foreword does. */
  above?: string;
  model?: string;
  /** She pastes the answers of an AI of her own, in packets of so many tokens. */
  pastes?: number;
  /** She does so only with these packets. */
  packets?: readonly number[];
  /** Read again, though nothing is new. */
  force?: boolean;
  hand?: string;
  /** A passage with this word in it has no answer on this evening. */
  unheard?: string;
  /** The reading ends early at a passage with this word in it. */
  breaksOff?: string;
  /** The model overlooks a sentence with this word in it. */
  overlooked?: string;
  /** What it has said of a sentence before, the model says again in the same words, also when the bible has it. */
  asBefore?: true;
  /** What the bible has, the model keeps to itself also of a new sentence, unless it is told that she has rewritten that. */
  onlyMissing?: true;
  /** What its file is called, and so the world that it tells of, if that is another (`hand: 'variant'`). */
  called?: string;
  /** What the model makes of a sentence, which it quotes all the same. */
  takes?: Record<string, string>;
  /** She says no to what a later chapter tells otherwise (`outrunNews`). */
  knowsTheEnd?: true;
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
  /** How often models have read each sentence. */
  timesRead: Map<string, number>;
}
export type Act = (series: Series) => unknown;

interface Life {
  life: string;
  evenings: readonly (string | Act)[];
  asked?: string;
  bible?: string;
  /** What is quoted for a fact in the end, or waits to be placed: `{ 'Wren is dead.': 'Wren is dead. Again, Wren is dead.' }`. */
  cites?: Record<string, string>;
}

let evenings = 0;

const say = (candidateType: string, payload: object): string =>
  JSON.stringify([candidateType, ...Object.entries(inFirstWords(payload)).sort()]);

export const listWaiting = (): string[] =>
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
export async function promote({ graph }: Series): Promise<PromotionSummary> {
  const ids = listCandidatesByStatus('pending').map(({ id }) => id);
  updateCandidateStatusBulk(ids, 'approved');
  return runPromotion(graph);
}

function countReading({ timesRead }: Series, sentence: string): number {
  const times = (timesRead.get(sentence) ?? 0) + 1;
  timesRead.set(sentence, times);
  return times;
}

/** She hands in a text, and answers what she is asked. */
export const evening =
  (
    outline: string,
    {
      as,
      from,
      hasOnlyTitles,
      secondHalf,
      asManuscript,
      above = '',
      model = 'big',
      pastes,
      packets,
      force,
      hand = 'author',
      unheard,
      breaksOff,
      overlooked,
      takes,
      asBefore,
      onlyMissing,
      called,
      knowsTheEnd,
      answer,
    }: How = {},
  ): Act =>
  async (series) => {
    const told = outline.replace('…', series.novel);
    const isNovel = !as && from === undefined;
    if (isNovel) series.novel = told;
    const chapters = book(told, from, hasOnlyTitles);
    const text = as
      ? `# Notes\n\n${told} ${'So say the notes. '.repeat(30)}`
      : `${above}\n\n${secondHalf ? chapters.split('\n\n').slice(5).join('\n\n') : chapters}`.trim();
    const materialKind = as ?? (isNovel || asManuscript ? 'prose' : 'chapter_draft');
    const runId = `evening ${++evenings}`;
    const isPasted = pastes !== undefined && !force;
    series.paid = 0;
    const extractor: ScriptedExtractor = scriptedExtractor((passage) => {
      series.paid += 1;
      if (unheard && passage.text.includes(unheard)) return null;
      if (breaksOff && passage.text.includes(breaksOff)) throw new Error('The model went away.');
      if (!isPasted) recordModelUsed(runId, model);
      const prior = extractor.inputs.at(-1)?.[3];
      const told = sentencesOf(passage.text.replace(/^(#.*|Chapter \d+: .*)$/gm, ''));
      return told
        .filter((one) => !overlooked || !one.includes(overlooked))
        .flatMap((one) => {
          const found = extract(one, takes?.[one]);
          const times = countReading(series, one);
          const rewritten = prior?.hints?.rewritten.get(passage.id)?.now ?? [];
          const isNew = onlyMissing ? rewritten.some((sentence) => one.includes(sentence)) : times === 1;
          return isNew || asBefore ? found : found.flatMap((item) => retell(item, times, prior));
        });
    });
    const input = {
      text,
      title: called ?? `${as ?? 'salt'}.txt`,
      book: { title: 'Salt', logline: '' },
      materialKind,
      nonCanonical: hand === 'variant',
      ...(hand === 'ai' && { who: { who: 'llm' as const, whoName: model } }),
      promoteAgain: promoteAgainIn(series.graph),
    };
    async function readByService(): Promise<void> {
      const disposition = dispositionForHand(hand);
      openRun({ id: runId, kind: 'ingest', hand, disposition, provider: 'anthropic', materialKind });
      await runIngestionFunnel(
        { ...input, runId, force, readerModels: [model] },
        { classifier: worthyClassifier(), extractor },
      );
    }
    const reading = isPasted
      ? pasteAnswers({ ...input, hand, model, extractor, sizeTokens: pastes, only: packets })
      : readByService();
    await (breaksOff ? expect(reading).rejects.toThrow('The model went away.') : reading);
    if (!isPasted) finishRun(runId, 'done');
    series.asked = listWaiting();
    if (answer === 'later') return;
    const outrun = listCandidatesByStatus('pending').filter((one) =>
      one.fieldProvenance.some((entry) => entry.isOutrun),
    );
    if (knowsTheEnd)
      updateCandidateStatusBulk(
        outrun.map(({ id }) => id),
        'rejected',
      );
    if (!answer) return promote(series);
    const ids = listCandidatesByStatus('pending').map(({ id }) => id);
    updateCandidateStatusBulk(ids, answer === 'no' ? 'rejected' : 'approved');
  };

function recordOf({ candidateType, title, payload }: Told): object {
  const keys = EDGE_KEYS[candidateType as 'relationship']?.map((key) => payload[key]);
  const row = inFirstWords(SUBJECT_ROWS[candidateType as 'character']?.(keys?.join('|') ?? title) ?? {});
  const shown = Object.keys(payload).filter((field) => !KEYS.includes(field));
  return Object.fromEntries(
    shown.map((field) => [field, LISTS.includes(field) ? asList(JSON.parse(String(row[field] ?? '[]'))) : row[field]]),
  );
}

export const beginSeries = (graph: GraphClient): Series => ({
  graph,
  novel: '',
  asked: [],
  paid: 0,
  timesRead: new Map(),
});

/** What the bible says of whatever these sentences tell, and what they say themselves. */
export function compareBible(sentences: string): Record<'bible' | 'told', object[]> {
  const told = readAll(sentences);
  const valuesOf = ({ payload }: Told) =>
    Object.fromEntries(Object.entries(payload).filter(([field]) => !KEYS.includes(field)));
  return { bible: told.map(recordOf), told: told.map(valuesOf) };
}

/** Whatever only seems to be so in the end is concluded. */
export function expectCited(sentence: string, quoted: string): void {
  const [{ candidateType, title, payload }] = readAll(sentence) as [Told];
  const { name, from, to, type, ...told } = payload;
  const facts = listFactsForSubject(candidateType, from ? [from, to, type].join('|') : title);
  const cited = facts
    .filter(({ field }) => field in told)
    .map(({ field, assertedValue, origin, evidence, context }) => ({
      [field]: inFirstWords(assertedValue),
      isInferred: origin === 'inferred',
      quoted: [...evidence, ...context.filter(({ locator }) => isPendingCitation(locator))]
        .map(({ quote }) => quote.replace(/\.?$/, '.'))
        .sort(),
    }));
  expect(cited).toEqual([{ ...told, isInferred: isConcluded(sentence), quoted: sentencesOf(quoted).sort() }]);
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
