const FOCUSABLE = 'a[href], button, input, select, textarea, summary, [tabindex]';

export const focusablesIn = (row: Element): HTMLElement[] =>
  [row, ...row.querySelectorAll(FOCUSABLE)].filter((element): element is HTMLElement => element.matches(FOCUSABLE));

/** In a list, that is in its current row. The edge by which a side panel is resized is passed over. */
export const firstTabStop = (element: Element): HTMLElement | undefined =>
  focusablesIn(element).find((control) => control.tabIndex >= 0 && !control.matches(':disabled, [role=separator]'));

/** What Tab reaches in a row while it is the current one. The first of them stands for the row. */
export const controlsOf = (row: Element): HTMLElement[] =>
  focusablesIn(row).filter(
    (control) => (control.tabIndex >= 0 || control.dataset.skippedBy !== undefined) && !control.matches(':disabled'),
  );
