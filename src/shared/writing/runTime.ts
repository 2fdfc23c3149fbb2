/** When a writing run began, in the author's own time: its id is that moment in UTC. Empty for any other name. */
export function runTime(runId: string): string {
  const [, hour, minutes, seconds] = /^(\d{4}-\d\d-\d\dT\d\d)-(\d\d)-(\d\d)-\d{3}Z$/.exec(runId) ?? [];
  return hour ? new Date(`${hour}:${minutes}:${seconds}Z`).toLocaleString() : '';
}
