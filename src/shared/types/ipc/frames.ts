import type {
  BibleOnlyLocation,
  ChildAnchorPreview,
  ChildAnchorSummary,
  CountryBasemapEntry,
  CountryBasemapSummary,
  FrameAssembly,
  FrameMove,
  GlobePlacingResult,
  GlobeRegistrationPreview,
  GlobeRegistrationSummary,
  MarineBasemapEntry,
  MarineBasemapSummary,
  PlacingItem,
  PlacingResult,
} from '../map/frames';
import type {
  AttributedSource,
  GazetteerImportOutcome,
  GazetteerImportRequest,
  GazetteerLookup,
} from '../map/gazetteer';
import type { FrameDeleteSummary, FrameKind, FrameReparentSummary, MapFrame, MapPlace } from '../map/map';
import { channel } from './channel';

type NewChildFrame = Pick<MapFrame, 'name' | 'frameKind' | 'anchorTx' | 'anchorTy'> & { parentFrameId: string };
type Reparenting = { frameId: string; newParentFrameId: string | null };
type ManualAnchor = Pick<MapFrame, 'anchorScale' | 'anchorRotationDeg'> & { frameId: string };
type LocationAtPoint = { name: string; lat: number; lon: number };

/** Local maps, their way onto the globe, and the real world's outlines and place names. */
export const FRAME_CHANNELS = {
  'frame:list': channel<() => MapFrame[]>()(),
  'frame:assemble': channel<(frameId: string) => FrameAssembly>()(),
  'frame:createChild': channel<(input: NewChildFrame) => MapFrame>()(),
  'frame:reparent': channel<(request: Reparenting) => FrameReparentSummary>()(),
  'frame:countPlacesOnDelete': channel<(frameId: string) => { deleted: number; released: number }>()(),
  'frame:delete': channel<(frameId: string) => FrameDeleteSummary>()(),
  'map:setFrameKind': channel<(input: { id: string; frameKind: FrameKind }) => MapFrame | null>()(),

  'frame:framelessPlaces': channel<(frameId?: string | null) => MapPlace[]>()(),
  'frame:bibleOnlyLocations': channel<() => BibleOnlyLocation[]>()(),
  'frame:movePlace': channel<(input: FrameMove) => MapPlace | null>()(),
  'frame:placeMany': channel<(input: { frameId: string; items: PlacingItem[] }) => PlacingResult>()({
    write: 'series',
  }),
  'map:placeBibleLocation': channel<(input: LocationAtPoint) => GlobePlacingResult>()({ write: 'series' }),

  'frame:previewGlobeRegistration': channel<(frameId: string) => GlobeRegistrationPreview>()(),
  'frame:applyGlobeRegistration': channel<(frameId: string) => GlobeRegistrationSummary>()(),
  'frame:previewChildAnchor': channel<(frameId: string) => ChildAnchorPreview>()(),
  'frame:applyChildAnchor': channel<(frameId: string) => ChildAnchorSummary>()(),
  'frame:setChildAnchor': channel<(input: ManualAnchor) => ChildAnchorSummary>()(),

  'basemap:listCountries': channel<() => CountryBasemapEntry[]>()(),
  'basemap:listMarine': channel<() => MarineBasemapEntry[]>()(),
  'basemap:createCountry': channel<(code: string) => CountryBasemapSummary>()(),
  'basemap:createMarine': channel<(id: string) => MarineBasemapSummary>()(),

  'gazetteer:listSources': channel<() => AttributedSource[]>()(),
  'gazetteer:count': channel<() => number>()({ page: 'gazetteer.countEntries' }),
  'gazetteer:lookup': channel<(name: string) => GazetteerLookup>()(),
  'gazetteer:pickFile': channel<() => string | null>()(),
  'gazetteer:import': channel<(request: GazetteerImportRequest) => GazetteerImportOutcome>()(),
  'gazetteer:deleteSource': channel<(sourceId: string) => void>()(),
};
