/*
 * Shows the carriers of one glyph and their members as an indented list that can be searched. The
 * glyph's roots are flattened into rows, the query narrows those rows, and the virtual list
 * renders what is left. The type of a row decides both its look and its link: a carrier leads to
 * its own map, a member to its details.
 */
import { useMemo, useState } from 'react';
import { frameTimelineRoute } from '../../../../shared/app/links';
import { listFilterSentence, listFilterTone, matchesQuery, outcomeOf } from '../../../../shared/common/listSearch';
import {
  type CarrierGlyph,
  flattenRoster,
  glyphLabel,
  MAX_DEPTH,
  type RosterRow,
  searchRoster,
} from '../../../../shared/map/movement/carrierRoster';
import { moverDetailsRoute } from '../../../../shared/map/movement/moverStops';
import { ListSearch } from '../../shared/lists/ListSearch';
import { VirtualList } from '../../shared/lists/VirtualList';
import { MoverList, MoverName, RouteLink } from './moverParts';

const MEMBER_NOUN = { one: 'member', many: 'members' };
/**
 * Indent for one level of nesting: a row at depth 2 starts 1.75rem in.
 */
const INDENT_REM = 0.875;

/**
 * The two row types keep their name in different fields; the search needs one text for both.
 */
const nameOf = (row: RosterRow): string => (row.type === 'carrier' ? row.name : row.ref);

/** Everyone who travels in the carriers at one place. */
export function CarrierListPanel({
  glyph,
  placeName,
  sceneLabel,
  onClose,
}: {
  glyph: CarrierGlyph;
  placeName?: string | null;
  sceneLabel: string;
  onClose(): void;
}) {
  const [query, setQuery] = useState('');
  // Depends on the glyph alone, so typing in the search box does not flatten the tree again.
  const roster = useMemo(() => flattenRoster(glyph.roots), [glyph]);
  // The kind is searched along with the name, so typing a kind finds its rows even where no name
  // contains it.
  const { rows, matched, total } = useMemo(
    () => searchRoster(roster, (row) => matchesQuery([nameOf(row), row.kind], query)),
    [roster, query],
  );
  const outcome = { matched, total, reason: outcomeOf(query, matched, total) };
  // The heading and the placeholder count the whole glyph, while the summary follows the search.
  // The list is keyed by the query, so each new query mounts a fresh list and drops whatever state
  // the last one held.
  return (
    <MoverList
      count={glyph.total}
      what="travelling together"
      placeName={placeName}
      detail={`${glyphLabel(glyph)} · ${sceneLabel} · the complete list, nothing left out`}
      onClose={onClose}
    >
      <ListSearch
        label="Search this carrier's members"
        placeholder={`Search ${glyph.total} members…`}
        value={query}
        onChange={setQuery}
        summary={listFilterSentence(outcome, MEMBER_NOUN)}
        tone={listFilterTone(outcome)}
      />
      <VirtualList
        key={query}
        label="Members of this carrier"
        look="lines"
        height="short"
        rows={rows}
        rowKey={({ key }) => key}
        renderRow={(row) => <RosterLine row={row} />}
        actions={(row) =>
          row.type === 'carrier' ? (
            <RouteLink to={frameTimelineRoute(row.frameId)} hint={`Open ${row.name} on its local map, at its Timeline`}>
              map →
            </RouteLink>
          ) : (
            <RouteLink to={moverDetailsRoute(row.kind, row.ref)} hint={`Open ${row.ref} in the Writer's Room`}>
              details →
            </RouteLink>
          )
        }
      />
    </MoverList>
  );
}

/**
 * Nesting is shown by padding alone, since the rows are a flat list. A carrier that was cut short
 * carries a mark, so that its rows are not taken for everyone inside.
 */
function RosterLine({ row }: { row: RosterRow }) {
  return (
    <span style={{ paddingLeft: `${row.depth * INDENT_REM}rem` }} className="flex items-baseline gap-2">
      {row.type === 'member' ? (
        <MoverName name={row.ref} isItem={row.kind === 'prop'} />
      ) : (
        <>
          <span title={`${row.name} (${row.kind})`} className="truncate font-serif font-semibold text-text-strong">
            {row.name}
          </span>
          <span className="shrink-0 text-sm text-muted">{`${row.kind} · ${row.total}`}</span>
          {row.truncated && (
            <span
              title={`Carriers nested deeper than ${MAX_DEPTH}, or in a loop, are not listed.`}
              className="shrink-0 text-sm text-warning-text"
            >
              ⚠ cut
            </span>
          )}
        </>
      )}
    </span>
  );
}
