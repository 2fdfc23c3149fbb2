import { groupBy } from '../../../../shared/common/groupBy';
import { normalizeQuote } from '../../../../shared/facts/quotes/quoteFolding';
import type {
  KeptName,
  PresenceAnswer,
  PresenceRefusal,
  PresenceVerdict,
} from '../../../../shared/types/timeline/scenePresence';

const MIN_QUOTE_WORDS = 4;

const ELISION = /\[\s*(?:\.{2,}|…)\s*\]|\.{2,}|…|-{2,}/;

const nameKey = (name: string): string => name.normalize('NFC').trim().toLowerCase();

/** A quote may leave words out, as long as its pieces stand in the text in their order. */
function quoteInSpan(quote: string, spanText: string): boolean {
  const [wholeQuote, text] = [normalizeQuote(quote), normalizeQuote(spanText)];
  if (wholeQuote !== '' && text.includes(wholeQuote)) return true;
  const pieces = quote
    .split(ELISION)
    .map(normalizeQuote)
    .filter((piece) => /[\p{L}\p{N}]/u.test(piece));
  let from = 0;
  for (const piece of pieces) {
    const at = text.indexOf(piece, from);
    if (at < 0) return false;
    from = at + piece.length;
  }
  return pieces.length >= 2;
}

/** The answer that shows somebody to be elsewhere, or why they stay in the scene. */
function judge(answers: readonly PresenceAnswer[], spanText: string): PresenceAnswer | Omit<KeptName, 'name'> {
  const [first] = answers;
  if (!first) return { why: 'no-answer' };
  const namedOnly = answers.filter(({ presence }) => presence === 'named-only').length;
  if (namedOnly === 0) return { why: first.presence === 'present' ? 'present' : 'cannot-tell' };
  if (namedOnly < answers.length) return { why: 'conflicting-answers' };
  let why: PresenceRefusal = 'quote-missing';
  for (const answer of answers) {
    const quote = answer.quote.trim();
    if (answer.elsewhere.trim() === '') why = 'no-elsewhere';
    else if (quote === '') continue;
    else if (quote.split(/\s+/).length < MIN_QUOTE_WORDS) why = 'quote-too-short';
    else if (quoteInSpan(quote, spanText)) return answer;
    else why = 'quote-not-in-span';
  }
  return { why, refused: { elsewhere: first.elsewhere, quote: first.quote } };
}

export function applyPresenceAnswers(
  names: readonly string[],
  answers: readonly PresenceAnswer[],
  spanText: string,
): PresenceVerdict {
  const spellings = groupBy(names, nameKey);
  spellings.delete('');
  const answersByKey = groupBy(answers, ({ name }) => nameKey(name));
  const moved: PresenceVerdict['moved'] = [];
  const keptNames: KeptName[] = [];
  for (const [key, [name = '']] of spellings) {
    const ruling = judge(answersByKey.get(key) ?? [], spanText);
    if ('why' in ruling) keptNames.push({ name, ...ruling });
    else
      moved.push({
        name,
        elsewhere: ruling.elsewhere.trim(),
        quote: ruling.quote.trim(),
        reason: ruling.reason.trim(),
      });
  }
  const ignored = answers.map(({ name }) => name).filter((name) => !spellings.has(nameKey(name)));
  return { mentioned: moved.map(({ name }) => name), moved, kept: keptNames, ignored };
}
