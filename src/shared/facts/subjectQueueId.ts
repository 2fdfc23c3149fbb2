/** The id under which a subject waits in the canon queue. */
export const subjectQueueId = (kind: string, name: string): string => `${kind}|${name}`;

/** A name may hold the bar itself; a kind never does. */
export function parseSubjectQueueId(id: string): { kind: string; name: string } | null {
  const bar = id.indexOf('|');
  return bar < 0 ? null : { kind: id.slice(0, bar), name: id.slice(bar + 1) };
}
