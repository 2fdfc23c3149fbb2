import { useState } from 'react';
import type { AttributedSource } from '../../../../../shared/types/map/gazetteer';
import { useAction } from '../../../../hooks/useAction';
import { PanelSection } from '../../../audits/frame/AuditFrame';
import { Button } from '../../../shared/buttons/Button';
import { OutsideLink } from '../../../shared/buttons/OutsideLink';
import { Failure } from '../../../shared/status/Failure';
import { Note } from '../../../shared/status/Note';
import { Inset } from '../../places/Inset';
import { ImportForm, type ImportRequests } from './ImportForm';

type Deletion = { onDelete(sourceId: string): Promise<unknown> };

/** The outside data that the maps draw on, with the credit that each asks for, and the author's own lists of names. */
export function GazetteerSourcesPanel({
  sources,
  totalEntries,
  onDelete,
  ...requests
}: ImportRequests & Deletion & { sources: readonly AttributedSource[] | null; totalEntries: number | null }) {
  const [adding, setAdding] = useState(false);
  if (!sources) return <Note role="status">Loading place-name lists…</Note>;
  return (
    <PanelSection title="Where this map's data comes from">
      <Note>
        Every outside source Taleweft draws on, and the credit each one asks for. They are held on this machine and
        shared by every book you open.
        {totalEntries !== null && (
          <>
            {' '}
            The place-name lists hold <strong>{totalEntries.toLocaleString()}</strong> names between them.
          </>
        )}
      </Note>
      <Note>
        Nothing here moves a place on your map. A list can only ever <em>suggest</em> where a name might be — deciding
        that a place in your story is a place in the world stays yours.
      </Note>
      {sources.map((source) => (
        <SourceCard key={source.id} source={source} onDelete={onDelete} />
      ))}
      {adding ? (
        <ImportForm {...requests} onCancel={() => setAdding(false)} />
      ) : (
        <Button small onClick={() => setAdding(true)}>
          Add a list…
        </Button>
      )}
    </PanelSection>
  );
}

function SourceCard({ source, onDelete }: Deletion & { source: AttributedSource }) {
  const { id, title, role, entryCount, credit, attributionRequired, licence, licenceUrl, licenceSpdx, url } = source;
  const imported = source.origin === 'imported';
  const remove = useAction(() => onDelete(id));
  return (
    <Inset>
      <div className="flex items-baseline justify-between gap-3">
        <p title={title} className="truncate font-medium text-text-strong">
          {title}
        </p>
        <p className="shrink-0 text-muted tabular-nums">
          {role === 'gazetteer' ? `${entryCount.toLocaleString()} names` : 'map outlines'}
        </p>
      </div>
      {credit && (
        <p>
          {credit}
          {attributionRequired && <span className="text-muted"> · credit required by its licence</span>}
        </p>
      )}
      <Note>
        {licence && (
          <>
            {licenceUrl ? <OutsideLink href={licenceUrl}>{licence}</OutsideLink> : licence}
            {licenceSpdx && ` (${licenceSpdx})`}
            {' · '}
          </>
        )}
        {url && (
          <>
            <OutsideLink href={url}>source</OutsideLink>
            {' · '}
          </>
        )}
        {imported ? 'imported by you' : 'included with Taleweft'}
      </Note>
      {imported && (
        <Button small tone="quietDanger" className="-ml-2.5" onClick={() => void remove.run()}>
          remove this list
        </Button>
      )}
      <Failure sentence={remove.failure} />
    </Inset>
  );
}
