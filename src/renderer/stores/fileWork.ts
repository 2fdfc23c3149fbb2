import { create } from 'zustand';

/** The stories whose files are being rewritten. Whatever reads one of them waits for that. */
export const useFileWork = create<{ stories: readonly string[] }>(() => ({ stories: [] }));

export async function duringFileWork<T>(story: string, work: () => Promise<T>): Promise<T> {
  useFileWork.setState(({ stories }) => ({ stories: [...stories, story] }));
  try {
    return await work();
  } finally {
    useFileWork.setState(({ stories }) => ({ stories: stories.toSpliced(stories.indexOf(story), 1) }));
  }
}
