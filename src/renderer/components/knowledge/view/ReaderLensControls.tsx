/*
 * Lets the user choose the chapter up to which the graph is read, as well as the book and its
 * arrangement, and reports on that reading. Each choice goes to the cutoff or its lens, and what
 * comes back is shown as progress, a count of items without a place, a notice or a failure.
 */
import { toolbarControl } from '../../../../shared/knowledge/graphChrome';
import { ArrangementPicker, BookPicker } from '../../disclosure/Pickers';
import { Button } from '../../shared/buttons/Button';
import { Note } from '../../shared/status/Note';
import { ValueControl } from './ToolbarControls';
import type { GraphCutoff } from './useGraphCutoff';

/**
 * Stands for a null chapter in the select and is turned back into null on choosing; no chapter may
 * have it as its id.
 */
const NO_CUTOFF = '__all__';

/** As of which chapter, of which book and in which order the graph is read. Nothing without a book. */
export function ReaderLensControls({
  cutoff,
  onToggleUnplaceable,
}: {
  cutoff: GraphCutoff;
  onToggleUnplaceable(): void;
}) {
  const { lens, view, failure, notice } = cutoff;
  const cutoffs = lens.offering?.cutoffs ?? [];
  // Nodes and edges are added up: 3 nodes and 4 edges read "7 cannot be placed". Without a view
  // the sum is 0 and the button is absent.
  const unplaceable = view ? view.tally.nodes.unplaceable + view.tally.edges.unplaceable : 0;
  // "Reading…" starts transparent and fades in after 300 ms, so a quick read does not flicker. The
  // count is hidden during a read, as it would still belong to the previous one. The notice is cut
  // to the room left, so its title carries the full text.
  return (
    <>
      {cutoffs.length > 0 && (
        <ValueControl
          id="gv-cutoff"
          value={cutoff.chapterId ?? NO_CUTOFF}
          options={[
            { value: NO_CUTOFF, label: 'All chapters (no filter)' },
            ...cutoffs.map(({ chapterId, label }) => ({ value: chapterId, label })),
          ]}
          onChange={(chapterId) => cutoff.chooseChapter(chapterId === NO_CUTOFF ? null : chapterId)}
        />
      )}
      {lens.books && lens.bookId && (
        <>
          <div id="gv-book" title={toolbarControl('gv-book').tip}>
            <BookPicker small books={lens.books} selectedId={lens.bookId} onSelect={lens.chooseBook} />
          </div>
          <div id="gv-arrangement" title={toolbarControl('gv-arrangement').tip}>
            <ArrangementPicker
              small
              arrangements={lens.arrangements ?? []}
              selectedId={lens.arrangementId}
              onSelect={lens.chooseArrangement}
            />
          </div>
        </>
      )}
      {cutoff.isReading && (
        <p
          role="status"
          className="w-0 grow truncate text-sm text-muted transition-opacity delay-300 starting:opacity-0"
        >
          Reading…
        </p>
      )}
      {unplaceable > 0 && !cutoff.isReading && (
        <Button
          id="gv-unplaceable"
          small
          tone="link"
          className="text-sm"
          hint={toolbarControl('gv-unplaceable').tip}
          onClick={onToggleUnplaceable}
        >
          {`${unplaceable} cannot be placed`}
        </Button>
      )}
      {notice && (
        <p role="status" title={notice} className="w-0 min-w-48 grow truncate text-sm text-muted">
          {notice}
        </p>
      )}
      {failure && (
        <Note role="alert" tone="danger">
          {failure}
        </Note>
      )}
    </>
  );
}
