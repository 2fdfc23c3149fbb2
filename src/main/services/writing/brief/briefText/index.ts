import { codePointCount } from '../../../../../shared/common/codePoints';
import { estimateTokens } from '../../../../../shared/ingestion/chunkSize';
import {
  type AssembledBrief,
  BRIEF_NO_TARGET,
  type BriefFormat,
  type BriefInput,
  type BriefNotices,
  type BriefOptions,
  type BriefSection,
  INSTRUCTION_HEADING,
  RULES_HEADING,
} from '../../../../../shared/types/writing/brief';
import {
  beforeBlock,
  chosenBlock,
  draftBlock,
  eventsBlock,
  frameBlock,
  rulesBlock,
  targetBlock,
  threadsBlock,
} from './blocks';
import { budgetBlock } from './budgetBlock';
import { castBlock } from './castBlock';
import { type BriefBlock, emphasis, heading } from './markup';

function sizeOf(text: string) {
  return { characters: codePointCount(text), estimatedTokens: estimateTokens(text) };
}

/** Writes the brief and measures it. It reads no clock and no database: the same input gives the same bytes. */
export function assembleBrief(input: BriefInput, options: BriefOptions): AssembledBrief {
  const { bookTitle, arrangementName, orderSource, assembledAt, target, notCarried = [] } = input;
  const { format } = options;
  const hasTarget = target.chapterId !== BRIEF_NO_TARGET;
  const draft = draftBlock(target, options.includeDraft, format);
  const { isWrittenBefore = false } = input;
  const castSource = input.castSource === 'roster' && isWrittenBefore ? 'unquoted' : input.castSource;
  const cast = castBlock(input.cast, castSource, format, notCarried);
  const blocks: Record<BriefSection, BriefBlock> = {
    frame: frameBlock(input.frame, format),
    target: targetBlock(target, format),
    draft,
    before: beforeBlock(input.priorChapters, hasTarget, format),
    cast,
    events: eventsBlock(input.events, format),
    chosen: chosenBlock(input.chosen, format),
    threads: threadsBlock(input.openThreads, input.openThreadsTotal, format),
    rules: rulesBlock(input.namingRules, format),
  };
  const sections = Object.entries(blocks).map(([section, { text, rows, omitted = 0 }]) => ({
    section: section as BriefSection,
    rows,
    ...sizeOf(text),
    omitted,
  }));
  const notices: BriefNotices = {
    suspectedDuplicates: input.suspectedDuplicates,
    inferredFacts: cast.inferred,
    noPriorChapter: input.priorChapters.length === 0,
    noTargetSection: !hasTarget,
    noIntent: target.intent.trim() === '',
    draftWithheld: draft.withheld ?? false,
    castFromRoster: input.castSource === 'roster',
    isWrittenBefore,
    castSummarised: cast.summarised,
    castRankArbitrary: cast.summarised > 0 && input.castSource === 'roster',
    truncated: sections.filter(({ omitted }) => omitted > 0).map(({ section }) => section),
    selected: input.selectionNotices,
    notCarried,
  };
  const position = hasTarget ? ` · position ${target.position}` : '';
  const parts = [
    heading(1, `Brief — ${target.title}`, format),
    emphasis(`${bookTitle} · reading order "${arrangementName}"${position} · assembled ${assembledAt}`, format),
    ...Object.values(blocks).map((block) => block.text),
    budgetBlock(sections, notices, options, orderSource, format),
  ];
  const text = `${parts.filter((part) => part !== '').join('\n\n')}\n`;
  return {
    text,
    report: {
      bookTitle,
      arrangementName,
      orderSource,
      assembledAt,
      targetTitle: target.title,
      targetPosition: target.position,
      castDepth: options.castDepth,
      priorChapterCount: input.priorChapters.length,
      castCount: input.cast.length,
      factCount: cast.facts,
      ...sizeOf(text),
      sections,
      notices,
    },
  };
}

/** The brief with what to do with it, for an author who takes it to a model by hand. */
export function withWritingRequest(
  brief: string,
  { rules = '', instruction = '' }: { rules?: string; instruction?: string },
  format: BriefFormat,
): string {
  const part = (title: string, text: string) =>
    text.trim() === '' ? [] : [format === 'markdown' ? heading(2, title, format) : title, text.trim()];
  const request = [...part(RULES_HEADING, rules), ...part(INSTRUCTION_HEADING, instruction)];
  return request.length === 0 ? brief : `${[brief, '---', ...request].join('\n\n')}\n`;
}
