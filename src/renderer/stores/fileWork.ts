import { create } from 'zustand';
import { unwrapIpcMessage } from '../../shared/ai/runOutcome';
import type { MaintenanceResult } from '../../shared/types/upkeep/storage';

interface FileWork {
  /** The names of the stories whose files are being rewritten. Whatever reads one of them waits for that. */
  stories: readonly string[];
  /** What became of the last work on a story, by its id: she may have left the page that asked for it. */
  outcomes: Readonly<Record<string, MaintenanceResult | { failure: string } | null>>;
}

export const useFileWork = create<FileWork>(() => ({ stories: [], outcomes: {} }));

export async function workOnFile(
  { seriesId, name }: { seriesId: string; name: string },
  work: (seriesId: string) => Promise<MaintenanceResult>,
): Promise<void> {
  const note = (outcome: FileWork['outcomes'][string]) =>
    useFileWork.setState(({ outcomes }) => ({ outcomes: { ...outcomes, [seriesId]: outcome } }));
  note(null);
  useFileWork.setState(({ stories }) => ({ stories: [...stories, name] }));
  try {
    note(await work(seriesId));
  } catch (problem) {
    note({ failure: unwrapIpcMessage(problem) || 'That did not work.' });
  } finally {
    useFileWork.setState(({ stories }) => ({ stories: stories.toSpliced(stories.indexOf(name), 1) }));
  }
}
