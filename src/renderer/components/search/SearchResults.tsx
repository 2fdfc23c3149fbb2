import { useNavigate } from 'react-router';
import { counted } from '../../../shared/common/counted';
import { SEARCH_ENTITY_LABELS, type SearchEntityType } from '../../../shared/knowledge/searchLabels';
import {
  expandRows,
  noteOfRow,
  OPEN_TARGET_LABELS,
  piecesOf,
  readableSnippet,
  routeOfRow,
  type SearchRow,
} from '../../../shared/knowledge/searchRows';
import type { SearchHit } from '../../../shared/types/knowledge/search';
import { Stack } from '../shared/layout/Stack';
import { Badge } from '../shared/status/Chip';
import { Note } from '../shared/status/Note';
import { LIMIT } from './useSearch';

export function SearchResults({ hits, entityType }: { hits: SearchHit[]; entityType: SearchEntityType | null }) {
  const rows = expandRows(hits.slice(0, LIMIT));
  return (
    <Stack>
      <Note role="status">
        {counted(rows.length, 'result')}
        {entityType && ` in ${SEARCH_ENTITY_LABELS[entityType]}`}
        {hits.length > LIMIT && `. There are more: ${entityType ? 'add a word' : 'choose a kind above'} to see them.`}
      </Note>
      <ul aria-label="Results" className="border-t border-border">
        {rows.map((row, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: an answer is never reordered, and its rows hold no state
          <li key={place} className="border-b border-border">
            <ResultRow row={row} />
          </li>
        ))}
      </ul>
    </Stack>
  );
}

const ROW = 'block w-full space-y-1 px-3 py-3 text-left';

function ResultRow({ row }: { row: SearchRow }) {
  const navigate = useNavigate();
  const { hit, target } = row;
  const [route, note] = [routeOfRow(row), noteOfRow(row)];
  const content = (
    <>
      <span className="flex items-center gap-2">
        <span className="truncate font-serif text-lg text-text-strong">{hit.title}</span>
        <Badge>{SEARCH_ENTITY_LABELS[hit.entityType]}</Badge>
        {target && <Badge tone="accent">{OPEN_TARGET_LABELS[target]}</Badge>}
      </span>
      <HighlightedSnippet snippet={readableSnippet(hit)} />
      {note && <span className="block text-sm text-muted italic">{note}</span>}
    </>
  );
  if (route === null) return <div className={ROW}>{content}</div>;
  return (
    <button type="button" onClick={() => navigate(route)} className={`${ROW} -outline-offset-2 hover:bg-border/40`}>
      {content}
    </button>
  );
}

function HighlightedSnippet({ snippet }: { snippet: string }) {
  return (
    <span className="block font-serif wrap-anywhere">
      {piecesOf(snippet).map((piece, place) =>
        place % 2 === 0 ? (
          piece
        ) : (
          // biome-ignore lint/suspicious/noArrayIndexKey: pieces of one text
          <mark key={place} className="rounded-xs bg-accent/25 text-text-strong">
            {piece}
          </mark>
        ),
      )}
    </span>
  );
}
