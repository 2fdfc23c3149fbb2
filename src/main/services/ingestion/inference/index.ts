import { messageOf } from '../../../../shared/common/unknownValues';
import type { BookContext } from '../../../../shared/types/ai/ai';
import type { InferenceProposal, InferenceResult } from '../../../../shared/types/ingestion/inference';
import type { GraphClient } from '../../graph/GraphClient';
import { batchCustomId, type InferenceEngine } from '../../lanes/inference';
import { forEachInSlices, letOthersWork } from '../../tasks/inSlices';
import { withPurpose } from '../batchPurpose';
import { currentName } from '../names/currentNames';
import { isAnswered, noteAnswered } from './answeredDossiers';
import { buildDossier, type CitedDossier, clearDossierCache, listCharacterNames } from './inferenceDossier';
import { writeInference } from './writeInference';

/** Fills the fields of characters that no single scene settles. It writes only where the bible is silent. */

export interface InferenceOptions {
  engine: InferenceEngine;
  book: BookContext;
  /** Absent: every character of whom the book says something new. */
  subjects?: readonly string[];
  /** Asks also about those of whom it doesn't. */
  asksAgain?: boolean;
  /** Whom the question about the cost has counted. */
  agreed?: readonly string[];
  /** Absent or 0: no limit. */
  limit?: number;
}

/** At most: who is passed over shows only when the dossiers are built. */
export const inferenceWorkload = (): { subjects: number } => ({ subjects: listCharacterNames().length });

const emptyResult = (): InferenceResult => ({
  subjectsConsidered: 0,
  subjectsSkippedThinEvidence: 0,
  subjectsSkippedNothingToInfer: 0,
  subjectsSkippedNoSubject: 0,
  subjectsSkippedUnchanged: 0,
  subjectsInferred: 0,
  coverage: { read: 0, sent: 0 },
  fieldsProposed: 0,
  factsWritten: 0,
  fieldsDeclined: 0,
  fieldsRejectedNotEmpty: 0,
  citationsDropped: 0,
  passagesUnverifiable: 0,
  errors: [],
});

const SKIP_COUNTS = {
  'thin-evidence': 'subjectsSkippedThinEvidence',
  'nothing-to-infer': 'subjectsSkippedNothingToInfer',
  'no-subject': 'subjectsSkippedNoSubject',
} as const;

/** The characters to ask about. `errors` names those who were asked for and don't exist, and how many the limit cuts off. */
function chooseSubjects({ subjects, agreed, limit = 0 }: InferenceOptions, errors: string[]): string[] {
  // She may have renamed somebody while the question stood open.
  const countedNames = agreed && new Set(agreed.map((name) => currentName(['character'], name)));
  const names = listCharacterNames().filter(
    (name) => (subjects?.includes(name) ?? true) && (countedNames?.has(name) ?? true),
  );
  for (const name of subjects ?? []) {
    if (!names.includes(name)) errors.push(`subject not found in this bible: ${JSON.stringify(name)}`);
  }
  if (limit <= 0 || names.length <= limit) return names;
  if (!subjects) errors.push(`limit=${limit} dropped ${names.length - limit} subject(s) from this run`);
  return names.slice(0, limit);
}

/** A local model may get through a few characters an evening: those whom it has still to tell of come first. */
const byNeed = (a: CitedDossier, b: CitedDossier): number =>
  a.inferredFacts - b.inferredFacts || b.passages.length - a.passages.length;

/**
 * Gathers what the book says of each character, and counts those who are passed over. `subjects` are asked about on purpose, whether the
 * book says anything new of them or not.
 */
async function buildDossiers(
  names: readonly string[],
  { subjects, asksAgain = subjects !== undefined }: InferenceOptions,
  result: InferenceResult,
): Promise<CitedDossier[]> {
  const dossiers: CitedDossier[] = [];
  clearDossierCache();
  await forEachInSlices(names, (name) => {
    const outcome = buildDossier('character', name);
    if (!outcome.ok) result[SKIP_COUNTS[outcome.reason]] += 1;
    else if (!asksAgain && isAnswered(outcome.dossier)) result.subjectsSkippedUnchanged += 1;
    else {
      dossiers.push(outcome.dossier);
      result.passagesUnverifiable += outcome.dossier.passagesUnverifiable;
    }
  });
  clearDossierCache();
  return dossiers.sort(byNeed);
}

