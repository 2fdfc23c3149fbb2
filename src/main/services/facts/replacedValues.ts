import { decodeList } from '../../../shared/common/storedValues';
import { isNothingThere, serializeFieldValue } from '../../../shared/facts/fieldValues';
import type { BibleActor, BibleSubjectKind } from '../../../shared/types/facts/bible';
import type { BibleFact } from '../../../shared/types/facts/facts';
import { listFactsForSubject } from '../../db/queries/facts/bibleFacts';
import type { SubjectRow } from '../../db/queries/facts/subjectRows';
import { archiveRecord } from '../../db/queries/facts/supersededQueries';

/** Keeps a value that is about to go, with all that spoke for it. */
export function archiveFact(
  { id, assertedValue, evidence, context, ...fact }: BibleFact,
  supersededBy: BibleActor,
): void {
  archiveRecord({
    ...fact,
    supersededValue: assertedValue,
    supersededBy,
    sourceFactId: id,
    evidence: [...evidence, ...context],
  });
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
