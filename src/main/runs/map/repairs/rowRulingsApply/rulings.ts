/*
 * Builds the ledger by running the rulings over a snapshot of the open series, without writing to
 * it. Broad rules come first (registered rows on the France map, then positions outside France),
 * followed by the places ruled by name. The rulings all go through one `add`, which gathers the
 * actions for a place into a single row. A missing France map or a missing named place throws, so
 * no partial ledger comes out.
 */
import { type MeasuredPlace, outsideFrance } from '../../../../../shared/audits/applyDrift';
import { AUTHORS_SERIES } from '../../../kit/realSeries';
import { franceAnchor, rowsByName, snapshotAll } from '../placeSnapshots';
import { FRANCE, MAIN_CHARACTER, ON_THE_SEINE, SEINE_CASTLE, VESSEL } from '../ruledNames';
import type { Action, Ledger, LedgerRow } from './ledger';

/** The author's rulings over the map rows of one series. */

export const SERIES = AUTHORS_SERIES.main;

export const POND = 'Bois de Boulogne (pond near Auteuil)';
const MARE_D_AUTEUIL = { lat: 48.849, lon: 2.253 };

/**
 * Looked up by exact name, capitals included, so a renamed room makes the measuring fail.
 */
const STEAMER_RULED = [
  'The Transatlantic Steamer',
  'First-class cabin',
  'Storm-tossed Atlantic deck',
  'deck-chairs on deck',
  'Gangway',
];
const STEAMER_DERIVED = ['Wireless telegraph apparatus', 'first cabin', 'dining saloon', 'smoking room', 'music room'];
export const STEAMER_ROOMS = [...STEAMER_RULED, ...STEAMER_DERIVED];
export const STEAMER_SHIP = `${VESSEL} (steamship)`;
export const STEAMER_UNRULED = 'stateroom';

const RULINGS = {
  france:
    "France's anchor back to the identity; its registered rows CLEARED (68-03: the France map's own points were further off)",
  outside:
    'clear every row outside France (PROVENANCE § 1b: "clear all the Africa rows", and per the recommendation China, the Atlantic, bed)',
  castle: `retype ${SEINE_CASTLE} to the Seine by Jumièges`,
  pond: "retype the Bois de Boulogne pond to the Mare d'Auteuil (68-03's checkpoint)",
  steamer: 'the steamer made one vessel, no stops; its stranded rooms cleared and aboard (F3 dropped → data)',
};

const FLAGS = {
  canon: 'CONFIRMED (canon): "clear all the Africa rows" covers it, but it is the one row you marked as canon',
  castle: 'lands PROVISIONAL; you re-confirm it with Mark as canon at the UAT',
  pond: 'lands PROVISIONAL',
  ship: 'the ship leaves the France map: a room aboard a ship belongs to that ship alone (your 61-03 rule)',
  stateroom: `this run's own proposal, not your ruling: ${MAIN_CHARACTER}'s stateroom goes aboard too`,
};

const CLEAR: Action = { kind: 'clear' };
const BOARD: Action = { kind: 'board', vessel: VESSEL };

/** On the series in force. A place that two rulings touch keeps the first one's words. */
export function measureLedger(): Ledger {
  const [snapshots, franceAnchorBefore] = [snapshotAll(), franceAnchor()];
  if (!franceAnchorBefore) throw new Error(`${SERIES} has no France map (${FRANCE})`);
  const [places, placeCalled] = [[...snapshots.values()], rowsByName(snapshots, SERIES)];
  const rows = new Map<string, LedgerRow>();
  function add({ overlayAt, ...before }: MeasuredPlace, actions: Action[], ruling: string, flag?: string): void {
    // The list is new for each row, so pushing leaves the callers' arrays alone. A steamer room
    // caught first by the outside ruling ends with clear, clear, board under that ruling's words.
    const row: LedgerRow = rows.get(before.id) ?? { before, actions: [], ruling };
    row.actions.push(...actions);
    if (flag) row.flag = row.flag ? `${row.flag}; ${flag}` : flag;
    rows.set(before.id, row);
  }

  for (const place of places) {
    if (place.frameIds.includes(FRANCE) && place.positionSource === 'registered') add(place, [CLEAR], RULINGS.france);
  }
  for (const place of places.filter(({ lat, lon }) => outsideFrance(lat, lon))) {
    // Confirmed means placed by hand and not uncertain; such a row is still cleared, but flagged
    // for the author to see.
    const isConfirmed = place.positionSource === 'manual' && !place.uncertain;
    add(place, [CLEAR], RULINGS.outside, isConfirmed ? FLAGS.canon : undefined);
  }
  add(placeCalled(SEINE_CASTLE), [{ kind: 'retype-on-france', ...ON_THE_SEINE }], RULINGS.castle, FLAGS.castle);
  add(placeCalled(POND), [{ kind: 'retype-on-france', ...MARE_D_AUTEUIL }], RULINGS.pond, FLAGS.pond);
  for (const room of STEAMER_ROOMS) add(placeCalled(room), [CLEAR, BOARD], RULINGS.steamer);
  // The order here is what the ledger prints; `applyLedger` has a fixed order of its own, which
  // also leaves before it boards.
  add(placeCalled(STEAMER_SHIP), [CLEAR, { kind: 'leave-maps' }, BOARD], RULINGS.steamer, FLAGS.ship);
  // No clear is added here, yet the read-back still expects a boarded place to have no position.
  add(placeCalled(STEAMER_UNRULED), [BOARD], RULINGS.steamer, FLAGS.stateroom);

  const measuredAt = new Date().toISOString();
  return { series: SERIES, measuredAt, franceAnchorBefore, vessel: VESSEL, rows: [...rows.values()] };
}
