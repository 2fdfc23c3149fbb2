import { asText } from '../../../../shared/common/unknownValues';
import type { InferenceResult, InferredField } from '../../../../shared/types/ingestion/inference';
import { listFactsForSubject, upsertFact } from '../../../db/queries/facts/bibleFacts';
import { SUBJECT_ROWS } from '../../../db/queries/facts/subjectRows';
import type { GraphClient } from '../../graph/GraphClient';
import { runAct } from '../../graph/mirror';
import { updateCharacterRows } from '../../records/characters/characters';
import { dropUnregisteredIdentityTokens } from '../../records/characters/identityTokens';
import type { CitedDossier } from './inferenceDossier';

const storedValue = ({ subjectKind, subjectRef }: CitedDossier, field: string): string =>
  asText(SUBJECT_ROWS[subjectKind]?.(subjectRef)?.[field]);

/**
 * An answer can take hours, in which the author or a promotion may have filled the field. Only an inference that nobody
 * has ratified gives way to another.
 */
function isStillOpen(dossier: CitedDossier, field: string): boolean {
  const fact = listFactsForSubject(dossier.subjectKind, dossier.subjectRef).find((each) => each.field === field);
  const value = storedValue(dossier, field);
  return !fact?.ratified && (value === '' || (fact?.origin === 'inferred' && fact.assertedValue === value));
}

/** Writes a value and its fact together, or neither. Answers whether it did; `result` is told why not. */
export async function writeInference(
  graph: GraphClient,
  dossier: CitedDossier,
  { field, value, confidence, reasoning, passageIndices }: InferredField,
  result: InferenceResult,
): Promise<boolean> {
  const { subjectKind, subjectRef } = dossier;
  const reject = (): false => {
    result.fieldsRejectedNotEmpty += 1;
    return false;
  };
  const fail = (why: string): false => {
    result.errors.push(`${subjectRef}.${field}: ${why}`);
    return false;
  };

  if (!dossier.inferableFields.some((offered) => offered.field === field) || !isStillOpen(dossier, field)) {
    return reject();
  }
  // A wrong number is never bent to its neighbour: a real passage that doesn't support the claim is worse than none.
  const evidence = passageIndices.flatMap((index) => dossier.passages[index] ?? []);
  result.citationsDropped += passageIndices.length - evidence.length;
  if (evidence.length === 0) return reject();
  if (reasoning.trim() === '') return fail('inferred with NO reasoning — rejected before the row was touched');
  if (dropUnregisteredIdentityTokens({ [field]: value }, 'tool').dropped.length > 0) {
    return fail(`"${value}" is not a registered ${field} — declined before the row was touched`);
  }

  const fact = await runAct(() => {
    updateCharacterRows(graph, subjectRef, { [field]: value }, 'tool');
    const assertedValue = storedValue(dossier, field);
    if (assertedValue === '') return null;
    const claim = { subjectKind, subjectRef, field, assertedValue };
    return upsertFact({ ...claim, origin: 'inferred', confidence, reasoning, evidence });
  });
  if (!fact) return fail('writer did not persist the value — no fact recorded');
  result.factsWritten += 1;
  return true;
}
