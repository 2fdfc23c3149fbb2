/*
 * Takes the firstHinted and revelation sentences of the secrets and, where one can be located in
 * the document of its anchoring fact, writes a disclosure for the audience at that offset. For
 * each sentence, openValue either gathers what the search needs or returns the name of the counter
 * to raise; anchorValue then looks for a quotation in the sentence and falls back on the resolver,
 * if there is one. One Pass object carries the told order, the texts and the report through the
 * run, and the report is changed in place. Values are handled strictly one after the other, so
 * writes and callbacks follow the order of the secrets.
 */
import { locateQuotedRun } from '../../../../shared/disclosure/anchoring/locate';
import {
  ANCHOR_RECOVERY_AT_SEAM,
  ANCHOR_SEAM_REVISION,
  progressOf,
} from '../../../../shared/disclosure/anchoring/metric';
import { AUDIENCE } from '../../../../shared/disclosure/assembly';
import type { ToldOrder } from '../../../../shared/disclosure/toldOrder';
import type {
  AnchorProgress,
  AnchorRefusal,
  AnchorSeamBuild,
  CounterfactualRecord,
  LocatedVia,
  ProseAnchorReport,
} from '../../../../shared/types/disclosure/anchoring';
import type { DisclosureEventKind, DisclosurePosition } from '../../../../shared/types/disclosure/disclosure';
import type { BibleActor } from '../../../../shared/types/facts/bible';
import { listDisclosuresForFact } from '../../../db/queries/disclosure/factDisclosures';
import { getDocument } from '../../../db/queries/facts/documents';
import { listSecretProfiles } from '../../../db/queries/records/secretProfiles';
import type { AnchorResolver } from '../../lanes/anchorResolver';
import { letOthersWork } from '../../tasks/inSlices';
import { anchoringFact } from '../anchoringFact';
import { loadToldOrder, setDisclosure } from '../disclosures';
import { countAnchored, countRefusal, emptyReport } from './report';
import { askResolver, type ValueAsk, walkCounterfactual } from './windowWalk';

/** Places what the author wrote about a secret's first hint and its revelation at the words of the book that show it. */

export const DEFAULT_LOOKBACK = 3;

/**
 * Pairs a column of the secret with the event kind that its sentence becomes. "as const" keeps the
 * literal names, so that secret[column] and the event kind stay precisely typed.
 */
const COLUMNS = [
  ['firstHinted', 'exposed'],
  ['revelation', 'recognized'],
] as const;

export interface ProseAnchorOptions extends Partial<Pick<AnchorSeamBuild, 'reader' | 'lookback' | 'arm'>> {
  onRefusal?: (refusal: AnchorRefusal) => void;
  /** Told once for each asked value, when its counts are settled. */
  onAsk?: (progress: AnchorProgress) => void;
  /** With `onCounterfactual`: after a refusal the remaining windows are asked too, only to measure. */
  counterfactual?: boolean;
  onCounterfactual?: (record: CounterfactualRecord) => void;
}

interface Pass {
  actor: BibleActor;
  resolver?: AnchorResolver;
  options: ProseAnchorOptions;
  report: ProseAnchorReport;
  toldOrder: ToldOrder;
  /** The text of each document that was needed so far; empty for one that is gone. */
  texts: Map<string, string>;
}

type Sentence = Pick<ValueAsk, 'secretName' | 'value' | 'eventKind'>;
type OpenValue = ValueAsk & { factId: string };
/**
 * Spells out the names of three counters in the report, so a skip can be used directly as the key
 * to raise.
 */
type Skip = `skipped${'NoFact' | 'NoDocument' | 'AuthoredStands'}`;

const resolverModelTag = (resolver?: AnchorResolver): string => (resolver ? resolver.model || 'stub' : '');

/**
 * A missing resolver and a missing temperature both end as NaN through the defaults, and whatever
 * isn't finite becomes null. A temperature of 0 is finite and stays 0.
 */
const resolverTemperature = ({ temperature = Number.NaN }: Partial<AnchorResolver> = {}): number | null =>
  Number.isFinite(temperature) ? temperature : null;

/**
 * The defaults are settled here once. openValue reads reader, arm and lookback back from
 * report.seam, so the resolver is asked with the same settings that the report states.
 */
const stampOf = (resolver: AnchorResolver | undefined, options: ProseAnchorOptions): AnchorSeamBuild => ({
  revision: ANCHOR_SEAM_REVISION,
  recovery: ANCHOR_RECOVERY_AT_SEAM,
  arm: options.arm ?? 'control',
  reader: options.reader ?? 'attentive',
  lookback: options.lookback ?? DEFAULT_LOOKBACK,
  model: resolverModelTag(resolver),
  temperature: resolverTemperature(resolver),
});

/**
 * Looks at one event kind only: an authored "exposed" row for the audience doesn't keep the
 * revelation from being placed as "recognized".
 */
const hasAuthoredRow = (factId: string, eventKind: DisclosureEventKind): boolean =>
  listDisclosuresForFact(factId).some(
    (row) => row.knower.kind === 'audience' && row.eventKind === eventKind && row.source === 'authored',
  );