/** Writes what a model has concluded of one character. A field that can't be written is noted, and the others go on. */
async function writeProposal(
  graph: GraphClient,
  sentDossier: CitedDossier,
  { fields }: InferenceProposal,
  result: InferenceResult,
): Promise<void> {
  // An answer can take hours, in which the author may have given the character another name.
  const dossier = { ...sentDossier, subjectRef: currentName(['character'], sentDossier.subjectRef) };
  const answered = new Set(fields.map(({ field }) => field));
  result.fieldsProposed += fields.length;
  result.fieldsDeclined += dossier.inferableFields.filter(({ field }) => !answered.has(field)).length;
  const writtenBefore = result.factsWritten;
  const failed = new Set<string>();
  for (const proposed of fields) {
    await letOthersWork();
    try {
      await writeInference(graph, dossier, proposed, result);
    } catch (failure) {
      failed.add(proposed.field);
      result.errors.push(
        `${dossier.subjectRef}.${proposed.field}: fact REJECTED after the row was written — ${messageOf(failure)} (the value was taken back)`,
      );
    }
  }
  noteAnswered(dossier, failed);
  if (result.factsWritten > writtenBefore) result.subjectsInferred += 1;
}

function logResult(result: InferenceResult): void {
  console.log(
    `[inference] considered=${result.subjectsConsidered} inferred=${result.subjectsInferred} ` +
      `skipped(thin=${result.subjectsSkippedThinEvidence}, known=${result.subjectsSkippedNothingToInfer}, unchanged=${result.subjectsSkippedUnchanged}) ` +
      `proposed=${result.fieldsProposed} written=${result.factsWritten} declined=${result.fieldsDeclined} ` +
      `rejected=${result.fieldsRejectedNotEmpty} citationsDropped=${result.citationsDropped} ` +
      `passagesUnverifiable=${result.passagesUnverifiable} errors=${result.errors.length}`,
  );
  for (const error of result.errors) console.log(`[inference] ERROR ${error}`);
}

/** Asks a model what the empty fields of characters should say, and writes its answers into the bible. The caller pins the series. */
export async function runInference(graph: GraphClient, options: InferenceOptions): Promise<InferenceResult> {
  const result = emptyResult();
  const names = chooseSubjects(options, result.errors);
  result.subjectsConsidered = names.length;
  const dossiers = await buildDossiers(names, options, result);
  const keyed = dossiers.map((dossier, index) => [batchCustomId(index), dossier] as const);
  return writeAsInferred(
    graph,
    dossiers,
    (store) =>
      withPurpose(
        (keys) => ({ lane: 'inference', dossiers: Object.fromEntries(keyed.filter(([key]) => keys.has(key))) }),
        () => options.engine.infer(dossiers, options.book, store),
      ),
    result,
  );
}

/**
 * Writes each answer once, whether `infer` hands it over as it arrives or answers all at its end. What was written before a failure stays
 * written.
 */
export async function writeAsInferred(
  graph: GraphClient,
  dossiers: readonly CitedDossier[],
  infer: (store: (proposal: InferenceProposal) => Promise<void>) => Promise<InferenceProposal[]>,
  result: InferenceResult = { ...emptyResult(), subjectsConsidered: dossiers.length },
): Promise<InferenceResult> {
  if (dossiers.length === 0) return result;
  result.coverage.sent = dossiers.length;

  const backlog = new Map(dossiers.map((dossier) => [dossier.subjectRef, dossier]));
  async function store(proposal: InferenceProposal): Promise<void> {
    const dossier = backlog.get(proposal.subjectRef);
    if (!dossier || proposal.unanswered) return;
    backlog.delete(proposal.subjectRef);
    result.coverage.read += 1;
    await writeProposal(graph, dossier, proposal, result);
  }

  const proposals = await infer(store);
  const bySubject = new Map(proposals.map((proposal) => [proposal.subjectRef, proposal]));
  for (const proposal of dossiers.flatMap(({ subjectRef }) => bySubject.get(subjectRef) ?? [])) await store(proposal);
  for (const name of backlog.keys()) result.errors.push(`${name}: the model gave no usable answer — nothing inferred`);
  logResult(result);
  return result;
}
