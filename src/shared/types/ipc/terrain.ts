/*
 * Types the calls that bring outside terrain onto a frame, each entry pairing a channel name with
 * its call's signature. Control points go into the preview, the commit and both take-back calls,
 * and the last three also accept alignments. `terrain:proposeAlignments` may answer with partial
 * alignments or a cancellation, so a caller has to narrow its answer before passing a plain list
 * on.
 */
import type { ControlPoint } from '../../map/terrain/terrainRegistration';
import type { AlignmentProposal } from '../ai/lanes';
import type { FrameKind, MapFrame } from '../map/map';
import type {
  ContainmentSeedSummary,
  LoadedSources,
  PartialAlignments,
  TerrainImportPreview,
  TerrainImportSummary,
  TerrainTakenBack,
} from '../map/terrain';
import { channel } from './channel';
import type { Cancelled } from './series';

/**
 * `{ name, frameKind: 'town' }` is a complete input. A root coordinate may be left out here, but
 * `MapFrame` knows only a number or null.
 */
type NewFrame = { name: string; frameKind: FrameKind; rootLat?: number | null; rootLon?: number | null };

/** Bringing a map that was made elsewhere onto a frame. */
export const TERRAIN_CHANNELS = {
  'terrain:listFrames': channel<() => MapFrame[]>()(),
  'terrain:createFrame': channel<(input: NewFrame) => MapFrame | null>()(),
  'terrain:loadSources': channel<() => LoadedSources | null>()(),
  'terrain:clearSources': channel<() => void>()(),
  'terrain:setExcludedLayers': channel<(layers: string[]) => void>()(),
  'terrain:preview': channel<(frameId: string, controlPoints: ControlPoint[]) => TerrainImportPreview>()(),
  'terrain:proposeAlignments': channel<(names: string[]) => AlignmentProposal[] | PartialAlignments | Cancelled>()(),
  'terrain:commit':
    channel<
      (frameId: string, controlPoints: ControlPoint[], alignments?: AlignmentProposal[]) => TerrainImportSummary
    >()(),
  /** What `takeBack` would answer now. */
  'terrain:previewTakeBack':
    channel<(frameId: string, controlPoints: ControlPoint[], alignments?: AlignmentProposal[]) => TerrainTakenBack>()(),
  'terrain:takeBack': channel<
    (frameId: string, controlPoints: ControlPoint[], alignments?: AlignmentProposal[]) => TerrainTakenBack
  >()({ write: 'series' }),
  'terrain:seedContainment': channel<(frameId: string) => ContainmentSeedSummary>()(),
};
