import { create } from 'zustand';

/** What the question before leaving needs of an editor or a dialog. */
export interface Editor {
  /** What the author is writing, where it has a name. */
  name?: string;
  /** Answers whether all was saved, and tells of a failure itself. Without it the question offers no "Save". */
  save?(): Promise<boolean>;
  /** Gives the typing up: the editor closes, or shows what is stored. */
  discard(): void;
  /** The typing is there again when the author comes back to its page. */
  outlivesPage?: true;
}

/** A step that waits until the typing in its way is saved or given up. */
interface Leaving {
  /** The one editor that the step would close; without it, all of them. */
  only?: string;
  /** It ends what outlives a page too. */
  leavesSeries?: true;
  leave(): void;
  stay?(): void;
}

/** What an editor asks before it saves. A step that waits for that save waits for the answer too. */
interface SaveQuestion {
  title: string;
  description: string;
  answer(isWanted: boolean): void;
}

interface TypingState {
  /** The editors that hold typing which isn't saved, each under an id of its own. */
  typing: ReadonlyMap<string, Editor | undefined>;
  leaving: Leaving | null;
  savesUnderWay: number;
  question: SaveQuestion | null;
}

export const useTypingStore = create<TypingState>(() => ({
  typing: new Map(),
  leaving: null,
  savesUnderWay: 0,
  question: null,
}));
const { getState, setState } = useTypingStore;

const holdsTyping = (): boolean => getState().typing.size > 0;
export const pageHoldsTyping = (): boolean => [...getState().typing.values()].some((editor) => !editor?.outlivesPage);

export const editorsInTheWay = ({ typing, leaving }: TypingState): [id: string, editor: Editor | undefined][] =>
  [...typing].filter(([id, editor]) => {
    if (leaving?.only !== undefined) return leaving.only === id;
    return leaving && (leaving.leavesSeries || !editor?.outlivesPage);
  });

function leaveIfFree(): void {
  const { leaving } = getState();
  if (!leaving || editorsInTheWay(getState()).length > 0) return;
  setState({ leaving: null });
  leaving.leave();
}

/** Tells the main process only when the first editor begins to hold typing and when the last one ends. */
export function markTyping(id: string, on: boolean, editor?: Editor): void {
  const heldTyping = holdsTyping();
  const typing = new Map(getState().typing);
  if (on) typing.set(id, editor);
  else if (!typing.delete(id)) return;
  setState({ typing });
  if (holdsTyping() !== heldTyping) taleweft.editor.setUnsavedTyping(!heldTyping).catch(() => undefined);
  leaveIfFree();
}

/** Takes a step that would drop typing: at once when there is none, else after the question. */
export function askBeforeLeaving(leaving: Leaving): void {
  getState().leaving?.stay?.();
  setState({ leaving });
  leaveIfFree();
}

/** For a step that takes every editor along. False when the author stays. */
export const mayLeave = (step: Pick<Leaving, 'leavesSeries'> = {}): Promise<boolean> =>
  new Promise((answer) => askBeforeLeaving({ ...step, leave: () => answer(true), stay: () => answer(false) }));

/** For an act that closes an editor only when it succeeds: it asks first, and the typing stays until then. */
export async function mayDiscard(name: string): Promise<boolean> {
  const only = 'before an act';
  markTyping(only, true, { name, discard: () => undefined });
  const may = await new Promise<boolean>((answer) =>
    askBeforeLeaving({ only, leave: () => answer(true), stay: () => answer(false) }),
  );
  markTyping(only, false);
  return may;
}

export function keepTyping(): void {
  const { leaving } = getState();
  setState({ leaving: null });
  leaving?.stay?.();
}

export function discardTyping(): void {
  for (const [id, editor] of editorsInTheWay(getState())) {
    editor?.discard();
    markTyping(id, false);
  }
}

/** For a save that destroys something. False when the author would rather not. */
export const confirmSave = (question: Omit<SaveQuestion, 'answer'>): Promise<boolean> =>
  new Promise((resolve) => {
    // Of two quick presses on Save, only the second is still asked about.
    getState().question?.answer(false);
    function answer(isWanted: boolean): void {
      setState({ question: null });
      resolve(isWanted);
    }
    setState({ question: { ...question, answer } });
  });

/** A step that is asked for meanwhile waits for this save, and is given up when it fails. */
export async function saveTyping(id: string, save: Editor['save']): Promise<boolean> {
  let isSaved = false;
  setState(({ savesUnderWay }) => ({ savesUnderWay: savesUnderWay + 1 }));
  try {
    isSaved = (await save?.()) ?? false;
    return isSaved;
  } finally {
    setState(({ savesUnderWay }) => ({ savesUnderWay: savesUnderWay - 1 }));
    if (isSaved) markTyping(id, false);
    else keepTyping();
  }
}

export async function saveAllTyping(): Promise<void> {
  for (const [id, editor] of editorsInTheWay(getState())) {
    if (!(await saveTyping(id, editor?.save))) return;
  }
}
