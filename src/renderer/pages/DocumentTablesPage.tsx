import { useMemo, useState } from 'react';
import { groupBy } from '../../shared/common/groupBy';
import type { GfmTable } from '../../shared/ingestion/gfmTable';
import type { DocumentTableListing } from '../../shared/types/ingestion/documentTable';
import { TableCard } from '../components/ingestion/tables/TableCard';
import { Page } from '../components/shared/layout/Page';
import { VirtualList } from '../components/shared/lists/VirtualList';
import { Loaded } from '../components/shared/status/Loaded';
import { Code, Note } from '../components/shared/status/Note';
import { PageNews } from '../components/shared/status/PageNews';
import { useCardDraft } from '../hooks/useCardDraft';
import { useRequest } from '../hooks/useRequest';

export function DocumentTablesPage() {
  const tables = useRequest(() => taleweft.ingestion.tables.list(), []);
  const drafts = useCardDraft<GfmTable>();
  const [news, setNews] = useState<string | null>(null);
  // The tables of two documents with one title arrive mixed.
  const rows = useMemo(
    () => [...groupBy(tables.data ?? [], ({ documentId }) => documentId).values()].flat(),
    [tables.data],
  );

  function changed(sentence: string): void {
    setNews(sentence);
    tables.reload();
  }

  return (
    <Page
      title="Tables"
      purpose="Tables found in your imported sources, kept as tables. Editing one changes your copy — the version that arrived is always kept, so nothing you import can be lost by editing it."
    >
      <PageNews news={news} />
      <Loaded
        request={tables}
        loadingWords="Loading tables…"
        failurePrefix="Could not read the captured tables: "
        empty="No tables yet. Import a source that contains one — a Markdown file with a pipe table, or an HTML export whose answers contain tables — and they will appear here."
      >
        {() => (
          <VirtualList
            label="Tables"
            look="cards"
            rows={rows}
            rowKey={({ id }) => id}
            renderRow={(table, at) => (
              <>
                {rows[at - 1]?.documentId !== table.documentId && <DocumentHeading {...table} />}
                <TableCard table={table} drafts={drafts} onChanged={changed} />
              </>
            )}
          />
        )}
      </Loaded>
    </Page>
  );
}

const DocumentHeading = ({ documentTitle, documentSourcePath }: DocumentTableListing) => (
  <div className="py-3">
    <h2 className="font-serif text-xl font-semibold wrap-anywhere text-text-strong">{documentTitle}</h2>
    {documentSourcePath && (
      <Note>
        <Code>{documentSourcePath}</Code>
      </Note>
    )}
  </div>
);
