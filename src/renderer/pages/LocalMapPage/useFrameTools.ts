import { useState } from 'react';
import {
  basemapSentence,
  deletionSentence,
  type FrameContents,
  reparentSentence,
} from '../../../shared/map/frames/frameWords';
import type { BasemapSummary } from '../../../shared/types/map/frames';
import type { FrameKind, MapFrame, MapPlace } from '../../../shared/types/map/map';
import type { VesselPromotionReport } from '../../../shared/types/map/mapProposals';
import { heardWhenDone } from '../../components/shared/status/say';
import type { FrameReading } from './useFrameReading';
import type { OpenFrame } from './useOpenFrame';

/** The kind of a map that is nested in one of this kind. */
export const CHILD_KIND: Record<FrameKind, FrameKind | null> = {
  region: 'town',
  town: 'battlemap',
  vessel: 'battlemap',
  battlemap: null,
  group: null,
  wardrobe: null,
};

/** Makes, moves and deletes frames. Its note stays when another frame opens: that is what most of them end in. */
export function useFrameTools(open: OpenFrame, { data, refresh }: FrameReading) {
  const { frames, frameId, loadFrames, openFrame, showFailure } = open;
  const [frameNote, setFrameNote] = useState<string | null>(null);
  const [deleteArmed, setDeleteArmed] = useState<(FrameContents & Pick<MapFrame, 'id' | 'name'>) | null>(null);
  const [pickerOpen, setPickerOpen] = useState(false);
  const [reparentOpen, setReparentOpen] = useState(false);

  /** Its failure goes to the error line. */
  const tool =
    <Args extends unknown[]>(act: (...args: Args) => Promise<void>) =>
    (...args: Args): void =>
      void heardWhenDone(() => act(...args)).catch(showFailure);

  /** Opening the frame that is open would read nothing. */
  async function show(id?: string | null): Promise<void> {
    const list = await loadFrames();
    if (id && id !== frameId && list.some((frame) => frame.id === id)) openFrame(id);
    else await refresh();
  }

  async function handleBasemapBuilt(summary: BasemapSummary): Promise<void> {
    setFrameNote(basemapSentence(summary));
    setPickerOpen(false);
    await show(summary.frameId);
  }

  async function handleCreateChild({ name: placeName, frameX, frameY }: MapPlace, name: string): Promise<void> {
    const frameKind = data && CHILD_KIND[data.frame.frameKind];
    if (!data || !frameKind || frameX === null || frameY === null) return;
    const anchor = { parentFrameId: data.frame.id, anchorTx: frameX, anchorTy: frameY };
    await taleweft.frame.createChild({ ...anchor, name: name.trim() || placeName, frameKind });
    await show();
  }

  async function handleArmDelete({ id, name }: MapFrame): Promise<void> {
    const [{ places, terrainFeatures, children }, { deleted, released }, waypoints] = await Promise.all([
      taleweft.frame.assemble(id),
      taleweft.frame.countPlacesOnDelete(id),
      taleweft.map.vesselWaypoints(id).catch(() => []),
    ]);
    setFrameNote(null);
    setDeleteArmed({
      id,
      name,
      handPositioned: places.filter(({ framePositionSource }) => framePositionSource === 'manual').length,
      released,
      deleted,
      features: terrainFeatures.length,
      children: children.length,
      waypoints: waypoints.length,
    });
  }

  async function handleDeleteFrame(id: string): Promise<void> {
    setDeleteArmed(null);
    const summary = await taleweft.frame.delete(id);
    setFrameNote(deletionSentence(summary));
    if (!summary.deleted) return setReparentOpen(summary.childFramesFound > 0);
    const [first] = await loadFrames();
    if (first) openFrame(first.id);
    else open.closeFrame();
  }

  async function handleReparent(childId: string, newParentFrameId: string | null): Promise<boolean> {
    const summary = await taleweft.frame.reparent({ frameId: childId, newParentFrameId });
    setFrameNote(reparentSentence(summary, (id) => frames?.find((frame) => frame.id === id)?.name ?? id));
    if (!summary.reparented) return false;
    setReparentOpen(false);
    await show();
    return true;
  }

  return {
    frameNote,
    clearFrameNote: () => setFrameNote(null),
    pickerOpen,
    setPickerOpen,
    reparentOpen,
    setReparentOpen,
    deleteArmed,
    cancelDelete: () => setDeleteArmed(null),
    handleBasemapBuilt: tool(handleBasemapBuilt),
    handleCreateChild: tool(handleCreateChild),
    handleArmDelete: tool(handleArmDelete),
    handleDeleteFrame: tool(handleDeleteFrame),
    handleReparent,
    handleSetFrameKind: tool(async (id: string, frameKind: FrameKind) => {
      await taleweft.map.setFrameKind({ id, frameKind });
      await show();
    }),
    handleVesselsPromoted: tool(({ promoted }: VesselPromotionReport) =>
      show(promoted.find((vessel) => vessel.ok && vessel.frameId)?.frameId),
    ),
  };
}

export type FrameTools = ReturnType<typeof useFrameTools>;
