import { createRoot } from 'react-dom/client';
import type { Appearance } from '../shared/types/ipc/settings';
import { App, followSeriesSwitches } from './App';
import { applyPanelWidths, applyTextScale } from './appearance';
import { keepClicksAfterDrags } from './clickAfterDrag';
import { followGhostwriter } from './components/writing/chat/followGhostwriter';
import { keepDoubleClicksInPlace } from './doubleClicks';
import './page.css';
import { useSeriesStore } from './stores/seriesStore';
import { useWritingStore } from './stores/writingStore';
import { applyTheme } from './theme';

/** The author's own look is in force before anything is drawn; what can't be had takes its default. */
async function boot(): Promise<void> {
  // The main process says this once, as soon as the page is loaded.
  taleweft.on('neo4j:stateChanged', useWritingStore.getState().setNeo4jState);
  followGhostwriter();
  followSeriesSwitches();
  keepClicksAfterDrags();
  keepDoubleClicksInPlace();
  const [look] = await Promise.all([
    taleweft.appearance.get().catch((): Partial<Appearance> => ({})),
    // The first drawing shows her story already.
    useSeriesStore.getState().loadActiveSeries().catch(console.error),
  ]);
  applyTextScale(look.textScale);
  applyTheme(look.theme);
  applyPanelWidths(look.panelWidths ?? {});
  const root = document.getElementById('root');
  if (root) createRoot(root).render(<App />);
}

void boot();
