import { useEffect } from 'react';
import { GraphState } from '../components/dashboard/GraphState';
import { Manuscript } from '../components/dashboard/Manuscript';
import { FirstRunPath } from '../components/FirstRunPath';
import { SeriesPicker } from '../components/SeriesPicker';
import { Button } from '../components/shared/Button';
import { Weave } from '../components/Weave';
import { useSeriesDialogs } from '../stores/seriesDialogs';
import { useSeriesStore } from '../stores/seriesStore';

/** The page the window opens on: a welcome, or the front page of the open series. */
export function Dashboard() {
  const { activeSeries, loadSeries } = useSeriesStore();
  const showDialog = useSeriesDialogs(({ show }) => show);

  useEffect(() => {
    loadSeries().catch(() => undefined);
  }, [loadSeries]);

  const createSeries = (): void => showDialog({ kind: 'create' });
  if (!activeSeries) return <Welcome onCreate={createSeries} />;

  return (
    <div className="mx-auto max-w-[60rem] space-y-10 px-8 py-10">
      <header className="flex flex-wrap items-start justify-between gap-x-8 gap-y-4">
        <div className="min-w-0 grow basis-[20rem]">
          <h1 className="font-serif text-4xl font-semibold break-words text-text-strong">{activeSeries.name}</h1>
          <p className="mt-2 max-w-[38rem] font-serif text-lg text-muted">
            {activeSeries.description || 'A living story bible'}
          </p>
        </div>
        <div className="flex items-center gap-2">
          <Button
            tone="quiet"
            title="Edit the display name and book title"
            onClick={() => showDialog({ kind: 'edit' })}
          >
            Rename
          </Button>
          <SeriesPicker onCreateNew={createSeries} />
        </div>
      </header>
      <div className="@container">
        <div className="grid gap-x-12 gap-y-8 @3xl:grid-cols-[minmax(0,1fr)_14rem]">
          <aside className="space-y-8 @3xl:order-last">
            <GraphState />
            <FirstRunPath />
          </aside>
          <Manuscript />
        </div>
      </div>
    </div>
  );
}

function Welcome({ onCreate }: { onCreate(): void }) {
  // A story that could not be opened at the start leaves the others to go on with.
  const hasStories = useSeriesStore(({ series }) => series.length > 0);
  return (
    <section className="mx-auto flex min-h-full max-w-[38rem] flex-col justify-center gap-7 px-8 py-10">
      <Weave />
      <header>
        <h1 className="font-serif text-5xl font-semibold tracking-tight text-text-strong">Taleweft</h1>
        <p className="mt-2 font-serif text-xl text-muted italic">A living story bible</p>
      </header>
      <div className="space-y-4 text-lg">
        <h2 className="font-semibold text-text-strong">Welcome to Taleweft</h2>
        <p>
          Taleweft is a desk for long fiction. It keeps the books and chapters of a series together with everything that
          must hold true in them, and all of it stays yours, in a folder on this computer.
        </p>
        <p>
          {hasStories
            ? 'None of your stories is open. Choose the one to go on with.'
            : 'Nothing here yet. Start a story from scratch.'}
        </p>
        {hasStories ? (
          <SeriesPicker onCreateNew={onCreate} />
        ) : (
          <Button tone="primary" onClick={onCreate}>
            Create your first story
          </Button>
        )}
      </div>
      <FirstRunPath />
    </section>
  );
}
