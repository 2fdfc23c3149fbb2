import { fieldLabel } from '../history/fieldLabels';
import { BIBLE_FIELDS, fieldNames } from './bibleFields';

/** The fields whose name on the pages holds these words, each as its kind, a blank and the name it is stored under. */
export function fieldsCalled(words: string): string[] {
  const sought = words.trim().toLowerCase();
  return Object.entries(BIBLE_FIELDS).flatMap(([kind, fields]) =>
    fieldNames(fields).flatMap((field) =>
      fieldLabel(kind, field).toLowerCase().includes(sought) ? `${kind} ${field}` : [],
    ),
  );
}
