import type { Recorder } from '../../kit/selfCheck';
import { findModule } from '../../kit/sourceText';
import { allHold } from './conditions';

/** The modules with a list that can be searched, by what the author would call the list. */
const SURFACES = {
  Locations: 'LocationListPanel',
  Sources: 'PlaceSourcesPanel',
  'Unplaced tray': 'UnplacedTray',
  'corner box': 'UnplacedBox',
  'frameless list': 'FrameSidePanel',
  'Connect to…': 'MapSidePanel',
  'participant picker': 'EventEditor',
  'Scenes tab': 'SceneLinkPanel',
};

export function checkListSearches(recorder: Recorder): void {
  const surfaces = Object.entries(SURFACES).map(([label, module]) => {
    const { text } = findModule(module);
    // A picker of places is a module of its own, which searches for whoever mounts it.
    return { label, text: text.includes('<PlaceChoice') ? text + findModule('PlaceChoice').text : text };
  });
  function each(what: string, holds: (text: string) => boolean): Record<string, boolean> {
    const failing = surfaces.filter(({ text }) => !holds(text)).map(({ label }) => label);
    return { [`${what} [${failing.join(', ')}]`]: failing.length === 0 };
  }
  allHold(recorder, `124. every list is searched the same way (${surfaces.length} surfaces)`, {
    ...each('it has the control', (text) => text.includes('<ListSearch')),
    ...each('it says what is hidden', (text) =>
      /\b(listFilterSentence|unplacedBoxSentence|useListSearch)\(/.test(text),
    ),
    ...each('it has no matcher of its own', (text) => !/toLowerCase\(\)\s*\.includes\(/.test(text)),
    'the hook has the sentence': findModule('useListSearch').text.includes('listFilterSentence('),
  });
}
