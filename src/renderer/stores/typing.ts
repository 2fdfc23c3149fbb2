/** The editors that hold typing which isn't saved, each under an id of its own. */
const typing = new Set<string>();

/** Tells the main process only when the first editor begins to hold typing and when the last one ends. */
export function markTyping(editor: string, on: boolean): void {
  const before = typing.size > 0;
  if (on) typing.add(editor);
  else typing.delete(editor);
  const after = typing.size > 0;
  if (after !== before) taleweft.editor.setUnsavedTyping(after).catch(() => undefined);
}
