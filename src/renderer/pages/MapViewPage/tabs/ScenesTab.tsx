/*
 * Hands the scene links of the map, and the writes that change them, to the panel that lists them.
 */
import { SceneLinkPanel } from '../../../components/map/places/SceneLinkPanel';
import type { Jobs } from '../useGlobePage';

/**
 * `rows` is null until the first round of panel reads has ended. Context and cost are asked of the
 * main process directly, and the cost of one row is that of a batch of one.
 */
export const ScenesTab = ({ map, view, links }: Jobs<'map' | 'view' | 'links'>) => (
  <SceneLinkPanel
    rows={map.linkRows}
    dismissed={map.dismissedRefs}
    places={map.places}
    frames={map.frames}
    editing={view.editing}
    busy={links.linkBusy}
    error={links.linkError}
    batchCost={links.batchCost}
    lastResult={links.lastCreateResult}
    focusRef={links.focusRef}
    onLink={links.handleLink}
    onUnlink={links.handleUnlink}
    onDismiss={links.handleDismiss}
    onRestore={links.handleRestore}
    onBatchAssign={links.handleBatchAssign}
    onSelectionChange={links.handleBatchSelection}
    onCreatePlace={(ref, name, placeKind, alsoLinkRefs, frameId) =>
      links.handleCreatePlaceFromRef({ ref, name, placeKind, alsoLinkRefs, frameId })
    }
    onReadContext={(ref) => taleweft.map.sceneContext(ref)}
    onRowCost={(ref) => taleweft.map.batchLinkCost([ref])}
    onOpenFrame={view.openFrame}
  />
);
