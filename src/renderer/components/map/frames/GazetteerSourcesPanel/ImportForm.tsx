import { useState } from 'react';
import { counted } from '../../../../../shared/common/counted';
import { APPROVED_GAZETTEER_LICENCES } from '../../../../../shared/map/places/gazetteer';
import type { GazetteerImportOutcome, GazetteerImportRequest } from '../../../../../shared/types/map/gazetteer';
import { useAction } from '../../../../hooks/useAction';
import { Button } from '../../../shared/buttons/Button';
import { Field } from '../../../shared/fields/Field';
import { Tick } from '../../../shared/fields/Tick';
import { bringIntoView } from '../../../shared/layout/bringIntoView';
import { Failure } from '../../../shared/status/Failure';
import { Code, Note } from '../../../shared/status/Note';
import { Inset } from '../../places/Inset';

export interface ImportRequests {
  onImport(form: GazetteerImportRequest): Promise<GazetteerImportOutcome>;
  /** Null when the author chose none. */
  onPickFile(): Promise<string | null>;
}

const EMPTY_FORM: GazetteerImportRequest = {
  filePath: '',
  id: '',
  title: '',
  credit: '',
  url: '',
  licence: '',
  licenceSpdx: '',
  licenceUrl: '',
  attributionRequired: true,
};

const TEXT_FIELDS = [
  ['id', 'Short id (e.g. my-fantasy-atlas)'],
  ['title', 'Name of the list'],
  ['credit', 'Credit line to display'],
  ['url', 'Where it came from (URL)'],
  ['licence', 'Licence, as the publisher words it'],
  ['licenceSpdx', `Licence id — approved: ${APPROVED_GAZETTEER_LICENCES.join(', ')}`],
  ['licenceUrl', 'Link to the licence'],
] as const;

/** It stays filled after an import, so that a refused one can be corrected and sent again. */
export function ImportForm({ onImport, onPickFile, onCancel }: ImportRequests & { onCancel(): void }) {
  const [form, setForm] = useState(EMPTY_FORM);
  const [result, setResult] = useState<GazetteerImportOutcome | null>(null);
  const change = (fields: Partial<GazetteerImportRequest>): void => setForm((last) => ({ ...last, ...fields }));
  const pick = useAction(async () => {
    const filePath = await onPickFile();
    if (filePath) change({ filePath });
    return filePath !== null;
  });
  const send = useAction(async () => setResult(await onImport(form)), 'Import');

  return (
    <Inset>
      <Note>
        A GeoJSON file of points, or a CSV whose header names at least <Code>name</Code>, <Code>lat</Code> and{' '}
        <Code>lon</Code>. Tell Taleweft who made it, so their work can be credited wherever it is shown.
      </Note>
      <div className="flex items-center gap-3">
        <Button small onClick={() => void pick.run()}>
          Choose file…
        </Button>
        <Note>{form.filePath || 'no file chosen'}</Note>
      </div>
      {TEXT_FIELDS.map(([field, words]) => (
        <Field
          key={field}
          label={words}
          suggestions={field === 'licenceSpdx' ? APPROVED_GAZETTEER_LICENCES : undefined}
          value={form[field]}
          onChange={(text) => change({ [field]: text })}
        />
      ))}
      <Tick
        label="Its licence requires the credit to be shown"
        checked={form.attributionRequired}
        onChange={(attributionRequired) => change({ attributionRequired })}
      />
      <div className="flex gap-2">
        <Button
          small
          tone="accent"
          busy={send.busy && 'importing…'}
          disabled={form.filePath === '' || form.id.trim() === ''}
          onClick={() => void send.run()}
        >
          Import
        </Button>
        <Button small tone="quiet" onClick={onCancel}>
          Cancel
        </Button>
      </div>
      <Failure sentence={pick.failure ?? send.failure} />
      {result && !send.busy && (
        <div ref={bringIntoView}>
          <ImportResult {...result} />
        </div>
      )}
    </Inset>
  );
}

function ImportResult({ outcome, sourceId, entries, skipped, reason }: GazetteerImportOutcome) {
  if (outcome !== 'imported') {
    return (
      <Note role="alert" tone="warning">
        <strong>{outcome === 'refused' ? 'Not imported — licence' : 'Could not read that file'}:</strong> {reason}
      </Note>
    );
  }
  return (
    <Note role="status" tone="accent">
      {`Imported ${counted(entries, 'name')} into “${sourceId}”.`}
      {skipped === 1 && ' 1 row was skipped because it had no usable name or coordinate.'}
      {skipped > 1 && ` ${skipped.toLocaleString()} rows were skipped because they had no usable name or coordinate.`}
    </Note>
  );
}
