import { useState } from 'react';
import type { LexiconDraft } from '../../shared/records/lexiconWords';
import type { RecordChanges } from '../../shared/records/listChange';
import { TermCard } from '../components/records/lexicon/TermCard';
import { Page } from '../components/shared/layout/Page';
import { VirtualList } from '../components/shared/lists/VirtualList';
import { Loaded } from '../components/shared/status/Loaded';
import { PageNews } from '../components/shared/status/PageNews';
import { useCardDraft } from '../hooks/useCardDraft';
import { useRequest } from '../hooks/useRequest';

export function LexiconPage() {
  const terms = useRequest(() => taleweft.lexicon.list(), []);
  const drafts = useCardDraft<RecordChanges<LexiconDraft>>();
  const [historyOf, setHistoryOf] = useState<string | null>(null);
  const [news, setNews] = useState<string | null>(null);

  function changed(sentence: string): void {
    setNews(sentence);
    terms.reload();
  }

  return (
    <Page
      title="Lexicon"
      purpose="The words your book uses in a way a dictionary does not — the ones it invents, and the ordinary ones it bends to its own meaning. Found by re-reading your own material; edit anything here."
    >
      <PageNews news={news} />
      <Loaded
        request={terms}
        loadingWords="Loading the lexicon…"
        failurePrefix="Could not read the lexicon: "
        empty="No terms yet. Re-import or re-extract a source and the words your book coins — or bends — will be collected here."
      >
        {(rows) => (
          <VirtualList
            label="Terms"
            look="cards"
            rows={rows}
            rowKey={({ name }) => name}
            renderRow={(term) => (
              <TermCard
                term={term}
                drafts={drafts}
                showsHistory={historyOf === term.name}
                onShowHistory={(shows) => setHistoryOf(shows ? term.name : null)}
                onChanged={changed}
              />
            )}
          />
        )}
      </Loaded>
    </Page>
  );
}
