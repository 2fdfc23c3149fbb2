/** The desktop as the application sees it. Nothing here knows of stories. */

export interface FileFilter {
  name: string;
  /** Endings without a dot; `*` stands for every file. */
  extensions: string[];
}

export interface MessageQuestion {
  title: string;
  message: string;
  detail?: string;
  buttons: string[];
  kind?: 'info' | 'question' | 'warning';
  /** The button that Enter presses; the first when absent. */
  defaultButton?: number;
  /** The answer when the author closes the question, or the page goes away; the first button when absent. */
  cancelButton?: number;
}

export interface PageRequest {
  channel: string;
  args: unknown[];
  /** Whatever number the bridge script sent along. */
  mark: number;
}

export interface WindowSettings {
  title: string;
  width: number;
  height: number;
  minWidth: number;
  minHeight: number;
  /** Shown from the first moment, before the page has drawn anything. */
  backgroundColor: string;
  /** The page document; the window answers its files from that document's folder and refuses every other address. */
  page: string;
  /** The script that runs before the page in a world of its own. */
  bridge: string;
  userDataFolder: string;
  /** Answers what the page asks. What it throws reaches the page as its sentence. */
  answer(request: PageRequest): unknown;
  /** Schemes of our own, such as pictures: the answer to one address, or null for "Not found". */
  schemes?: Record<string, (address: string) => Promise<SchemeAnswer | null> | SchemeAnswer | null>;
  /** Asked before the page goes to an address that isn't its own document; it never gets there. */
  onForeignAddress(address: string, opensNewWindow: boolean): void;
  /** The question when the author reloads or closes while the page reports unsaved typing; null: don't ask. */
  questionBeforeLeaving(leaving: 'reload' | 'close'): MessageQuestion | null;
}

export interface SchemeAnswer {
  type: string;
  body: Uint8Array;
}

export interface DesktopWindow {
  isOpen(): boolean;
  /** Best effort: with no page to hear it, it is lost. */
  send(channel: string, ...args: unknown[]): void;
  /** After every load of the page, reloads included. The returned function stops listening. */
  onLoaded(listener: () => void): () => void;
  /** When a new document begins, before its first request. */
  onDocument(listener: () => void): () => void;
  onClosed(listener: () => void): () => void;
  /** Restores, shows and focuses the window. */
  bringForward(): void;
  reload(): void;
  close(): Promise<void>;
  /** −1 removes it, 2 is busy without a fraction, 0 to 1 a fraction. */
  setProgress(progress: number): void;
  /** The number of the button that was pressed. */
  ask(question: MessageQuestion): Promise<number>;
  chooseFile(options: { title?: string; filters?: FileFilter[] }): Promise<string | null>;
  chooseFiles(options: { title?: string; filters?: FileFilter[] }): Promise<string[] | null>;
  chooseFolder(options: { title?: string; mayCreate?: boolean }): Promise<string | null>;
  /** Asks before it hands out a file that exists. */
  chooseSaveFile(options: { title?: string; proposedName: string; filter: FileFilter }): Promise<string | null>;
}

export interface Notification {
  title: string;
  body: string;
  onClick(): void;
}

export interface SecretStore {
  /** Whether texts can be sealed; without a system keychain nothing is kept. */
  isAvailable(): boolean;
  /** The keychain's own name; "unknown" without one. */
  backend(): string;
  seal(text: string): Uint8Array;
  /** Null for what this computer's keychain can't read. */
  open(sealed: Uint8Array): string | null;
}
