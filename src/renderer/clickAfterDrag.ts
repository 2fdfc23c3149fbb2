import { select } from 'd3-selection';

/**
 * After a drag or a pan in a drawing, d3 swallows every click in the window until a timer of its own has run, and a busy
 * page takes input before timers. Only the click of that release is meant, and it is over when the next press begins.
 */
export function keepClicksAfterDrags(): void {
  for (const press of ['pointerdown', 'keydown']) {
    window.addEventListener(press, () => select(window).on('click.drag', null), { capture: true });
  }
}
