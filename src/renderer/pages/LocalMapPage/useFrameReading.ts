import { useEffect, useMemo, useState } from 'react';
import { readStory } from '../../components/map/playback/storyReading';

const READERS = {
  data: (frameId: string) => taleweft.frame.assemble(frameId),
  audit: (frameId: string) => taleweft.frame.audit(frameId),
  attention: (frameId: string) => taleweft.frame.placesNeedingAttention(frameId),
  async joinable(frameId: string) {
    const framelessPlaces = await taleweft.frame.framelessPlaces(frameId);
    return { framelessPlaces, bibleOnly: await taleweft.frame.bibleOnlyLocations() };
  },
  async played(frameId: string) {
    const [movement, story] = await Promise.all([taleweft.frame.assembleMovement(frameId), readStory()]);
    return { movement, story };
  },
};

type Part = keyof typeof READERS;
type Parts = { [Name in Part]: Awaited<ReturnType<(typeof READERS)[Name]>> | null };

const UNREAD: Parts = { data: null, audit: null, attention: null, joinable: null, played: null };
/** In the order in which they are read again after a write. */
const BESIDE_THE_MAP: Part[] = ['audit', 'joinable', 'attention', 'played'];

/** Everything that the page shows of the open frame. An answer that comes after a newer one, or for a frame that was left, is dropped. */
export function useFrameReading(frameId: string | null, showFailure: (problem: unknown) => void) {
  const visit = useMemo(() => ({ frameId, isOver: false, asked: 0, shown: new Map<Part, number>() }), [frameId]);
  const [reading, setReading] = useState({ visit, parts: UNREAD });

  async function read(part: Part): Promise<void> {
    if (frameId === null || visit.isOver) return;
    visit.asked += 1;
    const turn = visit.asked;
    try {
      const answer = await READERS[part](frameId);
      if (visit.isOver || turn < (visit.shown.get(part) ?? 0)) return;
      visit.shown.set(part, turn);
      setReading((last) => ({ visit, parts: { ...(last.visit === visit ? last.parts : UNREAD), [part]: answer } }));
    } catch (problem) {
      if (!visit.isOver) throw problem;
    }
  }
  const readOrTell = (part: Part): Promise<void> => read(part).catch(showFailure);
  async function readBesideTheMap(): Promise<void> {
    for (const part of BESIDE_THE_MAP) await readOrTell(part);
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each visit
  useEffect(() => {
    visit.isOver = false;
    // The map first: asked for together, it would wait until the whole story's movement is worked out.
    void readOrTell('data').then(() => Promise.all(BESIDE_THE_MAP.map(readOrTell)));
    return () => {
      visit.isOver = true;
    };
  }, [visit]);

  return {
    ...(reading.visit === visit ? reading.parts : UNREAD),
    /**
     * After a write, and after one that failed: only new places take a dragged marker back. It ends when the map is
     * drawn again, and answers whether it is; the rest follows. Failures go to the error line.
     */
    refresh(): Promise<boolean> {
      const drawing = read('data');
      // The main process works on the audit while the page is still drawing.
      void readBesideTheMap();
      return drawing.then(
        () => !visit.isOver,
        (problem) => {
          showFailure(problem);
          return false;
        },
      );
    },
    /** After a write to the story, which moves no place. */
    rereadMap: () => Promise.all([read('played'), read('audit'), read('attention')]),
  };
}

export type FrameReading = ReturnType<typeof useFrameReading>;
