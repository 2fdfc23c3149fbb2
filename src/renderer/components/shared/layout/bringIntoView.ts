/** The `ref` of an answer that appears at the end of a long pane, where it would go unseen. */
export function bringIntoView(element: HTMLElement | null): void {
  element?.scrollIntoView({ block: 'nearest' });
}
