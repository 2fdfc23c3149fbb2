/** Tells the page that a save went to the series in which it began, not to the one open now. */
export const SAVED_ELSEWHERE_CHANNEL = 'writing:savedElsewhere';

export const savedElsewhereNotice = (seriesName: string): { title: string; message: string } => ({
  title: `Saved to “${seriesName}”`,
  message: `You switched books while that save was still finishing. It was written to “${seriesName}” — the book you were editing — and not to the one open now.`,
});
