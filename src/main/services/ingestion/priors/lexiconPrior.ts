import { inNameOrder } from '../../../../shared/common/collator';
import { createMultiSearch } from '../../../../shared/common/multiSearch';
import type { LexiconPrior } from '../../../../shared/types/ingestion/extraction';
import type { ListedKind } from '../../../db/queries/common/recordTables';
import { eachDocumentText, listSubjectNames } from '../../../db/queries/ingestion/priorSources';
import { forEachInSlices } from '../../tasks/inSlices';
import { readOrNone } from './readOrNone';

/** The terms that the bible holds, and the words that the author marked or keeps quoting and no term explains. */

const DEFAULT_TERM_CAP = 120;
const DEFAULT_MARKUP_FLOOR = 1;
const DEFAULT_QUOTE_FLOOR = 3;

const SPAN_RE = /^[A-Za-z][A-Za-z'’\- ]{2,39}$/;
const MAX_SPAN_WORDS = 3;
const MARKUP_PATTERNS = [/\*\*([^*\n]{2,40})\*\*/g, /(?<!\*)\*([^*\n]{2,40})\*(?!\*)/g];
/** Words between two speeches (" said he, ") stand in quotation marks too, but a blank follows the first. */
const QUOTE_PATTERN = /["“](?!\s)([^"“”\n]{2,40})(?<!\s)["”]/g;
const FUNCTION_WORDS = new Set(
  `and the but for nor yet not are was were been being have has had does did doing will would shall should can could may
  might must his her hers him she you your yours they them their theirs this that these those there here what when where
  why how who whom whose with without from into onto upon about over under than then because all any some each every both
  few more most other such only own same too very just also ever never always still even much many`.split(/\s+/),
);
const ENTITY_KINDS: readonly ListedKind[] = ['character', 'location', 'prop', 'secret', 'story_arc', 'role'];

interface Target {
  /** As it was first spelled. */
  span: string;
  marks: number;
  quotes: number;
  occurrences: number;
}

export interface ScannedLexicon extends LexiconPrior {
  targets: Target[];
  quoteOnlyTargets: number;
  documentsScanned: number;
  spansFound: number;
}

export const hasLexiconSteer = ({ held, targets }: LexiconPrior): boolean => held.length > 0 || targets.length > 0;

/** Marked or quoted words, without the marks behind them; null where they can't be a term. */
function normalizeSpan(raw: string): string | null {
  const span = raw
    .trim()
    .replace(/[.,;:!?]+$/, '')
    .trim();
  const isTerm =
    SPAN_RE.test(span) && span.split(/ +/).length <= MAX_SPAN_WORDS && !FUNCTION_WORDS.has(span.toLowerCase());
  return isTerm ? span : null;
}

/** Adds the spans of a text to those found so far, which are kept under their lower-case form. */
function tallySpans(text: string, spans: Map<string, Target>): void {
  function tally(pattern: RegExp, count: 'marks' | 'quotes'): void {
    for (const [, raw = ''] of text.matchAll(pattern)) {
      const span = normalizeSpan(raw);
      if (span === null) continue;
      const target = spans.get(span.toLowerCase()) ?? { span, marks: 0, quotes: 0, occurrences: 0 };
      target[count] += 1;
      spans.set(span.toLowerCase(), target);
    }
  }
  for (const pattern of MARKUP_PATTERNS) tally(pattern, 'marks');
  tally(QUOTE_PATTERN, 'quotes');
}

/**
 * Counts in all texts how often each of these words stands there, also inside others. An occurrence that overlaps the last one is none.
 */
async function countOccurrences(targets: readonly Target[]): Promise<void> {
  if (targets.length === 0) return;
  const search = createMultiSearch(targets.map(({ span }) => span.toLowerCase()));
  await forEachInSlices(readOrNone(eachDocumentText), (text) => {
    const lastEnds = new Map<number, number>();
    search(text.toLowerCase(), (index, end) => {
      const target = targets[index];
      if (!target || end - target.span.length < (lastEnds.get(index) ?? 0)) return;
      target.occurrences += 1;
      lastEnds.set(index, end);
    });
  });
}

const mostMarkedFirst = (a: Target, b: Target): number =>
  b.marks - a.marks || b.quotes - a.quotes || b.occurrences - a.occurrences || inNameOrder(a.span, b.span);

const namesOf = (kind: ListedKind): string[] => readOrNone(() => listSubjectNames(kind));

/**
 * Lists the terms of the bible, and the words in the texts that are marked or often quoted and that no record explains. Only with
 * `inOrder` is it counted how often they occur, which takes long.
 */
export async function buildLexiconPrior({
  cap = DEFAULT_TERM_CAP,
  markupFloor = DEFAULT_MARKUP_FLOOR,
  quoteFloor = DEFAULT_QUOTE_FLOOR,
  inOrder = true,
} = {}): Promise<ScannedLexicon> {
  const terms = namesOf('lexicon').sort(inNameOrder);
  const explained = new Set([...terms, ...ENTITY_KINDS.flatMap(namesOf)].map((name) => name.toLowerCase()));
  const spans = new Map<string, Target>();
  let documentsScanned = 0;
  await forEachInSlices(readOrNone(eachDocumentText), (text) => {
    if (text !== '') documentsScanned += 1;
    tallySpans(text, spans);
  });

  const qualifying = [...spans.values()].filter(
    ({ span, marks, quotes }) => !explained.has(span.toLowerCase()) && (marks >= markupFloor || quotes >= quoteFloor),
  );
  if (inOrder) await countOccurrences(qualifying);
  const targets = qualifying.sort(mostMarkedFirst).slice(0, Math.max(cap, 0));
  return {
    held: terms.map((term) => ({ term })),
    targets,
    termsOmitted: qualifying.length - targets.length,
    quoteOnlyTargets: targets.filter(({ marks }) => marks === 0).length,
    documentsScanned,
    spansFound: spans.size,
  };
}
