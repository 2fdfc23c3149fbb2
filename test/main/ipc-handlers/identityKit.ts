import { changesSince } from '../../../src/main/runs/identity/seriesRows';

/** What an undo has left otherwise than it was. History gains entries, and a rebuild of the graph stamps the records. */
export function leftByUndo(before: string[]): string[] {
  const changes = changesSince(before)
    .filter((change) => !change.startsWith('+ record_saves'))
    .map((change) => change.replace(/(^. \w+_profiles .*)"updated_at":"[^"]*"/, '$1'));
  const opposite = (change: string) => (change.startsWith('+') ? '-' : '+') + change.slice(1);
  return changes.filter((change) => !changes.includes(opposite(change)));
}
