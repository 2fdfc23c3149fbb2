import { counted } from '../../../../../shared/common/counted';
import {
  BRIEF_CAST_DEPTH_LABEL,
  BRIEF_CHOSEN_ROW_LABEL,
  BRIEF_SECTION_LABEL,
  type BriefFormat,
  type BriefInput,
  type BriefNotices,
  type BriefOptions,
  type BriefSectionMeasure,
  type BriefSelectionNotice,
} from '../../../../../shared/types/writing/brief';
import { notCarriedPhrase } from './castBlock';
import { blockText, bullet, emphasis, labelled } from './markup';

type Labelled = [label: string, value: string];

function selectionLines(
  { kind, chosen, derived, excluded, beyondDerived, unresolved }: BriefSelectionNotice,
  explicitOnly = false,
) {
  const label = `Chosen ${BRIEF_CHOSEN_ROW_LABEL[kind].toLowerCase()}s`;
  const besideDerived = [
    derived > 0 && `in place of the ${derived} this brief would have derived`,
    excluded > 0 && `${excluded} derived left out by that choice`,
    beyondDerived > 0 && `${beyondDerived} the window would not have surfaced at all`,
  ];
  // Where only ticks count, the brief would have carried nothing without them.
  const parts = [`${chosen} chosen by the author`, ...(explicitOnly ? [] : besideDerived)];
  const lines: Labelled[] = [[label, parts.filter(Boolean).join(' · ')]];
  if (unresolved.length > 0) {
    lines.push([
      `${label} not found`,
      `${unresolved.join(', ')} — ticked, but no row of that name could be read. Nothing was silently dropped.`,
    ]);
  }
  return lines;
}

function choiceLines(notices: BriefNotices, options: BriefOptions, orderSource: BriefInput['orderSource']): Labelled[] {
  const lines: Labelled[] = [['Looking back over', BRIEF_CAST_DEPTH_LABEL[options.castDepth]]];
  if (orderSource === 'spine') {
    lines.push([
      'Reading order',
      "this book's own chapter order. No arrangement has been made for it yet, so the order it was written in is the order used here.",
    ]);
  }
  lines.push(
    ["The author's own draft", options.includeDraft ? 'included in full, never trimmed' : 'left out'],
    ["The tool's own guesses", options.includeInferred ? 'included, and marked' : 'left out'],
    ...notices.selected.flatMap((notice) => selectionLines(notice, options.explicitOnly)),
  );
  const unticked = notices.notCarried.filter(({ count }) => count > 0).map(notCarriedPhrase);
  if (unticked.length > 0) {
    lines.push([
      'Not carried',
      `${unticked.join(' · ')} — in the bible, not checked for this run. Tick them in the Writer's Room to include them.`,
    ]);
  }
  return lines;
}

/** The brief reads the same on every machine, whatever its locale. */
const grouped = new Intl.NumberFormat('en-US').format;

function measureLines(measures: BriefSectionMeasure[], format: BriefFormat): string[] {
  const lines = measures
    .filter(({ characters }) => characters > 0)
    .map(({ section, rows, ...size }) => {
      const title = BRIEF_SECTION_LABEL[section];
      const [characters, tokens] = [grouped(size.characters), grouped(size.estimatedTokens)];
      return format === 'markdown'
        ? `| ${title} | ${rows} | ${characters} | ${tokens} |`
        : bullet(`${title}: ${rows} rows, ${characters} characters, about ${tokens} tokens`);
    });
  if (format !== 'markdown') return lines;
  return ['| Section | Rows | Characters | ≈ tokens |', '|---|---:|---:|---:|', ...lines];
}

function warnings({ suspectedDuplicates, inferredFacts, truncated }: BriefNotices): string[] {
  const groups = suspectedDuplicates.map(({ refs }) => refs.join(' / '));
  const sections = truncated.map((section) => BRIEF_SECTION_LABEL[section]);
  return [
    groups.length > 0 &&
      `${counted(groups.length, 'group')} of names below may be the same person or place: ${groups.join('; ')}. Nothing was merged.`,
    inferredFacts > 0 && `${inferredFacts} of the facts above are the tool's inferences, marked where they appear.`,
    sections.length > 0 && `Truncated: ${sections.join(', ')}. The counts above are what was sent, not what exists.`,
  ].filter((warning) => warning !== false);
}

/** The brief's account of itself: what was chosen, how large each section is, and what was left out. */
export function budgetBlock(
  measures: BriefSectionMeasure[],
  notices: BriefNotices,
  options: BriefOptions,
  orderSource: BriefInput['orderSource'],
  format: BriefFormat,
): string {
  const paragraphs = [
    choiceLines(notices, options, orderSource).map(([label, value]) => labelled(label, value, format)),
    measureLines(measures, format),
    emphasis('Token counts are an estimate (characters ÷ 4) and every model counts differently.', format),
    warnings(notices).map(bullet),
  ];
  return blockText('How this brief was built', paragraphs, format);
}
