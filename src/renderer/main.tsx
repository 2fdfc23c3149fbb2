import { createRoot } from 'react-dom/client';
import { App } from './App';
import { applyPanelWidths, applyTextScale } from './appearance';
import './page.css';
import { useWritingStore } from './stores/writingStore';
import { applyTheme } from './theme';

/** The author's own look is in force before anything is drawn; whatever can't be had keeps its default. */
async function boot(): Promise<void> {
  // The main process says this once, as soon as the page is loaded.
  taleweft.on('neo4j:stateChanged', useWritingStore.getState().setNeo4jState);
  try {
    const { textScale, theme, panelWidths } = await taleweft.appearance.get();
    applyTextScale(textScale);
    applyTheme(theme);
    applyPanelWidths(panelWidths);
  } catch (failure) {
    console.error(failure);
  }
  const root = document.getElementById('root');
  if (root) createRoot(root).render(<App />);
}

void boot();
