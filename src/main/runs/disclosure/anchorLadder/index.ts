/*
 * Measures the largest ask that a series would give rise to and prints which models have room for
 * it. The widest passage and the longest revelation are read from a temporary copy of the
 * database, a cap from the environment may shorten the passage, and the candidates come from the
 * environment or from the list of installed models. The ladder is then priced and printed. An
 * empty passage or an error of the daemon ends in a refusal instead of a count.
 */
import { codePointCount, sliceByCodepoint } from '../../../../shared/common/codePoints';
import { byCodeUnits } from '../../../../shared/common/collator';
import { SPINELESS_WINDOW_CP } from '../../../../shared/disclosure/anchoring/windows';
import { listChapterPlaces } from '../../../db/queries/disclosure/chapterPlaces';
import { getDocument, listDocuments } from '../../../db/queries/facts/documents';
import { listSecretProfiles } from '../../../db/queries/records/secretProfiles';
import { getChapter } from '../../../db/queries/sections/chapters';
import { listModelSizes } from '../../../services/ai/ollama/ollamaContext';
import { overFile, printLines, refuse, withCopyOfSeries } from '../../kit/realSeries';
import { armFrom, readerFrom } from '../passFrame';
import { anchorContextDemand, priceAnchorModelLadder } from './anchorModelLadder';
import { ladderLines } from './ladderLines';

const NAME = 'ANCHOR_LADDER';
const { env } = process;

interface MeasuredWindow {
  passage: string;
  windowLabel: string;
}

/**
 * Sorts the given array in place, so hand it a list whose order no longer matters. Among equals
 * the earliest wins, as the sort is stable, and an empty list gives undefined.
 */
const largest = <Item>(items: Item[], sizeOf: (item: Item) => number): Item | undefined =>
  items.sort((a, b) => sizeOf(b) - sizeOf(a))[0];

/** The most that the anchoring pass would show a model of this series. */
function widestWindow(): MeasuredWindow {
  // Chapters without a document or without both bounds are dropped. The bounds are compared with
  // null because a chapter may start at 0, which a plain truth test would throw away.
  const spans = listChapterPlaces().flatMap(({ id, number, documentId, charStart, charEnd }) =>
    documentId && charStart !== null && charEnd !== null ? { id, number, documentId, charStart, charEnd } : [],
  );
  const widest = largest(spans, ({ charStart, charEnd }) => charEnd - charStart);
  // Without a single placed chapter the start of the longest document stands in, cut to the
  // spineless window. With no documents either, the passage is empty and printLadder refuses.
  if (!widest) {
    const longest = largest(listDocuments(), ({ codepointLength }) => codepointLength);
    return {
      passage: sliceByCodepoint(longest?.content ?? '', 0, SPINELESS_WINDOW_CP),
      windowLabel: `NO CHAPTER SPINE — the spineless window, ${SPINELESS_WINDOW_CP} cp`,
    };
  }
  const { id, number, documentId, charStart, charEnd } = widest;
  return {
    passage: sliceByCodepoint(getDocument(documentId)?.content ?? '', charStart, charEnd),
    windowLabel: `chapter #${number} "${getChapter(id)?.title}" [${charStart}-${charEnd})`,
  };
}

/**
 * Without any revelation the sentence is empty and the ladder is still priced, on the passage and
 * the fixed wording alone.
 */
function longestSentence() {
  const revealed = listSecretProfiles().filter(({ revelation }) => revelation !== '');
  const secret = largest(revealed, ({ revelation }) => revelation.length);
  return { revelationName: secret?.name ?? '(no secret in this corpus)', authorSentence: secret?.revelation ?? '' };
}

function capped({ passage, windowLabel }: MeasuredWindow): MeasuredWindow {
  // An unset variable becomes NaN and an empty one 0; both leave the window as it was, as do words
  // and negative numbers.
  const cap = Number(env.KELMO_ANCHOR_LADDER_WINDOW);
  if (!Number.isFinite(cap) || cap <= 0) return { passage, windowLabel };
  // The label keeps the cap and the true length together, so a floor from a shortened passage
  // cannot be mistaken for a measured one. A cap of 2000 on a passage of 9000 code points prices
  // 2000 and reports both.
  return {
    passage: sliceByCodepoint(passage, 0, cap),
    windowLabel: `⚠️ HYPOTHETICAL — ${cap} cp cap on ${windowLabel} (${codePointCount(passage)} cp actual)`,
  };
}

async function listCandidates(): Promise<string[]> {
  // Blank entries vanish, so "a, ,b," gives a and b. A variable holding nothing but commas counts
  // as unset.
  const named = (env.KELMO_ANCHOR_LADDER_MODELS ?? '').split(',').flatMap((tag) => tag.trim() || []);
  return named.length > 0 ? named : [...(await listModelSizes()).sizes.keys()].sort(byCodeUnits);
}

async function printLadder(dbPath: string): Promise<0 | 1> {
  // The database is read entirely inside this callback. What leaves it is plain text, so the slow
  // questions to the daemon come after the copy has served its purpose.
  const { widest, sentence } = await withCopyOfSeries(dbPath, () => ({
    widest: widestWindow(),
    sentence: longestSentence(),
  }));
  // Tested before the cap is applied, so the refusal concerns the series and not the setting.
  if (widest.passage === '') {
    printLines([
      '  🔴 NO DOCUMENT TEXT IN THIS DATABASE — either the series has none, or this is the',
      '     WRONG PATH. A floor measured from an empty passage is not a floor, so none is claimed.',
    ]);
    return refuse(NAME, 'nothing to measure');
  }
  const { passage, windowLabel } = capped(widest);
  const wording = { reader: readerFrom(env.KELMO_ANCHOR_LADDER_READER), arm: armFrom(env.KELMO_ANCHOR_LADDER_ARM) };
  // The demand is measured on the capped passage. The window is counted in code points, the
  // rendered ask in string length, so the two can differ for characters outside the basic plane.
  const ladder = await priceAnchorModelLadder({
    ...anchorContextDemand({ passage, ...sentence, ...wording }),
    candidates: await listCandidates(),
    windowChars: codePointCount(passage),
    windowLabel,
  });
  // The lines are printed before the daemon's error is looked at, so the measured floor is shown
  // even when no model could be priced.
  printLines(ladderLines(ladder));
  if (ladder.daemonError) return refuse(NAME, `no model could be priced: ${ladder.daemonError}`);
  const priced = ladder.rows.filter(({ pulled }) => pulled).length;
  console.log(`${NAME}_OK ${priced} priced, ${ladder.rows.length - priced} not pulled`);
  return 0;
}

/** Tells which of the installed models could anchor the secrets of a series, and on which graphics card. */
export function runAnchorLadder(dbPath: string): Promise<number> {
  printLines([
    'ANCHOR MODEL LADDER',
    `  database : ${dbPath}`,
    '  mode     : $0 — NO MODEL IS LOADED. /api/show + /api/tags + /api/ps only, and no writer.',
    '             ⚠️ OPENING a series MIGRATES its schema (initDatabase), which is a write.',
    '             So a temporary copy is opened, and the series stays as it is.',
  ]);
  return overFile(NAME, dbPath, () => printLadder(dbPath));
}
