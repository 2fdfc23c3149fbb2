import { lazy, type ReactNode, Suspense, useEffect, useLayoutEffect, useState } from 'react';
import { createHashRouter, RouterProvider, useLocation, useNavigate } from 'react-router';
import { RESTART_NEEDED } from '../shared/app/restart';
import { SAVED_ELSEWHERE_CHANNEL, savedElsewhereNotice } from '../shared/app/savedElsewhere';
import { ActivityIndicator } from './components/layout/ActivityIndicator';
import { Header } from './components/layout/Header';
import { Sidebar } from './components/layout/Sidebar';
import { StatusBar } from './components/layout/StatusBar';
import { SeriesDialogs } from './components/series/SeriesDialogs';
import { NoticeDialog } from './components/shared/dialogs/NoticeDialog';
import { UnsavedTypingDialog } from './components/shared/dialogs/UnsavedTypingDialog';
import { PageColumn } from './components/shared/layout/Page';
import { ErrorBoundary } from './components/shared/status/ErrorBoundary';
import { Failure } from './components/shared/status/Failure';
import { useKeptFocus } from './hooks/useKeptFocus';
import { Dashboard } from './pages/Dashboard';
import { NoSeriesYet } from './pages/NoSeriesYet';
import { useProductionStore } from './stores/productionStore';
import { resetAllSeriesScopedStores } from './stores/seriesScope';
import { useSeriesStore } from './stores/seriesStore';

/** Every start shows the dashboard alone, so the script of all other pages is read once that stands. */
const loadOtherPages = () => import('./pages/OtherPages');
const OtherPages = lazy(() =>
  loadOtherPages().then(
    ({ OtherPages }) => ({ default: OtherPages }),
    // The browser remembers a script that it didn't get, so trying again is of no use.
    () => ({ default: PagesMissing }),
  ),
);

const PagesMissing = () => (
  <PageColumn>
    <Failure sentence={RESTART_NEEDED} />
  </PageColumn>
);

const SERIES_OPTIONAL_ROUTES = ['/', '/settings'];
const isSeriesOptionalRoute = (pathname: string): boolean => SERIES_OPTIONAL_ROUTES.includes(pathname);

/** One route for all: a step that would lose typing can then be held back. */
const router = createHashRouter([{ path: '*', Component: AppContent }]);

export const App = () => <RouterProvider router={router} />;

function AppContent() {
  const openSeriesId = useSeriesStore(({ activeSeries }) => activeSeries?.id);
  const isSwitching = useSeriesStore(({ loading }) => loading);
  const { pathname } = useLocation();
  const place = `${openSeriesId} ${pathname}`;
  const savedElsewhere = useSavedElsewhere();
  const frame = useKeptFocus();
  useReadyNavigation();
  useOtherPages();

  return (
    <div ref={frame} className="flex h-dvh">
      <ErrorBoundary
        name="The navigation"
        resetKey={place}
        frame={(sentence) => <div className="w-64 p-3">{sentence}</div>}
      >
        <Sidebar />
      </ErrorBoundary>
      <div className="flex min-w-0 grow flex-col">
        <ErrorBoundary name="The chapter chooser" resetKey={place}>
          <Header />
        </ErrorBoundary>
        {/* A change of series, begun on the dashboard, takes every page along: nobody begins to write on one of them. */}
        <main
          inert={isSwitching && pathname !== '/'}
          tabIndex={-1}
          className="min-h-0 grow overflow-y-auto outline-none"
        >
          <TopOfPage key={pathname} />
          <ErrorBoundary name="This page" resetKey={place} frame={(sentence) => <PageColumn>{sentence}</PageColumn>}>
            <SeriesGuardedRoutes key={openSeriesId ?? 'no-series'}>
              <Suspense>{pathname === '/' ? <Dashboard /> : <OtherPages />}</Suspense>
            </SeriesGuardedRoutes>
          </ErrorBoundary>
        </main>
        <ErrorBoundary name="The background tasks" resetKey={place}>
          <ActivityIndicator />
        </ErrorBoundary>
        <ErrorBoundary name="The status bar" resetKey={place}>
          <StatusBar />
        </ErrorBoundary>
      </div>
      <SeriesDialogs />
      <NoticeDialog
        open={savedElsewhere.name !== ''}
        onClose={savedElsewhere.dismiss}
        {...savedElsewhereNotice(savedElsewhere.name)}
      />
      <UnsavedTypingDialog />
    </div>
  );
}

/** A page would open as far down as the last one was scrolled. It stands first, so that the page itself may then scroll. */
function TopOfPage() {
  useLayoutEffect(() => {
    document.querySelector('main')?.scrollTo(0, 0);
  }, []);
  return null;
}

/** Its key is the open series: every page below begins anew when that changes, and none can write into the next one. */
function SeriesGuardedRoutes({ children }: { children: ReactNode }) {
  const { activeSeries, seriesLoaded } = useSeriesStore();
  const { pathname } = useLocation();
  if (!seriesLoaded) return null;
  return activeSeries || isSeriesOptionalRoute(pathname) ? children : <NoSeriesYet />;
}

/** Begins before the first drawing, or a switch that falls into that would be missed. */
export function followSeriesSwitches(): void {
  taleweft.on('series:switched', () => {
    resetAllSeriesScopedStores();
    // The keys of an address name things of the series that was left.
    const { pathname, search } = router.state.location;
    if (search) void router.navigate(pathname, { replace: true });
    // A series that can't be read leaves the page as it is; every page tells of its own failures.
    useSeriesStore.getState().loadActiveSeries().catch(console.error);
    void useProductionStore.getState().loadBooks();
  });
}

function useSavedElsewhere(): { name: string; dismiss(): void } {
  const [name, setName] = useState('');
  useEffect(() => taleweft.on(SAVED_ELSEWHERE_CHANNEL, (series) => series && setName(series)), []);
  return { name, dismiss: () => setName('') };
}

/** Follows a click on the notification of a task that has ended. */
function useReadyNavigation(): void {
  const navigate = useNavigate();
  useEffect(
    () =>
      taleweft.on('ready:navigate', (route) => {
        if (route.startsWith('/')) void navigate(route);
      }),
    [navigate],
  );
}

/** Nobody waits for a page that she goes to. One that fails to load says so when it is visited. */
function useOtherPages(): void {
  const isLoaded = useSeriesStore(({ seriesLoaded }) => seriesLoaded);
  useEffect(() => {
    if (isLoaded) requestIdleCallback(() => void loadOtherPages().catch(console.error));
  }, [isLoaded]);
}
