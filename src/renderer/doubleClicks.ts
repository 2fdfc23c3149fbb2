/** What a press may change the page by: its second half then meets whatever has come under the pointer. */
const PRESSED = 'a, button, .map-surface';

/**
 * Many press everything twice. The second press of a double click is meant for what had the first. It must not press what
 * has come into its place, as "Remove" in the next row, nor answer a question that has opened, nor take the focus from a
 * field.
 */
export function keepDoubleClicksInPlace(): void {
  let pressed: Element | null = null;
  /** "Remove “Ned”" may have become "Remove “Tom”". */
  let label: string | null | undefined;
  let isStray = false;
  function hear(press: MouseEvent): void {
    // A key that presses a button makes a click without a count.
    const isSecond = press.detail > 1;
    if (press.type === 'mousedown') {
      const next = (press.target as Element).closest(PRESSED);
      isStray = isSecond && pressed !== null && (pressed !== next || label !== next.ariaLabel);
      pressed = next;
      label = next?.ariaLabel;
      if (isSecond && next && document.activeElement?.matches('input, textarea')) press.preventDefault();
    }
    if (!isStray || !isSecond) return;
    press.preventDefault();
    press.stopPropagation();
  }
  for (const half of ['mousedown', 'click', 'dblclick'] as const)
    window.addEventListener(half, hear, { capture: true });
  // To the system, two quick presses on one spot are a double click, also when the author has scrolled between them.
  window.addEventListener('wheel', () => (pressed = null), { capture: true, passive: true });
}
