/*
 * Shows the tray of the unplaced and, while a drop is being decided, the panel for that drop in
 * its place. The tray is then hidden but stays mounted, which keeps its state. What is picked or
 * dragged lives in `gestures`, so the globe and the tray share it.
 */
import { PlaceDropPanel } from '../../../components/map/places/PlaceDropPanel';
import { UnplacedTray } from '../../../components/map/places/UnplacedTray';
import { useStage } from '../../../components/map/playback/useChoreography';
import { Loading } from '../../../components/shared/status/Loading';
import type { Jobs } from '../useGlobePage';

export function MoversTab({
  map,
  gestures,
  tray,
  drop,
  movers,
}: Jobs<'map' | 'gestures' | 'tray' | 'drop' | 'movers'>) {
  const { movement } = map;
  // Only an empty tray tells of them: a full one isn't drawn again while the story plays.
  const moversAtScene = useStage(movers.choreo, (stage) => (map.unplaced.length > 0 ? 0 : stage.movers.length));
  // This return has to stay below `useStage`: hooks must run in the same order at each render,
  // also before `movement` is read.
  if (!movement) return <Loading />;
  return (
    <>
      {drop.panel && <PlaceDropPanel {...drop.panel} />}
      {/* It keeps its search while a drop is decided. */}
      <div hidden={drop.panel !== null}>
        <UnplacedTray
          {...movement.placement}
          unplaced={movement.unplaced}
          moversAtScene={moversAtScene}
          selectedKey={gestures.unplacedKey}
          dropMissed={gestures.dropMissed}
          onSelect={tray.handleSelectUnplaced}
          onArm={tray.handleArmUnplaced}
          onDisarm={() => gestures.setUnplacedKey(null)}
          onDragStateChange={gestures.setDragging}
          onPlaceOnGlobe={tray.handlePlaceOnGlobeFromTray}
          onConnectWords={tray.handleConnectWordsFromTray}
        />
      </div>
    </>
  );
}
