import { ask, type Exposed, expose, hear } from 'desktop-bridge';
import { CHANNELS, methodPathOf, PUSHES } from '../shared/types/ipc';

// Each request says how many series the page has been told of, so that a save which crosses a switch still reaches
// the book that was on the screen.
let switchesSeen = 0;
hear('series:switched', () => {
  switchesSeen += 1;
});

const taleweft: Exposed = {
  on: (event: string, listener: (...args: unknown[]) => void) =>
    Object.hasOwn(PUSHES, event) ? hear(event, listener) : () => undefined,
};

for (const [channel, { options }] of Object.entries(CHANNELS)) {
  const path = methodPathOf(channel, options);
  if (!path) continue;
  const method = path.pop() as string;
  let group = taleweft;
  for (const name of path) {
    group[name] ??= {};
    group = group[name] as Exposed;
  }
  group[method] = (...args: unknown[]) => ask(channel, args, switchesSeen);
}

expose('taleweft', taleweft);
