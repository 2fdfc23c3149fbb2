import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { unwrapIpcMessage } from '../../../shared/ai/runOutcome';
import { recountBadge } from '../../components/layout/useNavCounts';

/** The drawing starts anew with each new list, so "none yet" is always the same one. */
const NONE: readonly never[] = [];

/** The newest answer, and a way to ask again that can be waited for. A failure is the caller's, and changes nothing. */
function useReading<Answer>(ask: () => Promise<Answer>): [Answer | null, () => Promise<void>] {
  const [answer, setAnswer] = useState<Answer | null>(null);
  const turns = useRef({ asked: 0, shown: 0 });
  async function read(): Promise<void> {
    const turn = ++turns.current.asked;
    const answered = await ask();
    if (turn < turns.current.shown) return;
    turns.current.shown = turn;
    setAnswer(answered);
  }
  return [answer, read];
}

/** What the panels beside the globe list. The globe can do without any of it. */
function usePanelData() {
  const [frames, readFrames] = useReading(() => taleweft.terrain.listFrames());
  const [linkRows, readLinkRows] = useReading(() => taleweft.map.linkCandidates());
  const [dismissedRefs, readDismissedRefs] = useReading(() => taleweft.map.listDismissedRefs());
  const [bibleOnly, readBibleOnly] = useReading(() => taleweft.frame.bibleOnlyLocations());
  const [scopeCounts, readScopeCounts] = useReading(() => taleweft.map.rederiveScope());
  const [pendingMerges, readPendingMerges] = useReading(() => taleweft.map.pendingMerges());
  const [leverage, readLeverage] = useReading(() => taleweft.map.leverage());
  const [explanations, readExplanations] = useReading(() => taleweft.map.explainPositions());
  const [duplicates, readDuplicates] = useReading(() => taleweft.map.duplicates());
  const [wasAsked, setAsked] = useState(false);

  async function refreshPanels(): Promise<void> {
    const lists = [readFrames, readLinkRows, readDismissedRefs, readBibleOnly, readScopeCounts, readPendingMerges];
    await Promise.allSettled([...lists, readLeverage, readExplanations, readDuplicates].map((read) => read()));
    setAsked(true);
  }

  return {
    frames: frames ?? NONE,
    linkRows: linkRows ?? (wasAsked ? NONE : null),
    dismissedRefs,
    bibleOnly: bibleOnly ?? NONE,
    scopeCounts,
    pendingMerges: pendingMerges ?? NONE,
    leverage: leverage ?? NONE,
    explanations,
    duplicates,
    refreshPanels,
  };
}

/** All that the page shows of the series, and the ways to read it again after a write. */
export function useMapData() {
  const [data, readPlaces] = useReading(() => taleweft.map.assemble());
  const [spatialAudit, readAudit] = useReading(() => taleweft.map.audit());
  const [movement, readMovement] = useReading(() => taleweft.movement.assemble());
  const panels = usePanelData();
  const [error, setError] = useState<string | null>(null);

  async function rereadModel(): Promise<void> {
    await Promise.all([readPlaces(), readAudit()]);
  }

  async function rereadMovement(): Promise<void> {
    recountBadge('unplacedCount');
    await readMovement();
  }

  /** Who can be drawn, and why a dot stands where it does, both hang on positions. Only the places are waited for. */
  async function rereadPositions(): Promise<void> {
    await rereadModel();
    void Promise.allSettled([rereadMovement(), panels.refreshPanels()]);
  }

  /** The main process answers one after the other: first what the globe draws. */
  async function load(): Promise<void> {
    setError(null);
    const model = rereadModel().catch((problem: unknown) => setError(unwrapIpcMessage(problem)));
    await Promise.allSettled([model, readMovement()]);
    await panels.refreshPanels();
  }
  const loadOnce = useEffectEvent(load);
  useEffect(() => void loadOnce(), []);

  return {
    ...panels,
    data,
    places: data?.places ?? NONE,
    relations: data?.relations ?? NONE,
    spatialAudit,
    movement,
    unplaced: movement?.unplaced ?? NONE,
    error,
    load,
    readPlaces,
    readAudit,
    rereadModel,
    rereadMovement,
    rereadPositions,
  };
}

export type MapData = ReturnType<typeof useMapData>;
