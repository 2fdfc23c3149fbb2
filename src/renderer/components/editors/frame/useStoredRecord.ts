import { notFoundMessage } from '../../../../shared/records/recordRefusals';
import type { BibleSubjectKind } from '../../../../shared/types/facts/bible';
import { type Request, useRequest } from '../../../hooks/useRequest';

/**
 * Reads the record of an editor that is given only a name; without a name there is nothing to read. One that is gone
 * counts as a failure: shown as an empty text, a Save would write that.
 */
export function useStoredRecord<Stored>(
  kind: BibleSubjectKind,
  name: string | undefined,
  readRecord: (name: string) => Promise<Stored | null>,
): Request<Stored | null> {
  return useRequest(async () => {
    if (name === undefined) return null;
    const record = await readRecord(name);
    if (!record) throw new Error(notFoundMessage(kind, name));
    return record;
  }, [kind, name]);
}
