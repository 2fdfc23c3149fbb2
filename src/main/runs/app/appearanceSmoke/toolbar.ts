/*
 * Checks the table of toolbar controls as plain data, without drawing a toolbar. The clauses go to
 * `allHold` together under one label, and the last of them expects the lookup of an unknown id to
 * throw.
 */
import { messageOf } from '../../../../shared/common/unknownValues';
import { TOOLBAR_CONTROLS, toolbarControl } from '../../../../shared/knowledge/graphChrome';
import type { Recorder } from '../../kit/selfCheck';
import { allHold, areDistinct, isFilled } from './conditions';

/**
 * Turns the expected throw into text that can be searched. A lookup that succeeds answers the
 * control's name instead.
 */
function refusalOf(id: string): string {
  try {
    return toolbarControl(id).name;
  } catch (failure) {
    return messageOf(failure);
  }
}

export function checkGraphToolbar(recorder: Recorder): void {
  // Other kinds are held only to the clauses on id, name and tip. A glyph has to be a single
  // UTF-16 unit, so a surrogate pair fails.
  const buttons = TOOLBAR_CONTROLS.filter(({ kind }) => kind === 'icon' || kind === 'mode');
  const modes = buttons.filter(({ kind }) => kind === 'mode');
  allHold(recorder, "7. every control of the graph's toolbar can be told from the others, also without sight", {
    'ids are distinct': areDistinct(TOOLBAR_CONTROLS.map(({ id }) => id)),
    'ids begin with gv-': TOOLBAR_CONTROLS.every(({ id }) => id.startsWith('gv-')),
    'each has a name and a tip': TOOLBAR_CONTROLS.every(({ name, tip }) => isFilled(name) && isFilled(tip)),
    'each button has one glyph': buttons.every(({ glyph }) => glyph?.length === 1),
    'no glyph stands for two things': areDistinct(buttons.map(({ glyph }) => glyph)),
    'a mode says whether it is on': modes.every(
      ({ onLabel, offLabel }) => isFilled(onLabel) && isFilled(offLabel) && onLabel !== offLabel,
    ),
    'an unknown id is refused by name': refusalOf('gv-none').includes('no toolbar control named "gv-none"'),
  });
}
