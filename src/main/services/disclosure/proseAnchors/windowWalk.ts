import { sliceByCodepoint } from '../../../../shared/common/codePoints';
import { messageOf } from '../../../../shared/common/unknownValues';
import { classifyAbsent, type LocateOutcome, locate } from '../../../../shared/disclosure/anchoring/locate';
import { ANCHOR_RECOVERY_AT_SEAM } from '../../../../shared/disclosure/anchoring/metric';
import { type AnchorWindow, windowsToWalk } from '../../../../shared/disclosure/anchoring/windows';
import { indexFor } from '../../../../shared/facts/quotes/documentIndex';
import type {
  AnchorRefusal,
  AnchorSeamBuild,
  CounterfactualRecord,
} from '../../../../shared/types/disclosure/anchoring';
import type { DisclosureEventKind } from '../../../../shared/types/disclosure/disclosure';
import { listChaptersForDocument } from '../../../db/queries/sections/chapterSpans';
import type { AnchorResolver } from '../../lanes/anchorResolver';

/** Shows a model one window after the other, and believes only words that stand in the window it was shown. */

export interface ValueAsk extends Pick<AnchorSeamBuild, 'reader' | 'arm' | 'lookback'> {
  secretName: string;
  /** The author's sentence. */
  value: string;
  eventKind: DisclosureEventKind;
  document: { id: string; content: string };
  citationAt: number | null;
}

export interface RefusedAnswer {
  kind: 'absent';
  refusal: AnchorRefusal;
  remainingWindows: AnchorWindow[];
}

/** "refused" is the model's no: in no window did it find the moment. */
export type ResolverOutcome =
  | ({ kind: 'located' } & Pick<Extract<LocateOutcome, { found: 'unique' }>, 'offset' | 'via'>)
  | { kind: 'ambiguous' | 'refused' }
  | RefusedAnswer;

const textOf = ({ document }: ValueAsk) => indexFor(document.id, document.content).content;

/** The windows that hold any text, each with its place among all of them. */
const passagesOf = (ask: ValueAsk, windows: AnchorWindow[]) =>
  windows
    .map((window, index) => ({
      window,
      index,
      passage: sliceByCodepoint(textOf(ask), window.charStart, window.charEnd),
    }))
    .filter(({ passage }) => passage.trim() !== '');

/** The model's words for one passage and where they stand; null when it has none. */
async function askWindow(resolver: AnchorResolver, ask: ValueAsk, passage: string, window: AnchorWindow) {
  const { secretName: revelationName, value: authorSentence, eventKind, document, reader, arm } = ask;
  const { found, quote } = await resolver.resolve({ revelationName, authorSentence, eventKind, passage, reader, arm });
  if (!found || quote === '') return null;
  return { quote, place: locate(document.id, document.content, quote, window, ANCHOR_RECOVERY_AT_SEAM) };
}

/** The first answer with words decides: asked on and on, a model would sooner or later hit on something. */
export async function askResolver(resolver: AnchorResolver, ask: ValueAsk): Promise<ResolverOutcome> {
  const { secretName, eventKind, document } = ask;
  const chapters = listChaptersForDocument(document.id);
  const windows = windowsToWalk({ length: textOf(ask).length, chapters }, ask.citationAt, ask.lookback);
  for (const { window, index, passage } of passagesOf(ask, windows)) {
    const answer = await askWindow(resolver, ask, passage, window);
    if (!answer) continue;
    const { quote, place } = answer;
    if (place.found === 'unique') return { kind: 'located', offset: place.offset, via: place.via };
    if (place.found === 'ambiguous') return { kind: 'ambiguous' };
    const remainingWindows = windows.slice(index + 1);
    const refusal: AnchorRefusal = {
      secretName,
      eventKind,
      documentId: document.id,
      windowStart: window.charStart,
      windowEnd: window.charEnd,
      walkIndex: index,
      windowsRemaining: remainingWindows.length,
      klass: classifyAbsent(document.id, document.content, quote),
      returned: quote,
    };
    return { kind: 'absent', refusal, remainingWindows };
  }
  return { kind: 'refused' };
}

/** Measures what walking on after a refusal would have found. It writes nothing, and its errors stay in its record. */
export async function walkCounterfactual(
  resolver: AnchorResolver,
  ask: ValueAsk,
  { refusal, remainingWindows }: RefusedAnswer,
): Promise<CounterfactualRecord> {
  const { secretName, eventKind, document } = ask;
  const record: CounterfactualRecord = {
    secretName,
    eventKind,
    documentId: document.id,
    committedWalkIndex: refusal.walkIndex,
    windowsRemaining: refusal.windowsRemaining,
    committedClass: refusal.klass,
    windowsAsked: 0,
    outcome: 'silent',
    locatedAtWalkIndex: null,
    locatedVia: null,
    furtherClasses: [],
    error: null,
  };
  try {
    for (const { window, index, passage } of passagesOf(ask, remainingWindows)) {
      const answer = await askWindow(resolver, ask, passage, window);
      record.windowsAsked += 1;
      if (!answer) continue;
      const { quote, place } = answer;
      const locatedAtWalkIndex = refusal.walkIndex + 1 + index;
      if (place.found === 'unique') return { ...record, outcome: 'located', locatedAtWalkIndex, locatedVia: place.via };
      if (place.found === 'ambiguous') return { ...record, outcome: 'ambiguous', locatedAtWalkIndex };
      record.furtherClasses.push(classifyAbsent(document.id, document.content, quote));
      record.outcome = 'fabricated';
    }
    return record;
  } catch (failure) {
    return { ...record, outcome: 'error', error: messageOf(failure) };
  }
}
