/*
 * Checks the force layout and the memory of graph views without a page. layOut turns a short
 * string into nodes and ties and runs the layout to its end in one go.
 */
import { expect, test } from 'vitest';
import { forceLayout } from '../../../src/renderer/components/knowledge/canvas/forceLayout';
import { recallGraphView, rememberGraphView } from '../../../src/renderer/components/knowledge/canvas/viewMemory';
import { finishAtOnce } from '../../../src/shared/common/steps';
import { degreeSpring, type LayoutMode, type Positions } from '../../../src/shared/knowledge/view/graphArrangements';
import { degreesOf } from '../../../src/shared/knowledge/view/graphElements';

/** Each word is a node or, of two letters, a tie. */
function layOut(story: string, saved: Positions = new Map(), mode: LayoutMode = 'settle'): Positions {
  // The set keeps the order of first appearance and drops repeats: 'ab ac' gives a, b, c.
  const nodes = [...new Set(story.replaceAll(' ', ''))].map((id) => ({ id }));
  // A word of one letter has no target, so it adds a node without a tie.
  const links = story.split(' ').flatMap(([source = '', target]) => (target ? [{ source, target }] : []));
  const degreeOf = degreesOf(nodes, links);
  return finishAtOnce(forceLayout(links, saved, { spring: degreeSpring([...degreeOf.values()], mode), degreeOf }));
}

function leastDistance(positions: Positions): number {
  const points = [...positions.values()];
  return Math.min(...points.flatMap((a, at) => points.slice(at + 1).map((b) => Math.hypot(a.x - b.x, a.y - b.y))));
}

test('a force layout places only what has no place yet, and no node on another', () => {
  const story = 'ab ac ad bc ef gh i j';
  const first = layOut(story);
  expect(layOut(story)).toEqual(first);
  expect(layOut(story, new Map(), 'rerun')).not.toEqual(first);

  // Only the four new nodes come back, so the distances are measured over old and new places
  // together.
  const added = layOut(`${story} ak lm n`, first);
  expect([...added.keys()].sort().join('')).toBe('klmn');
  expect(leastDistance(new Map([...first, ...added]))).toBeGreaterThan(28);
});

test('the views of the sixteen series used last are remembered, and none that is broken', () => {
  const view = { zoom: 2, pan: { x: 1, y: 1 } };
  // Seventeen different letters, with `a` used again before `q`. That makes `b` the oldest, and it
  // is dropped when `q` arrives.
  for (const series of [...'abcdefghijklmnopaq']) rememberGraphView(series, view);
  // A zoom of 0 is refused, and the earlier view of `a` stays.
  rememberGraphView('a', { ...view, zoom: 0 });
  expect(['a', 'b', 'c'].map(recallGraphView)).toEqual([view, null, view]);
});
