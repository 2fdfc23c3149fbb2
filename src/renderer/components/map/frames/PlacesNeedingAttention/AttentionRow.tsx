import { useState } from 'react';
import { counted } from '../../../../../shared/common/counted';
import type { AttentionPlace } from '../../../../../shared/types/map/frameMovement';
import { Button } from '../../../shared/buttons/Button';
import { Stack } from '../../../shared/layout/Stack';
import { Note } from '../../../shared/status/Note';
import { ArmedLine } from '../../places/ArmedLine';
import { LinkPicker } from './LinkPicker';

export interface AttentionActions {
  armedPlaceId: string | null;
  /** The places that are on this map already. */
  linkTargets: readonly { name: string }[];
  onArm(row: AttentionPlace): void;
  onDisarm(): void;
  /** The page tells in its receipt what came of it. */
  onLink(row: AttentionPlace, targetName: string): unknown;
  onOpenScene(seqIndex: number): void;
}

export function AttentionRow({ row, on }: { row: AttentionPlace; on: AttentionActions }) {
  const { placeId, placeName, movers, sceneCount } = row;
  const [showsName, setShowsName] = useState(false);
  const [showsMovers, setShowsMovers] = useState(false);
  const [linking, setLinking] = useState(false);

  function link(name: string): void {
    setLinking(false);
    on.onLink(row, name);
  }

  return (
    <Stack>
      <div>
        <button
          type="button"
          title={placeName}
          onClick={() => setShowsName(!showsName)}
          className={`block max-w-full text-left font-serif text-text-strong ${showsName ? 'wrap-anywhere' : 'truncate'}`}
        >
          {placeName}
        </button>
        <button
          type="button"
          aria-expanded={showsMovers}
          onClick={() => setShowsMovers(!showsMovers)}
          className="text-sm text-muted hover:text-text-strong"
        >
          {`${showsMovers ? '▾' : '▸'} ${counted(movers.length, 'character')} · ${counted(sceneCount, 'scene')}`}
        </button>
      </div>
      {showsMovers && <Movers movers={movers} onOpenScene={on.onOpenScene} />}
      <div className="flex flex-wrap gap-1.5">
        <Button small onClick={() => on.onArm(row)}>
          Place on this map
        </Button>
        {on.linkTargets.length > 0 && (
          <Button small aria-expanded={linking} onClick={() => setLinking(!linking)}>
            Same place as…
          </Button>
        )}
      </div>
      {on.armedPlaceId === placeId && (
        <ArmedLine onCancel={on.onDisarm}>
          Armed — now click the map where this place is. It lands dashed (provisional) until you confirm it.
        </ArmedLine>
      )}
      {linking && <LinkPicker targets={on.linkTargets} onPick={link} onCancel={() => setLinking(false)} />}
    </Stack>
  );
}

function Movers({ movers, onOpenScene }: Pick<AttentionPlace, 'movers'> & Pick<AttentionActions, 'onOpenScene'>) {
  if (movers.length === 0) return <Note>No character stands here in any scene.</Note>;
  return (
    <ul className="max-h-64 space-y-1.5 overflow-y-auto border-l-2 border-border pl-2.5 text-sm">
      {movers.map(({ entityKind, entityRef, scenes }) => (
        <li key={`${entityKind}:${entityRef}`} className="flex flex-col items-start">
          <span className="font-serif wrap-anywhere text-text-strong">
            {entityRef}
            {entityKind === 'item' && <span className="font-sans text-muted"> (item)</span>}
          </span>
          {scenes.map(({ eventId, seqIndex, title }) => (
            <Button
              key={eventId}
              tone="link"
              title="Show this scene on the Timeline tab"
              onClick={() => onOpenScene(seqIndex)}
            >
              {`${title || 'Untitled scene'} →`}
            </Button>
          ))}
        </li>
      ))}
    </ul>
  );
}
