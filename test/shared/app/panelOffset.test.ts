import { expect, test } from 'vitest';
import { clampPanelOffset } from '../../../src/shared/app/panelOffset';

test.each([
  { drag: 'far right and down', by: 900, width: 100, room: 300, stays: { dx: 390, dy: 260 } },
  { drag: 'far left and up', by: -900, width: 100, room: 300, stays: { dx: -10, dy: -20 } },
  { drag: 'a wide panel to the left', by: -900, width: 600, room: 300, stays: { dx: -110, dy: -20 } },
  { drag: 'a wide panel in a box lower than its handle', by: 900, width: 600, room: 5, stays: { dx: -10, dy: -20 } },
  { drag: 'by no number', by: Number.NaN, width: 100, room: 300, stays: { dx: 0, dy: 0 } },
])('a panel is kept in reach: $drag', ({ by, width, room, stays }) => {
  const rest = { left: 10, top: 20, width, height: 200 };
  expect(clampPanelOffset({ dx: by, dy: by }, rest, { width: 500, height: room }, 20)).toEqual(stays);
});
