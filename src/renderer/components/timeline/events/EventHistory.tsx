import { eventHistoryEntries } from '../../../../shared/timeline/eventHistoryWords';
import { useRequest } from '../../../hooks/useRequest';
import { Fold } from '../../shared/layout/Fold';
import { VirtualList } from '../../shared/lists/VirtualList';
import { Note } from '../../shared/status/Note';

/** Every recorded change of an event. The editor above it works without it, so a failed reading shows nothing. */
export function EventHistory({ eventId }: { eventId: string }) {
  const { data: entries } = useRequest(
    () => taleweft.timeline.eventHistory(eventId).then(eventHistoryEntries),
    [eventId],
  );
  if (!entries) return null;
  return (
    <div className="border-t border-border pt-2 text-sm">
      <Fold flush title={`History (${entries.length})`}>
        {entries.length === 0 ? (
          <Note>No change has been recorded for this scene yet. Changes are recorded from this update on.</Note>
        ) : (
          <VirtualList
            look="cards"
            label="Changes of this scene"
            rows={entries}
            rowKey={({ id }) => id}
            renderRow={({ who, savedAt, outcome, changes }) => (
              <div className="border-l-2 border-border pl-2.5 wrap-anywhere">
                <p className="text-muted">
                  <span className="font-medium text-text-strong">{who}</span>
                  {` · ${new Date(savedAt).toLocaleString()}${outcome ? ` · ${outcome}` : ''}`}
                </p>
                {changes.map((change) => (
                  <p key={change}>{change}</p>
                ))}
              </div>
            )}
          />
        )}
      </Fold>
    </div>
  );
}
