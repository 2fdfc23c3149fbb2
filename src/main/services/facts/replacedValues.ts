import { decodeList } from '../../../shared/common/storedValues';
import { supportsFactPersistence } from '../../../shared/facts/evidence';
import { isNothingThere, serializeFieldValue } from '../../../shared/facts/fieldValues';
import type { BibleActor, BibleSubjectKind } from '../../../shared/types/facts/bible';
import type { BibleFact } from '../../../shared/types/facts/facts';
import type { SupersededRecord } from '../../../shared/types/facts/superseded';
import { listFactsForSubject, returnToSource } from '../../db/queries/facts/bibleFacts';
import type { SubjectRow } from '../../db/queries/facts/subjectRows';
import { archiveRecord, assembleSupersededFor } from '../../db/queries/facts/supersededQueries';

/** Keeps a value that is about to go, with all that spoke for it. */
export function archiveFact(
  { id, assertedValue, evidence, context, ...fact }: BibleFact,
  supersededBy: BibleActor,
): SupersededRecord {
  return archiveRecord({
    ...fact,
    supersededValue: assertedValue,
    supersededBy,
    sourceFactId: id,
    evidence: [...evidence, ...context],
  });
}

/** What the text reveals needs a passage that says it; one that a tool was merely reading is none. */
const isProved = ({ origin, evidence, context }: SupersededRecord): boolean =>
  origin !== 'revealed' || [...evidence, ...context].some(({ locator }) => supportsFactPersistence(locator));

const isExplained = ({ reasoning, evidence, context }: SupersededRecord): boolean =>
  Boolean(reasoning) || evidence.length + context.length > 0;

/** Values that a restore has put back are known again from where they were before an edit replaced them. */
export function returnToSources(kind: BibleSubjectKind, ref: string, restoredFields: readonly string[]): void {
  const facts = listFactsForSubject(kind, ref).filter(
    ({ field, origin }) => origin === 'authored' && restoredFields.includes(field),
  );
  if (facts.length === 0) return;
  const { records } = assembleSupersededFor(kind, ref);
  for (const fact of facts) {
    const matches = records.filter(
      (record) =>
        record.field === fact.field &&
        record.supersededValue === fact.assertedValue &&
        record.origin !== null &&
        isProved(record),
    );
    // Her own word may have had quotations too, or a reason.
    const archived = matches.find(({ origin }) => origin !== 'authored') ?? matches.find(isExplained);
    if (archived) returnToSource(fact, archived);
  }
}

/** A list that only grew has lost nothing. */
function isReplaced(oldText: string, newText: string): boolean {
  if (isNothingThere(oldText) || oldText === newText) return false;
  const [oldElements, newElements] = [decodeList(oldText), decodeList(newText)];
  return oldElements.length === 0 || oldElements.some((element) => !newElements.includes(element));
}

/** Archives what a reading wrote over on a record, before the facts follow: this is how the author learns of it. */
export function archiveReplacedValues(
  kind: BibleSubjectKind,
  ref: string,
  { before: rowBefore, after: rowAfter, fields }: { before: SubjectRow; after: SubjectRow; fields: readonly string[] },
): void {
  const changes = fields
    .map((field) => ({
      field,
      oldText: serializeFieldValue(rowBefore[field]),
      newText: serializeFieldValue(rowAfter[field]),
    }))
    .filter(({ oldText, newText }) => isReplaced(oldText, newText));
  if (changes.length === 0) return;
  const facts = listFactsForSubject(kind, ref);
  for (const { field, oldText } of changes) {
    const fact = facts.find((one) => one.field === field && one.assertedValue === oldText);
    if (fact) archiveFact(fact, 'tool');
    else archiveRecord({ subjectKind: kind, subjectRef: ref, field, supersededValue: oldText, supersededBy: 'tool' });
  }
}
