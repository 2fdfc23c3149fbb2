import { type ReactNode, useEffect, useState } from 'react';
import { createHashRouter, Route, RouterProvider, Routes, useLocation, useNavigate } from 'react-router';
import { SAVED_ELSEWHERE_CHANNEL, savedElsewhereNotice } from '../shared/app/savedElsewhere';
import { NAV_ENTRIES } from '../shared/types/navChrome';
import { ActivityIndicator } from './components/layout/ActivityIndicator';
import { Header } from './components/layout/Header';
import { Sidebar } from './components/layout/Sidebar';
import { StatusBar } from './components/layout/StatusBar';
import { SeriesDialogs } from './components/SeriesDialogs';
import { NoticeDialog } from './components/shared/NoticeDialog';
import { useKeptFocus } from './hooks/useKeptFocus';
import { ArrangementsPage } from './pages/ArrangementsPage';
import { ChapterPage } from './pages/ChapterPage';
import { Dashboard } from './pages/Dashboard';
import { NoSeriesYet } from './pages/NoSeriesYet';
import { NotBuiltYet } from './pages/NotBuiltYet';
import { SettingsPage } from './pages/SettingsPage';
import { useProductionStore } from './stores/productionStore';
import { resetAllSeriesScopedStores } from './stores/seriesScope';
import { useSeriesStore } from './stores/seriesStore';

const SERIES_OPTIONAL_ROUTES = ['/', '/settings'];
const isSeriesOptionalRoute = (pathname: string): boolean => SERIES_OPTIONAL_ROUTES.includes(pathname);

/** One route for all: a page can then hold back a step that would lose typing. */
const router = createHashRouter([{ path: '*', Component: AppContent }]);

export const App = () => <RouterProvider router={router} />;

function AppContent() {
  const openSeriesId = useSeriesStore(({ activeSeries }) => activeSeries?.id);
  const isSwitching = useSeriesStore(({ loading }) => loading);
  const { pathname } = useLocation();
  const savedElsewhere = useSavedElsewhere();
  const frame = useKeptFocus();
  useSeriesSwitches();
  useReadyNavigation();

  return (
    <div ref={frame} className="flex h-dvh">
      <Sidebar />
      <div className="flex min-w-0 grow flex-col">
        <Header />
        {/* A change of series, begun on the dashboard, takes every page along: nobody begins to write on one of them. */}
        <main
          inert={isSwitching && pathname !== '/'}
          tabIndex={-1}
          className="min-h-0 grow overflow-y-auto outline-none"
        >
          <SeriesGuardedRoutes key={openSeriesId ?? 'no-series'}>
            <Routes>
              <Route path="/" element={<Dashboard />} />
              <Route path="/chapter/:chapterId" element={<ChapterPage />} />
              <Route path="/arrangements" element={<ArrangementsPage />} />
              <Route path="/settings" element={<SettingsPage />} />
              {/* For the pages still to come: of two routes that fit, the first one is shown. */}
              {NAV_ENTRIES.map(({ route, label }) => (
                <Route key={route} path={route} element={<NotBuiltYet page={label} />} />
              ))}
            </Routes>
          </SeriesGuardedRoutes>
        </main>
        <StatusBar />
      </div>
      <ActivityIndicator />
      <SeriesDialogs />
      <NoticeDialog
        open={savedElsewhere.name !== ''}
        onClose={savedElsewhere.dismiss}
        {...savedElsewhereNotice(savedElsewhere.name)}
      />
    </div>
  );
}

/** Its key is the open series: every page below begins anew when that changes, and none can write into the next one. */
function SeriesGuardedRoutes({ children }: { children: ReactNode }) {
  const { activeSeries, seriesLoaded } = useSeriesStore();
  const { pathname } = useLocation();
  if (!seriesLoaded) return null;
  return activeSeries || isSeriesOptionalRoute(pathname) ? children : <NoSeriesYet />;
}

function useSeriesSwitches(): void {
  useEffect(() => {
    // A series that can't be read leaves the page as it is; every page tells of its own failures.
    const loadActiveSeries = () => useSeriesStore.getState().loadActiveSeries().catch(console.error);
    void loadActiveSeries();
    return taleweft.on('series:switched', () => {
      resetAllSeriesScopedStores();
      void loadActiveSeries();
      void useProductionStore.getState().loadBooks();
    });
  }, []);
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
