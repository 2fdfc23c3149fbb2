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

export interface SchemeAnswer {
  type: string;
  body: Uint8Array;
}

export type Leaving = 'reload' | 'close';

/** As a style sheet writes them. Names that the page gives to its colours hold here too. */
export type DialogColours = Record<
  'paper' | 'ink' | 'faint' | 'line' | 'rule' | 'shade' | 'field' | 'focus' | 'warning',
  string
>;

export interface WindowSettings {
  title: string;
  width: number;
  height: number;
  minWidth: number;
  minHeight: number;
  /** Shown from the first moment, before the page has drawn anything. */
  backgroundColor: `#${string}`;
  /** The window's own dialogs follow the page in these; where they are absent they have quiet colours of their own. */
  dialogColours?: Partial<DialogColours>;
  /** The address of the page document. Files come from that document's folder, every other address is refused. */
  page: string;
  /** The window stays empty until then: the browser can start while the application gets ready to answer. */
  loadsAfter?: Promise<void>;
  /** The script that runs before the page in a world of its own: its file. */
  bridge?: string;
  /** Whether the browser shuts the page in; true when absent. The system's administrator can't have it. */
  sandbox?: boolean;
  /** The administrator's browser runs as a guest, and so has its sandbox. The guest is given `userDataFolder`. */
  isGuest?: boolean;
  /** A content security policy that every answer to the page carries as its header. */
  headerPolicy?: string;
  userDataFolder: string;
  /** The program file of the browser; the first one found on this computer when absent. */
  browser?: string;
  /** A window that is never shown, for self-checks and tests. */
  isHidden?: boolean;
  /** Further options for the browser. */
  browserOptions?: string[];
  /** Answers what the page asks. What it throws reaches the page as its sentence. */
  answer(request: PageRequest): unknown;
  /** Schemes of our own, such as pictures: the answer to one address, or null for "Not found". */
  schemes?: Record<string, (address: string) => Promise<SchemeAnswer | null>>;
  /** Whether the window may go to this address. */
  isOwnPage(address: string): boolean;
  /** Told of an address that the page wanted to go to, or to open in a new window. The window never does. */
  onForeignAddress(address: string, opensNewWindow: boolean): void;
}

export interface Notification {
  title: string;
  body: string;
  onClick(): void;
}

export interface BrowserVersions {
  /** With its name, like "Chrome/156.0.1". */
  browser: string;
  /** What runs the page's scripts. */
  engine: string;
}

export interface DesktopWindow {
  isOpen(): boolean;
  browserVersions(): Promise<BrowserVersions>;
  /** Best effort: with no page to hear it, it is lost. */
  send(channel: string, ...args: unknown[]): void;
  /** After every load of the page, reloads included. The returned function stops listening. */
  onLoaded(listener: () => void): () => void;
  /** When a new document begins, before its first request. */
  onDocument(listener: () => void): () => void;
  /** When the window is gone: closed by the author or by `close`, or lost to the failure that is handed over. */
  onClosed(listener: (failure: Error | null) => void): () => void;
  /**
   * Asked whenever the author reloads or closes the window, by whatever way; null lets it happen. Where several callers
   * have a question, she is asked the last one with the details of all, and a yes calls the `onAgreed` of each.
   */
  beforeLeaving(question: (leaving: Leaving) => MessageQuestion | null, onAgreed?: () => void): void;
  /** Restores, shows and focuses the window. */
  bringForward(): void;
  /** Loads the page again without asking. */
  reload(): void;
  /** Closes the window without asking; fulfilled when its last process is gone. */
  close(): Promise<void>;
  /** −1 removes it, 2 is busy without a fraction, 0 to 1 a fraction. A browser window can show it in its title only. */
  setProgress(progress: number): void;
  notifications: {
    isSupported(): boolean;
    show(notification: Notification): void;
  };
  /** The number of the button that was pressed. */
  ask(question: MessageQuestion): Promise<number>;
  chooseFile(options: { title?: string; filters?: FileFilter[] }): Promise<string | null>;
  chooseFiles(options: { title?: string; filters?: FileFilter[] }): Promise<string[] | null>;
  chooseFolder(options: { title?: string; mayCreate?: boolean }): Promise<string | null>;
  /** Asks before it hands out a file that exists. */
  chooseSaveFile(options: { title?: string; proposedName: string; filter: FileFilter }): Promise<string | null>;
}

/** What decides how far a window's page is shut in. */
export type WindowPreferences = Pick<WindowSettings, 'bridge' | 'sandbox'>;

/** What is found in a running window, and not what it was asked for. */
export interface EffectivePreferences {
  sandbox: boolean;
  /** The page sees nothing of the bridge script's world. */
  contextIsolation: boolean;
  /** The page can reach modules of Node.js. */
  nodeIntegration: boolean;
}

export interface InspectionSettings
  extends WindowPreferences,
    Pick<WindowSettings, 'page' | 'browser' | 'headerPolicy' | 'answer'> {
  onConsole?(message: { text: string; isError: boolean }): void;
  onBridgeFailure?(message: string): void;
}

/** A hidden window that a headless run looks into. */
export interface InspectedWindow {
  /** Loads the page and lets it settle; false when its address didn't answer. */
  load(): Promise<boolean>;
  /** Waits until the page has done all that it was about to do. */
  settle(): Promise<void>;
  /** The value of a script in the page's own world. */
  run<Answer>(script: string): Promise<Answer>;
  pressWithControl(letter: string): Promise<void>;
  preferences(): Promise<EffectivePreferences>;
}

export interface SecretStore {
  /**
   * Asks the system's keychain for the key that seals, unless it has given it already. The system may ask for a password
   * first, so this can take a minute. It never fails: what follows says what came of it.
   */
  unlock(): Promise<void>;
  /** Whether texts can be sealed and opened now; without a system keychain nothing is kept. */
  isAvailable(): boolean;
  /** There is a keychain, as far as is known, and it hasn't given its key: nobody has asked it, or it was refused. */
  isLocked(): boolean;
  /** The keychain's own name; "unknown" without one. */
  backend(): string;
  seal(text: string): Uint8Array;
  /** Null for what this computer's keychain can't read. */
  open(sealed: Uint8Array): string | null;
}
