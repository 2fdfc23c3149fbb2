/** Does a run's work, given the value of its variable; the answer is the exit code. */
type Entry = (value: string) => Promise<number> | number;

/** A run of the program without a window, started by a variable of the environment. */
export interface HeadlessRun {
  variable: `KELMO_${string}`;
  /** The variable selects the run when it is exactly "1", or when it holds any text. */
  when: 'is 1' | 'is set';
  /** A second variable, without which the first selects nothing. */
  alsoNeeds?: HeadlessRun['variable'];
  isSelfCheck: boolean;
  /** The run's module, which exports one function whose name begins with `run`. */
  load(): Promise<object>;
}

type EntryName<Module> = Extract<keyof Module, `run${Capitalize<string>}`>;
type WithEntry<Module> = [EntryName<Module>] extends [never] ? { run: Entry } : Record<EntryName<Module>, Entry>;
type Loader<Module> = () => Promise<Module & NoInfer<WithEntry<Module>>>;

/** A self-check: it asserts on data of its own, and `npm test` runs it. */
export function check<Module extends object>(variable: HeadlessRun['variable'], load: Loader<Module>): HeadlessRun {
  return { variable, when: 'is 1', isSelfCheck: true, load };
}

/** A run that reads, measures or repairs an author's series, or reports on this computer. */
export function tool<Module extends object>(
  variable: HeadlessRun['variable'],
  when: HeadlessRun['when'],
  load: Loader<Module>,
): HeadlessRun {
  return { variable, when, isSelfCheck: false, load };
}

/** The `run…` functions that a module exports. */
export const entriesOf = (module: object): Entry[] =>
  Object.entries(module).flatMap(([name, value]) => (/^run[A-Z]/.test(name) ? [value] : []));

export async function loadEntry({ variable, load }: HeadlessRun): Promise<Entry> {
  const [entry, ...others] = entriesOf(await load());
  if (!entry || others.length > 0) throw new Error(`The module of ${variable} has to export one run… function.`);
  return entry;
}
