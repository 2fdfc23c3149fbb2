/*
 * Turns a measured ledger into writes, one kind of action after another instead of row by row. The
 * order matters: the anchor comes first, clears come before retypes, and leaving a map comes
 * before boarding the vessel. A writer that declines does not stop the run; its reason lands in
 * `refusals` beside the printed `lines`, for the caller to judge.
 */
import type { MeasuredPlace } from '../../../../../shared/audits/applyDrift';
import { assignPlaceToFrame, listPlaceIdsInFrame, setFrameAnchor } from '../../../../db/queries/map/mapFrames';
import { clearPlacePosition } from '../../../../db/queries/map/mapPlaces';
import { joinPlaceToFrame } from '../../../../services/map/movement/vesselMovement';
import { promoteVessels, vesselFrameByName } from '../../../../services/map/movement/vesselProposal';
import type { Applied } from '../../../kit/realSeries';
import { retypeOnFrance } from '../placeSnapshots';
import { FRANCE } from '../ruledNames';
import { type Action, does, type Ledger } from './ledger';

function board(vessel: string, places: MeasuredPlace[], { lines, refusals }: Applied): void {
  const { sentence, promoted } = promoteVessels([vessel]);
  lines.push(`Promote ${vessel}: ${sentence}`);
  for (const entry of promoted) {
    lines.push(entry.ok ? `  ✓ ${entry.name}: ${entry.sentence}` : `  ✗ ${entry.name}: ${entry.reason}`);
    if (!entry.ok) refusals.push(`promote ${entry.name}: ${entry.reason}`);
  }
  const frame = vesselFrameByName(vessel);
  if (!frame) {
    refusals.push(`no vessel frame called ${vessel} after the promotion`);
    return;
  }
  // Read after the promotion, which may have taken some of these places itself; joining is left to
  // the rest.
  const aboard = new Set(listPlaceIdsInFrame(frame.id));
  for (const { id, name } of places) {
    const joined = aboard.has(id) ? null : joinPlaceToFrame(id, frame.id);
    if (!joined) lines.push(`  aboard already (the promotion took it): ${name}`);
    else if (joined.ok) lines.push(`  aboard: ${name}`);
    else refusals.push(`${name}: ${joined.reason}`);
  }
}

/** Writes a ledger into the series in force, through the application's own writers. */
export function applyLedger({ rows, vessel }: Ledger): Applied {
  // A row counts once per kind, so a place with two clears is cleared and counted once.
  const placesThat = (kind: Action['kind']) => rows.filter((row) => does(row, kind)).map(({ before }) => before);
  const applied: Applied = { lines: [], refusals: [] };

  // Must precede the retypes, since a drop on the France map reaches the globe unchanged at the
  // identity anchor.
  setFrameAnchor(FRANCE, 0, 0, 1, 0, 0, 0);
  applied.lines.push('France: anchor set to the identity (tx 0 · ty 0 · scale 1 · rot 0°; root 0, 0)');
  for (const { id, name } of placesThat('clear')) {
    if (!clearPlacePosition(id)) applied.refusals.push(`${name}: Clear position found no row`);
  }
  applied.lines.push(`Clear position: ${placesThat('clear').length} rows`);
  // Follows the clears, so a row that holds both ends at the retyped point and not empty.
  for (const { before, actions } of rows) {
    for (const action of actions) if (action.kind === 'retype-on-france') retypeOnFrance(before, action, applied);
  }
  for (const { id, name } of placesThat('leave-maps')) {
    assignPlaceToFrame(id, null);
    applied.lines.push(`${name}: left every map`);
  }
  if (placesThat('board').length > 0) board(vessel, placesThat('board'), applied);
  return applied;
}
