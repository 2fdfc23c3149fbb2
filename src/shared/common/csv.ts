/** The lines of a CSV text that aren't blank. A quoted cell can't span lines. */
export const csvLines = (text: string): string[] => text.split(/\r?\n/).filter((line) => line.trim() !== '');

/** The cells of one line, trimmed. Between double quotes a comma is text, and two double quotes stand for one. */
export function csvCells(line: string): string[] {
  const cells: string[] = [];
  let cell = '';
  // Every second stretch is a quoted one.
  const stretches = line.split('"');
  for (const [at, stretch] of stretches.entries()) {
    if (at % 2 === 1) cell += stretch;
    else if (stretch === '' && at > 0 && at < stretches.length - 1) cell += '"';
    else {
      const [ending, ...nextCells] = stretch.split(',');
      cell += ending;
      for (const nextCell of nextCells) {
        cells.push(cell.trim());
        cell = nextCell;
      }
    }
  }
  return [...cells, cell.trim()];
}

/** The finite number that a cell holds. An empty cell holds none. */
export const csvNumber = (cell: string | undefined): number | null =>
  cell && Number.isFinite(Number(cell)) ? Number(cell) : null;
