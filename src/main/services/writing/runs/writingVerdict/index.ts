/*
 * Scores a generation against the brief it was written from. Naming rules and cast are parsed out
 * of the brief's text, then looked for in the prose, and the counts are gathered in one verdict,
 * which can also be put as a single line of text.
 */
import { wordCount } from '../../../../../shared/sections/sectionDivergence';
import type { WritingVerdict } from '../../../../../shared/types/writing/writingRun';
import { parseCast, parseNamingRules } from './briefSections';
import { aliasViolations, countWholeWord, unknownProperNouns } from './namesInProse';

interface Generation {
  brief: string;
  prose: string | null;
  targetWords: number;
  outputTruncated: boolean;
}

export function writingVerdict({ brief, prose, targetWords, outputTruncated }: Generation): WritingVerdict {
  const rules = parseNamingRules(brief);
  const cast = parseCast(brief).map(({ ref }) => ref);
  // The replaced names are in here as well, so that one which is already counted as a violation
  // isn't listed as an unknown name too.
  const names = [...cast, ...rules.flatMap(({ canonical, alsoCalled }) => [canonical, ...alsoCalled])];
  // Null prose is scored as empty text: no words, no hits, none of the cast named. Only noProse
  // tells it from prose that is really empty.
  const text = prose ?? '';
  const wordsWritten = wordCount(text);
  const violations = aliasViolations(text, rules);
  return {
    wordsWritten,
    targetWords,
    deliveryRatio: targetWords > 0 ? wordsWritten / targetWords : 0,
    outputTruncated,
    aliasViolations: violations,
    aliasHitsTotal: violations.reduce((sum, { hits }) => sum + hits, 0),
    rulesChecked: rules.length,
    castNamed: cast.filter((name) => countWholeWord(text, name) > 0).length,
    castTotal: cast.length,
    unknown: prose === null ? { candidates: [], distinct: 0, cap: 0 } : unknownProperNouns(prose, names),
    noProse: prose === null,
  };
}

/**
 * The ratio is a fraction until here: 900 words of 1200 are 0.75 and print as 75%.
 */
export function verdictLine(verdict: WritingVerdict): string {
  if (verdict.noProse) return 'no prose returned — nothing to score';
  const { wordsWritten, targetWords, deliveryRatio, aliasHitsTotal, rulesChecked, castNamed, castTotal } = verdict;
  const cut = verdict.outputTruncated ? ' TRUNCATED-OUT' : '';
  return [
    `${wordsWritten}/${targetWords}w (${Math.round(deliveryRatio * 100)}%)${cut}`,
    `alias ${aliasHitsTotal} hit(s) over ${rulesChecked} rule(s)`,
    `cast ${castNamed}/${castTotal}`,
    `unknown-name candidates ${verdict.unknown.distinct}`,
  ].join('  ');
}
