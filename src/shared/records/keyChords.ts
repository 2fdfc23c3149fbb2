/** The keys that make and save a record. */

export const CREATE_KEY_LABEL = 'Ctrl+N';
export const SAVE_KEY_LABEL = 'Ctrl+S';

export const CREATE_KINDS = [
  { kind: 'series_bible', letter: 'b', label: 'Series Bible' },
  { kind: 'character', letter: 'c', label: 'Character' },
  { kind: 'location', letter: 'l', label: 'Location' },
  { kind: 'prop', letter: 'p', label: 'Prop' },
  { kind: 'story_arc', letter: 'a', label: 'Story arc' },
  { kind: 'secret', letter: 's', label: 'Secret' },
  { kind: 'draft', letter: 'd', label: 'Draft' },
  { kind: 'role', letter: 'r', label: 'Role' },
  { kind: 'reference', letter: 'f', label: 'Reference' },
] as const;
export type CreateKind = (typeof CREATE_KINDS)[number]['kind'];

/** As much of a keyboard event as these rules read. */
export interface KeyPress {
  key: string;
  ctrlKey?: boolean;
  metaKey?: boolean;
  shiftKey?: boolean;
  altKey?: boolean;
}

const isChord = ({ key, ctrlKey, metaKey, shiftKey, altKey }: KeyPress, letter: string): boolean =>
  Boolean(ctrlKey || metaKey) && !shiftKey && !altKey && key.toLowerCase() === letter;

export const createKeyOpensChooser = (press: KeyPress, at: { overlayOpen: boolean; inTextField: boolean }): boolean =>
  isChord(press, 'n') && !at.overlayOpen && !at.inTextField;

export const saveKeySaves = (
  press: KeyPress,
  at: { saveEnabled: boolean; historyShown: boolean; insideEditor: boolean },
): boolean => isChord(press, 's') && at.saveEnabled && !at.historyShown && at.insideEditor;

export const chooserDefault = (offered: readonly CreateKind[], lastKind: CreateKind | null): CreateKind | null =>
  lastKind !== null && offered.includes(lastKind) ? lastKind : (offered[0] ?? null);

export function chooserPick(
  press: KeyPress,
  offered: readonly CreateKind[],
  lastKind: CreateKind | null,
): CreateKind | null {
  if (press.ctrlKey || press.metaKey || press.altKey) return null;
  if (press.key === 'Enter') return chooserDefault(offered, lastKind);
  const picked = CREATE_KINDS.find(({ letter }) => letter === press.key.toLowerCase());
  return picked && offered.includes(picked.kind) ? picked.kind : null;
}
