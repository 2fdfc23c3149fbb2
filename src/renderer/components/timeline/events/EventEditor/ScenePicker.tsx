import { useMemo, useState } from 'react';
import { filterOptions, listFilterSentence, listFilterTone } from '../../../../../shared/common/listSearch';
import type { SceneOption } from '../../../../../shared/timeline/storyEvents';
import { ListSearch } from '../../../shared/lists/ListSearch';
import { Note } from '../../../shared/status/Note';
import { FieldGroup } from './FieldGroup';
import { NameList } from './NameList';

export function ScenePicker({
  scenes,
  value,
  onPick,
}: {
  scenes: readonly SceneOption[];
  /** The reference of a scene, or empty for none. */
  value: string;
  onPick(scene: SceneOption | null): void;
}) {
  const [query, setQuery] = useState('');
  const chosen = scenes.find(({ ref }) => ref === value);
  const labels = useMemo(() => scenes.map(({ label }) => label), [scenes]);
  const slice = useMemo(() => filterOptions(labels, query, chosen?.label ?? ''), [labels, query, chosen]);
  return (
    <FieldGroup caption="Happens in">
      {scenes.length === 0 ? (
        <Note>This timeline has no scenes from the manuscript yet, so an event cannot be placed in one.</Note>
      ) : (
        <>
          <ListSearch
            label="Search the scenes this event could happen in"
            placeholder="search scenes…"
            value={query}
            onChange={setQuery}
            summary={listFilterSentence(slice, { one: 'scene', many: 'scenes' })}
            tone={listFilterTone(slice)}
          />
          <NameList
            label="Scene"
            none="No scene"
            names={slice.rows}
            value={slice.selected}
            onChange={(picked) => onPick(scenes.find(({ label }) => label === picked) ?? null)}
          />
          {value && !chosen && (
            <Note tone="warning">{`It was placed in "${value}", which is no longer a scene on the timeline.`}</Note>
          )}
        </>
      )}
    </FieldGroup>
  );
}