/** A sentence with all that it takes to place it, or why it is left alone. */
function openValue({ texts, report }: Pass, sentence: Sentence): OpenValue | Skip {
  // The checks run in a fixed order and the first that fails names the counter. A secret whose
  // document is gone is thus counted as skippedNoDocument, even if an authored row stands for it.
  const fact = anchoringFact(sentence.secretName);
  if (!fact) return 'skippedNoFact';
  const { id: factId, documentId, citationAt } = fact;
  if (!documentId) return 'skippedNoDocument';
  // The second column of a secret, and other secrets in the same document, find the text in the
  // map. "??" passes on only undefined and null, so a document found to be gone isn't queried
  // again either.
  const content = texts.get(documentId) ?? getDocument(documentId)?.content ?? '';
  texts.set(documentId, content);
  if (content === '') return 'skippedNoDocument';
  if (hasAuthoredRow(factId, sentence.eventKind)) return 'skippedAuthoredStands';
  const { reader, arm, lookback } = report.seam;
  return { ...sentence, factId, document: { id: documentId, content }, citationAt, reader, arm, lookback };
}

/** The note is the author's sentence, never a model's words. */
function writeAnchor(pass: Pass, ask: OpenValue, { offset, via }: { offset: number; via: LocatedVia }): void {
  const { factId, eventKind, document, value: note, reader: readerProfile } = ask;
  const position = pass.toldOrder.positionOf(document.id, offset) as DisclosurePosition;
  // The counting uses the row that setDisclosure returns, so the rung in the tally is that of the
  // returned position.
  const row = setDisclosure({ factId, knower: AUDIENCE, eventKind, position, note, readerProfile }, pass.actor);
  countAnchored(pass.report, row, via);
}

async function anchorByResolver(pass: Pass, resolver: AnchorResolver, ask: OpenValue): Promise<void> {
  const { report, options } = pass;
  const outcome = await askResolver(resolver, ask);
  // Raised once for each value, however many windows the resolver was shown, and not at all when
  // the walk throws.
  report.askedResolver += 1;
  if (outcome.kind === 'located') writeAnchor(pass, ask, outcome);
  else if (outcome.kind === 'absent') {
    countRefusal(report, outcome.refusal);
    options.onRefusal?.(outcome.refusal);
    // The refusal is counted by now and stands: a match in a later window goes into the record
    // alone and anchors nothing. Without both the flag and the callback, or with no window left,
    // no further call is made.
    if (options.counterfactual && options.onCounterfactual && outcome.remainingWindows.length > 0) {
      options.onCounterfactual(await walkCounterfactual(resolver, ask, outcome));
    }
  } else report[outcome.kind === 'ambiguous' ? 'skippedAmbiguous' : 'skippedNoQuote'] += 1;
  // Reached only through the resolver. A value that was skipped earlier or placed by its own
  // quotation reports no progress.
  options.onAsk?.(progressOf(report, ask.secretName));
}

/** What the author quotes herself is tried first: it costs no call. */
async function anchorValue(pass: Pass, ask: OpenValue): Promise<void> {
  // A quotation that fits several places ends the search as ambiguous; the resolver isn't asked to
  // choose between them. It gets its turn only when the search gave neither a unique nor an
  // ambiguous place.
  const place = locateQuotedRun(ask.document.id, ask.document.content, ask.value);
  if (place.found === 'unique') writeAnchor(pass, ask, place);
  else if (place.found === 'ambiguous') pass.report.skippedAmbiguous += 1;
  else if (pass.resolver) await anchorByResolver(pass, pass.resolver, ask);
  else pass.report.skippedNoQuote += 1;
}

/** Writes as it goes. A value that can't be placed keeps the row that an earlier pass gave it. */
export async function anchorProseDisclosures(
  actor: BibleActor,
  resolver?: AnchorResolver,
  options: ProseAnchorOptions = {},
): Promise<ProseAnchorReport> {
  const secrets = listSecretProfiles();
  const report = emptyReport(stampOf(resolver, options), secrets.length);
  const pass: Pass = { actor, resolver, options, report, toldOrder: loadToldOrder(), texts: new Map() };
  for (const secret of secrets) {
    for (const [column, eventKind] of COLUMNS) {
      const value = secret[column].trim();
      // A blank column is passed over before it counts as examined.
      if (value === '') continue;
      await letOthersWork();
      // From here each value ends in exactly one of anchored, skippedNoFact, skippedNoDocument,
      // skippedAuthoredStands, skippedAmbiguous, skippedNoQuote or skippedQuoteAbsent, so in a
      // finished run these add up to valuesExamined. A new outcome has to keep that sum.
      report.valuesExamined += 1;
      const askOrSkip = openValue(pass, { secretName: secret.name, value, eventKind });
      if (typeof askOrSkip === 'string') report[askOrSkip] += 1;
      else await anchorValue(pass, askOrSkip);
    }
  }
  return report;
}
