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
    const same = records.filter(
      (record) =>
        record.field === fact.field &&
        record.supersededValue === fact.assertedValue &&
        record.origin !== null &&
        isProved(record),
    );
    // Her own word may have had quotations too, or a reason.
    const archived = same.find(({ origin }) => origin !== 'authored') ?? same.find(isExplained);
    if (archived) returnToSource(fact, archived);
  }
}

/** A list that only grew has lost nothing. */
function isReplaced(was: string, now: string): boolean {
  if (isNothingThere(was) || was === now) return false;
  const [before, after] = [decodeList(was), decodeList(now)];
  return before.length === 0 || before.some((element) => !after.includes(element));
}

/** Archives what a reading wrote over on a record, before the facts follow: this is how the author learns of it. */
export function archiveReplacedValues(
  kind: BibleSubjectKind,
  ref: string,
  { before, after, fields }: { before: SubjectRow; after: SubjectRow; fields: readonly string[] },
): void {
  const replaced = fields
    .map((field) => ({ field, was: serializeFieldValue(before[field]), now: serializeFieldValue(after[field]) }))
    .filter(({ was, now }) => isReplaced(was, now));
  if (replaced.length === 0) return;
  const facts = listFactsForSubject(kind, ref);
  for (const { field, was } of replaced) {
    const fact = facts.find((one) => one.field === field && one.assertedValue === was);
    if (fact) archiveFact(fact, 'tool');
    else archiveRecord({ subjectKind: kind, subjectRef: ref, field, supersededValue: was, supersededBy: 'tool' });
  }
}
