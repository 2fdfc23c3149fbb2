import { counted } from '../../common/counted';
import type { MapPlace } from '../../types/map/map';
import { isPositioned } from '../places/placePositions';

/** The gaps of the globe, and the index over all its audits. */

type ListedPlace = Pick<MapPlace, 'id' | 'lat' | 'lon'>;

export interface UnpositionedRow<Place = MapPlace> {
  place: Place;
  /** It has a coordinate by now and is no gap. It keeps its row, so that the author can correct or confirm it. */
  justPlaced: boolean;
}

export const unpositionedRows = <Place extends ListedPlace>(
  places: readonly Place[],
  justPlaced?: ReadonlySet<string>,
): UnpositionedRow<Place>[] =>
  places
    .filter((place) => !isPositioned(place) || justPlaced?.has(place.id))
    .map((place) => ({ place, justPlaced: isPositioned(place) }));

export const offersCanonOnRow = (row: Pick<UnpositionedRow, 'justPlaced'>, uncertain: boolean): boolean =>
  row.justPlaced && uncertain;

export interface AuditSection<Id extends string = string> {
  id: Id;
  label: string;
  findings: number | null;
  /** An audit of moves that could judge none is "unjudged": that it found nothing speaks for nothing. */
  state: 'ready' | 'loading' | 'failed' | 'unjudged';
}

export interface AuditSectionSummary<Id extends string = string> extends Pick<AuditSection<Id>, 'id' | 'label'> {
  note: string;
  failed: boolean;
  /** It was checked, and there is nothing to fix. */
  quiet: boolean;
}

function noteOf({ state, findings }: AuditSection): string {
  if (state === 'failed') return 'could not check';
  if (state === 'loading') return 'checking…';
  if (state === 'unjudged') return 'no move could be judged';
  return findings ? counted(findings, 'finding') : 'nothing to fix';
}

export const auditSectionSummaries = <Id extends string>(
  sections: readonly AuditSection<Id>[],
): AuditSectionSummary<Id>[] =>
  sections.map((section) => ({
    id: section.id,
    label: section.label,
    note: noteOf(section),
    failed: section.state === 'failed',
    quiet: section.state === 'ready' && !section.findings,
  }));

export function auditColumnHeadline(sections: readonly AuditSection[]): string {
  const inState = (wanted: AuditSection['state']) => sections.filter(({ state }) => state === wanted);
  const [ready, unjudged] = [inState('ready'), inState('unjudged')];
  const [loading, failed] = [inState('loading'), inState('failed')];
  const total = ready.reduce((sum, { findings }) => sum + (findings ?? 0), 0);
  const findings = total === 0 ? 'Nothing to fix' : counted(total, 'finding');
  return [
    ready.length > 0 && `${findings} in ${ready.length} of ${sections.length}`,
    unjudged.length > 0 && `${unjudged.length} could not be judged`,
    loading.length > 0 && `${loading.length} still checking`,
    failed.length > 0 && `${failed.length} could not be checked`,
  ]
    .filter(Boolean)
    .join(' · ');
}
