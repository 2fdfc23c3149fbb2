import { isNothingThere, serializeFieldValue } from '../../../../shared/facts/fieldValues';
import type { Provenance } from '../../../../shared/types/facts/bible';
import type { HistoryKind, RecordSave, SavedForm, SaveSource } from '../../../../shared/types/facts/history';
import { provenanceOfFirstText } from '../facts/textProvenance';
import { insertRecordSave, latestRecordSave } from './recordSaves';

/** Stamps of the row say nothing of the record. */
const isField = (name: string): boolean => name !== 'createdAt' && name !== 'updatedAt';

/** What an entry keeps of a record. */
export const fieldsOf = (form: SavedForm): SavedForm =>
  Object.fromEntries(Object.entries(form).filter(([name]) => isField(name)));

/** The name under which an entry was saved; its record may have another by now. */
export function savedNameOf({ snapshot, subjectRef }: RecordSave): string {
  const { name, filename } = snapshot;
  if (typeof name === 'string') return name;
  return typeof filename === 'string' ? filename : subjectRef;
}

// Acts compare thousands of records, and most values are the very same text.
const differs = (value: unknown, otherValue: unknown): boolean =>
  value !== otherValue && serializeFieldValue(value) !== serializeFieldValue(otherValue);

/**
 * The fields in which two states of a record differ; from nothing, those that hold something. A field that joined the
 * saved form later is no difference to an older entry, which is what `heldOnly` leaves out.
 */
export function differingFields(from: SavedForm | null, to: SavedForm, { heldOnly = false } = {}): string[] {
  if (!from)
    return Object.keys(to).filter((field) => isField(field) && !isNothingThere(serializeFieldValue(to[field])));
  const newerFields = heldOnly ? [] : Object.keys(to).filter((field) => !(field in from));
  return [...Object.keys(from), ...newerFields].filter((field) => isField(field) && differs(from[field], to[field]));
}

interface SaveOptions {
  source?: SaveSource;
  /** What was done at once; null for a save to go back to. */
  act?: string | null;
  /** The newest entry from before the write, null for none, where the caller has it. */
  lastBefore?: RecordSave | null;
  /** Who made the save, where it isn't whom the source implies. */
  by?: Partial<Provenance>;
  /** The candidates that this very change comes from; the record didn't first come from their text. */
  ownCandidates?: Iterable<string>;
}

/** Keeps how a record stood before its change, when no entry says so. */
function keepStateBefore(
  kind: HistoryKind,
  ref: string,
  formBefore: SavedForm,
  lastSave: RecordSave | null,
  ownCandidates?: Iterable<string>,
): RecordSave | null {
  const entry = { subjectKind: kind, subjectRef: ref, snapshot: fieldsOf(formBefore) };
  if (!lastSave) {
    const by = provenanceOfFirstText(kind, ref, ownCandidates) ?? {};
    return insertRecordSave({ ...entry, changedFields: differingFields(null, formBefore), source: 'imported', ...by });
  }
  const drift = differingFields(lastSave.snapshot, formBefore, { heldOnly: true });
  return drift.length > 0 ? insertRecordSave({ ...entry, changedFields: drift, source: 'tool' }) : null;
}

/**
 * Writes the entry of one record's change, and before it the state that the change began from when History doesn't hold
 * it. A change of nothing writes nothing.
 */
export function recordSave(
  kind: HistoryKind,
  ref: string,
  formBefore: SavedForm | null,
  formAfter: SavedForm,
  { source = 'yours', act = null, lastBefore, by = {}, ownCandidates }: SaveOptions = {},
): { before: RecordSave | null; save: RecordSave | null } {
  const changedFields = differingFields(formBefore, formAfter);
  if (changedFields.length === 0) return { before: null, save: null };
  const lastSave = lastBefore === undefined ? latestRecordSave(kind, ref) : lastBefore;
  return {
    before: formBefore && keepStateBefore(kind, ref, formBefore, lastSave, ownCandidates),
    save: insertRecordSave({
      subjectKind: kind,
      subjectRef: ref,
      snapshot: fieldsOf(formAfter),
      changedFields,
      source,
      act,
      ...by,
    }),
  };
}
