import type { PlaceDuplicates } from '../../../../shared/types/map/places';
import { Button } from '../../shared/buttons/Button';
import { Note } from '../../shared/status/Note';
import { FindingRow } from './FindingRow';
import { PanelGroup } from './PanelGroup';
import { PanelList } from './PanelList';

const CANDIDATES_LISTED = 40;

export interface MergeActions {
  onMerge(aName: string, bName: string): void;
  onUnmerge(placeName: string, otherName: string): void;
}

/** The names that the author has declared one place, and those that may be one. */
export function DuplicatePlaces({ merged, candidates, onMerge, onUnmerge }: PlaceDuplicates & MergeActions) {
  return (
    <>
      {merged.length > 0 && (
        <PanelGroup title={`Merged places · ${merged.length}`}>
          <PanelList
            label="Merged places"
            rows={merged}
            rowKey={({ placeName }) => placeName}
            renderRow={({ placeName, alsoKnownAs }) => (
              <>
                <FindingRow title={placeName} detail={`also known as: ${alsoKnownAs.join(' · ')}`} />
                <div className="flex flex-wrap gap-1.5 pt-1.5">
                  {alsoKnownAs.map((alias) => (
                    <Button
                      key={alias}
                      small
                      hint={`Separate “${alias}” from “${placeName}” — they will be two places again after the next re-derive`}
                      onClick={() => onUnmerge(placeName, alias)}
                    >
                      {`Separate “${alias}”`}
                    </Button>
                  ))}
                </div>
              </>
            )}
          />
        </PanelGroup>
      )}
      {candidates.length > 0 && (
        <PanelGroup
          title={`Possible duplicates · ${candidates.length}`}
          note="Two names that may be one place. Read them before merging — only you can say. Merges take effect on the next Re-derive, and can be separated again afterwards."
        >
          <PanelList
            label="Possible duplicates"
            rows={candidates.slice(0, CANDIDATES_LISTED)}
            rowKey={({ aName, bName }) => `${aName} ↔ ${bName}`}
            renderRow={({ aName, bName, reason }) => (
              <FindingRow
                title={`${aName} ↔ ${bName}`}
                detail={reason}
                action={{
                  label: 'Same place',
                  title:
                    'Declare these two names the same place. Re-derive to collapse them; you can separate them again later.',
                  onClick: () => onMerge(aName, bName),
                }}
              />
            )}
          />
          {candidates.length > CANDIDATES_LISTED && (
            <Note>{`…and ${candidates.length - CANDIDATES_LISTED} more, lower-confidence.`}</Note>
          )}
        </PanelGroup>
      )}
    </>
  );
}
