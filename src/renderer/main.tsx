import { createRoot } from 'react-dom/client';
import type { Appearance } from '../shared/types/ipc/settings';
import { App } from './App';
import { applyPanelWidths, applyTextScale } from './appearance';
import { keepClicksAfterDrags } from './clickAfterDrag';
import { followGhostwriter } from './components/writing/chat/followGhostwriter';
import './page.css';
import { useWritingStore } from './stores/writingStore';
import { applyTheme } from './theme';

/** The author's own look is in force before anything is drawn; what can't be had takes its default. */
async function boot(): Promise<void> {
  // The main process says this once, as soon as the page is loaded.
  taleweft.on('neo4j:stateChanged', useWritingStore.getState().setNeo4jState);
  followGhostwriter();
  keepClicksAfterDrags();
  const look: Partial<Appearance> = await taleweft.appearance.get().catch(() => ({}));
  applyTextScale(look.textScale);
  applyTheme(look.theme);
  applyPanelWidths(look.panelWidths ?? {});
  const root = document.getElementById('root');
  if (root) createRoot(root).render(<App />);
}

void boot();
