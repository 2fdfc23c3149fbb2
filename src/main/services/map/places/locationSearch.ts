import { inGroupsOf } from '../../../../shared/common/inGroupsOf';
import { listSearchedLocationNames, renewLocationSearchRows } from '../../../db/queries/map/placeSearchIndex';
import { forEachInSlices } from '../../tasks/inSlices';

const SEARCH_ROWS_AT_ONCE = 100;

/** Follows every write that was made `withLocationSearchBehind`. */
export const catchUpLocationSearch = (): Promise<void> =>
  forEachInSlices(inGroupsOf(listSearchedLocationNames(), SEARCH_ROWS_AT_ONCE), renewLocationSearchRows);
