import { useState } from 'react';
import { unwrapIpcMessage } from '../../../../shared/ai/runOutcome';
import type { PlaceFromRefInput } from '../../../../shared/types/map/places';
import type { LinkOutcome } from '../../../components/map/places/SceneLinkPanel';
import { useRequest } from '../../../hooks/useRequest';
import type { MapData } from '../useMapData';

/** A `reason` beside a success is a note on it. */
type LinkWrite = () => Promise<{ ok: boolean; reason?: string | null; mapChanged?: boolean }>;

const done = () => ({ ok: true });

/** The writes of the Scenes tab. They report there, and never in the page's notice. */
export function useSceneLinks(map: MapData, { isTabOpen }: { isTabOpen: boolean }) {
  const [linkBusy, setLinkBusy] = useState(false);
  const [linkError, setLinkError] = useState<string | null>(null);
  const [lastCreateResult, setLastCreateResult] = useState<LinkOutcome | null>(null);
  const [focusRef, setFocusRef] = useState<{ ref: string; nonce: number } | null>(null);
  // Or every return to the tab would go to those words again.
  if (focusRef && !isTabOpen) setFocusRef(null);
  const [tickedRefs, handleBatchSelection] = useState<string[]>([]);
  const batchCost = useRequest(
    async () => (tickedRefs.length > 0 ? taleweft.map.batchLinkCost(tickedRefs) : null),
    [tickedRefs],
  ).data;

  async function runLinkWrite(write: LinkWrite): Promise<void> {
    setLinkBusy(true);
    setLinkError(null);
    setLastCreateResult(null);
    try {
      const { ok, reason, mapChanged } = await write();
      setLinkError(reason || (ok ? null : 'The connection could not be saved.'));
      if (!ok) return;
      if (mapChanged) await map.readPlaces();
      // Whoever was stranded on the words is drawn from now on.
      await Promise.all([map.readAudit(), map.rereadMovement(), map.refreshPanels()]);
    } catch (problem) {
      setLinkError(unwrapIpcMessage(problem));
    } finally {
      setLinkBusy(false);
    }
  }

  function handleBatchAssign(refs: string[], placeName: string): void {
    void runLinkWrite(async () => {
      const batch = await taleweft.map.batchLink({ refs, placeName });
      setLastCreateResult({ ...batch, reason: null });
      const ok = batch.linked.length > 0;
      return { ok, reason: ok ? null : 'None of those sentences could be connected.', mapChanged: false };
    });
  }

  function handleCreatePlaceFromRef(input: PlaceFromRefInput): void {
    void runLinkWrite(async () => {
      const created = await taleweft.map.createPlaceFromRef(input);
      // Its reason is told once, as the runner's.
      setLastCreateResult({ ...created, reason: null });
      return { ok: created.ok, reason: created.reason, mapChanged: created.ok };
    });
  }

  return {
    linkBusy,
    linkError,
    lastCreateResult,
    batchCost,
    focusRef,
    /** Has the tab open the row of these words, also when it is asked for the same ones again. */
    goToWords(ref: string): void {
      setFocusRef((last) => (ref === '' ? null : { ref, nonce: (last?.nonce ?? 0) + 1 }));
      setLastCreateResult(null);
    },
    handleBatchSelection,
    handleBatchAssign,
    handleCreatePlaceFromRef,
    handleLink: (ref: string, placeName: string) => runLinkWrite(() => taleweft.map.linkLocation({ ref, placeName })),
    handleUnlink: (ref: string, placeName: string) =>
      runLinkWrite(() => taleweft.map.unlinkLocation({ ref, placeName })),
    handleDismiss: (ref: string) => runLinkWrite(() => taleweft.map.dismissRef(ref, '')),
    handleRestore: (ref: string) => runLinkWrite(() => taleweft.map.restoreRef(ref).then(done)),
  };
}

export type SceneLinks = ReturnType<typeof useSceneLinks>;
