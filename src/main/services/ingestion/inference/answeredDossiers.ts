import { listAnsweredFields, noteAnsweredFields } from '../../../db/queries/ingestion/inferenceAnswers';
import { sha256 } from '../../../files/sha256';
import type { CitedDossier } from './inferenceDossier';

/**
 * What speaks for a conclusion: the character's words, and what the book says of them. Later drafts cite the same words once
 * more, and what has been concluded since is no news to the model that concluded it.
 */
function evidenceKeyOf({ subjectRef, dialog, passages }: CitedDossier): string {
  const quotes = new Set(passages.map(({ quote }) => quote));
  return sha256(JSON.stringify([subjectRef, dialog, [...quotes].sort()]));
}

/** Whether a model has been asked for all these fields on the same evidence, be it in vain. */
export function isAnswered(dossier: CitedDossier): boolean {
  const answered = new Set(listAnsweredFields(evidenceKeyOf(dossier)));
  return dossier.inferableFields.every(({ field }) => answered.has(field));
}

/** `failed` are fields whose conclusion couldn't be stored. */
export function noteAnswered(dossier: CitedDossier, failed: ReadonlySet<string>): void {
  const fields = dossier.inferableFields.map(({ field }) => field).filter((field) => !failed.has(field));
  noteAnsweredFields(evidenceKeyOf(dossier), fields);
}
