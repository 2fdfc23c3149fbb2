/*
 * Shows one captured table as a card, either for reading or for editing. Which of the two is
 * decided by `drafts`: as long as it holds a draft under this table's id, the card shows the
 * editor with Cancel and Save, otherwise the grid with Edit. Save and Revert go through
 * `taleweft.ingestion.tables`, and `onChanged` passes the news of a success on to the parent. The
 * card keeps no copy of the text, so what it shows for reading is whatever `table` brings.
 */
import { useMemo } from 'react';
import { type GfmTable, parseGfmTable, serializeGfmTable } from '../../../../shared/ingestion/gfmTable';
import type { DocumentTableListing } from '../../../../shared/types/ingestion/documentTable';
import { useAction } from '../../../hooks/useAction';
import type { CardDraft } from '../../../hooks/useCardDraft';
import { ArmedButton } from '../../shared/buttons/ArmedButton';
import { Button } from '../../shared/buttons/Button';
import { Card } from '../../shared/layout/Card';
import { Grid } from '../../shared/lists/Grid';
import { Badge } from '../../shared/status/Chip';
import { Failure } from '../../shared/status/Failure';
import { Note } from '../../shared/status/Note';
import { TableEditor } from './TableEditor';

/**
 * One heading and one cell, both blank, so that a text that doesn't parse still gives the editor
 * boxes to type in.
 */
const EMPTY_TABLE: GfmTable = { header: [''], rows: [['']] };
const GONE = 'This table is no longer in the series.';

/**
 * In an English locale, 'Part 1' with 1200, 1850 and 'html' gives "Part 1 · characters 1,200–1,850
 * of the source · arrived as HTML". An empty `headerPath` takes its dot with it.
 */
function originOf({ headerPath, charStart, charEnd, sourceFormat }: DocumentTableListing): string {
  const span = `characters ${charStart.toLocaleString()}–${charEnd.toLocaleString()} of the source`;
  return `${headerPath && `${headerPath} · `}${span} · arrived as ${sourceFormat === 'html' ? 'HTML' : 'Markdown'}`;
}

/** A table of many columns scrolls sideways before it puts every word on a line of its own. */
const cellText = (text: string) => <div style={{ minWidth: `min(${text.length}ch, 9rem)` }}>{text}</div>;

export function TableCard({
  table,
  drafts,
  onChanged,
}: {
  table: DocumentTableListing;
  drafts: CardDraft<GfmTable>;
  onChanged(news: string): void;
}) {
  const { id, caption, resolved, edited } = table;
  // `ordinal` counts from 0, so the first table without a caption is "Table 1".
  const title = caption || `Table ${table.ordinal + 1}`;
  const body = useMemo(() => parseGfmTable(resolved), [resolved]);
  const draft = drafts.of(id);

  const save = useAction(async (body: GfmTable) => {
    // Throws before the draft is ended, so that what was typed outlives a failed save.
    if (!(await taleweft.ingestion.tables.saveBody(id, serializeGfmTable(body)))) throw new Error(GONE);
    drafts.end(id);
    onChanged(`Saved "${caption || table.documentTitle}". The original stays captured — you can revert it.`);
  }, 'Save');
  const revert = useAction(async () => {
    if (!(await taleweft.ingestion.tables.revert(id))) throw new Error(GONE);
    onChanged('Reverted to the table as it arrived.');
  }, 'Revert');

  const actions = draft ? (
    <>
      <Button small disabled={save.busy} onClick={() => drafts.end(id)}>
        Cancel
      </Button>
      {/* Its own key, or the focus would stay on it when it becomes "Revert". */}
      <Button key="save" small tone="primary" busy={save.busy && 'Saving…'} onClick={() => save.run(draft)}>
        Save
      </Button>
    </>
  ) : (
    <>
      <Button small onClick={() => drafts.begin(id, body ?? EMPTY_TABLE)}>
        Edit
      </Button>
      {edited && (
        <ArmedButton small tone="plain" question="Your changes are lost. Revert?" onConfirm={() => revert.run()}>
          Revert
        </ArmedButton>
      )}
    </>
  );

  // Editor, grid and raw text exclude one another; the raw text stands in where `resolved` doesn't
  // parse. The failure shown belongs to the buttons in view: that of Save while there is a draft,
  // that of Revert otherwise.
  return (
    <Card
      title={
        // The line above a table may be a whole paragraph of the story.
        <span title={title} className="line-clamp-3 font-serif">
          {title}
        </span>
      }
      actions={actions}
    >
      <Note>
        {originOf(table)} {edited && <Badge tone="info">edited</Badge>}
      </Note>
      <Failure sentence={draft ? save.failure : revert.failure} />
      {draft && <TableEditor value={draft} onChange={drafts.change} />}
      {!draft && body && <Grid label={title} head={body.header} rows={body.rows.map((row) => row.map(cellText))} />}
      {!draft && !body && <pre className="overflow-x-auto font-mono text-sm">{resolved}</pre>}
    </Card>
  );
}
