import { inArray, or, type SQL, sql } from 'drizzle-orm';
import type { SQLiteColumn } from 'drizzle-orm/sqlite-core';
import { fieldsCalled } from '../../../../shared/facts/fieldsCalled';
import { containing } from '../common/containing';

/** Whether a row is about a subject or a field of that name, be it the stored one or the one that the author reads. */
export function aboutSubjectOrField(
  { subjectKind, subjectRef, field }: Record<'subjectKind' | 'subjectRef' | 'field', SQLiteColumn>,
  query: string | undefined,
): SQL | undefined {
  if (!query?.trim()) return undefined;
  const hasStoredName = or(containing(subjectRef, query), containing(field, query));
  const fields = fieldsCalled(query);
  return fields.length > 0 ? or(hasStoredName, inArray(sql`${subjectKind} || ' ' || ${field}`, fields)) : hasStoredName;
}
