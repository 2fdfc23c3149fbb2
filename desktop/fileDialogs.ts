import { existsSync } from 'node:fs';
import { mkdir, readdir, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, isAbsolute, join, parse, resolve } from 'node:path';
import { knownFolder } from './folders';
import type { PageLink } from './pageLink';
import type { DesktopWindow, FileFilter, MessageQuestion } from './types';

interface Place {
  name: string;
  path: string;
}

interface Entry extends Place {
  isFolder: boolean;
  size: number;
  changedAt: number;
}

export interface FolderView {
  path: string;
  /** From the root down to the folder itself. */
  way: Place[];
  entries: Entry[];
}

export interface FileQuestion {
  title: string;
  wanted: 'file' | 'files' | 'folder' | 'save';
  filters: FileFilter[];
  places: Place[];
  proposedName?: string;
  mayCreate?: boolean;
}

/** What a choice leads to: the end, another folder, or a sentence about what is wrong with it. */
export interface Step {
  chosen?: string[];
  folder?: FolderView;
  why?: string;
}

type Asked = Omit<FileQuestion, 'places'>;

const byName = new Intl.Collator(undefined, { numeric: true });

function listPlaces(): Place[] {
  const drives =
    process.platform === 'win32' ? [...'CDEFGHIJKLMNOPQRSTUVWXYZ'].map((letter) => `${letter}:\\`) : [parse('/').root];
  const places = [
    { name: 'Home', path: homedir() },
    ...(['Desktop', 'Documents', 'Downloads'] as const).map((name) => ({ name, path: knownFolder(name) })),
    ...drives.map((path) => ({ name: path === '/' ? 'Computer' : path, path })),
  ];
  return places.filter(({ path }) => existsSync(path));
}

function wayTo(folder: string): Place[] {
  const parent = dirname(folder);
  return parent === folder
    ? [{ name: folder, path: folder }]
    : [...wayTo(parent), { name: basename(folder), path: folder }];
}

async function readEntry(folder: string, name: string): Promise<Entry[]> {
  const path = join(folder, name);
  // What can't be looked at, such as a link that leads nowhere, can't be chosen either.
  const stats = await stat(path).catch(() => null);
  return stats ? [{ name, path, isFolder: stats.isDirectory(), size: stats.size, changedAt: stats.mtimeMs }] : [];
}

async function readFolder(path: string): Promise<FolderView> {
  const names = (await readdir(path)).filter((name) => !name.startsWith('.'));
  const entries = (await Promise.all(names.map((name) => readEntry(path, name)))).flat();
  entries.sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || byName.compare(a.name, b.name));
  return { path, way: wayTo(path), entries };
}

async function look(path: string): Promise<Step> {
  try {
    return { folder: await readFolder(path) };
  } catch {
    return { why: `“${basename(path) || path}” can’t be opened.` };
  }
}

/** The dialogs in which the author chooses files and folders. One is open at a time. */
export function fileDialogs(link: PageLink, ask: (question: MessageQuestion) => Promise<number>) {
  let question: FileQuestion = { title: '', wanted: 'file', filters: [], places: [] };
  let lastFolder = '';
  let lastAnswer: Promise<unknown> = Promise.resolve();

  const agrees = async (message: string, detail: string, yes: string, more: Partial<MessageQuestion> = {}) =>
    (await ask({ title: message, message, detail, buttons: ['Cancel', yes], kind: 'warning', ...more })) === 1;

  async function chooseToSave(path: string): Promise<Step> {
    const endings = question.filters.flatMap((filter) => filter.extensions);
    // "Vol. 2" has no ending yet, although there is a dot in it.
    const isWhole = endings.some((ending) => ending === '*' || path.toLowerCase().endsWith(`.${ending}`));
    const target = isWhole ? path : `${path}.${endings[0]}`;
    const name = basename(target);
    if (!existsSync(dirname(target))) return { why: `There is no folder “${dirname(target)}”.` };
    const isFree = !existsSync(target);
    const mayReplace = isFree || (await agrees(`Replace “${name}”?`, 'What it holds now will be lost.', 'Replace'));
    return mayReplace ? { chosen: [target] } : {};
  }

  async function chooseNew(path: string): Promise<Step> {
    const name = basename(path);
    if (!question.mayCreate) return { why: `There is no “${name}” here.` };
    const where = `It will lie in “${dirname(path)}”.`;
    // Nothing is lost by it, so the Enter that gave the name may go on.
    const harmless = { kind: 'question', defaultButton: 1 } as const;
    if (!(await agrees(`Make the folder “${name}”?`, where, 'Make folder', harmless))) return {};
    try {
      await mkdir(path, { recursive: true });
      return { chosen: [path] };
    } catch {
      return { why: `“${name}” can’t be made here.` };
    }
  }

  /** The names as the author typed or picked them in `folder`. */
  async function choose(folder: string, names: string[]): Promise<Step> {
    const paths = names.map((name) =>
      isAbsolute(name) ? resolve(name) : resolve(folder, name.trim().replace(/^~(?=$|[\\/])/, homedir())),
    );
    const [path = folder] = paths;
    const wantsFolder = question.wanted === 'folder';
    const stats = await stat(path).catch(() => null);
    if (stats?.isDirectory()) return wantsFolder ? { chosen: [path] } : look(path);
    if (!stats && process.platform === 'win32' && /[<>:"|?*]|[. ]$/.test(basename(path))) {
      // It would let us make a folder with a dot or a blank at its end, and no other program could open that.
      return { why: 'On Windows, a name can hold no < > : " | ? or *, and no dot or blank at its end.' };
    }
    if (question.wanted === 'save') return chooseToSave(path);
    if (!stats) return chooseNew(path);
    return wantsFolder ? { why: `“${basename(path)}” is no folder.` } : { chosen: paths };
  }

  async function open(request: Asked): Promise<string[] | null> {
    question = { ...request, places: listPlaces() };
    const folders = [lastFolder || knownFolder('Documents'), homedir(), parse('/').root];
    let start: Step = {};
    for (const folder of folders) if (!start.folder) start = await look(folder);
    const chosenPaths = (await link.ask('chooseFiles', question, start.folder)) as string[] | undefined;
    const [firstPath] = chosenPaths ?? [];
    if (!chosenPaths || !firstPath) return null;
    lastFolder = request.wanted === 'folder' ? firstPath : dirname(firstPath);
    return chosenPaths;
  }

  function show(request: Asked): Promise<string[] | null> {
    const answer = lastAnswer.then(() => open(request));
    lastAnswer = answer.catch(() => undefined);
    return answer;
  }

  const dialogs: Pick<DesktopWindow, 'chooseFile' | 'chooseFiles' | 'chooseFolder' | 'chooseSaveFile'> = {
    chooseFile: async ({ title = 'Open a file', filters = [] }) =>
      (await show({ title, filters, wanted: 'file' }))?.[0] ?? null,
    chooseFiles: ({ title = 'Open files', filters = [] }) => show({ title, filters, wanted: 'files' }),
    chooseFolder: async ({ title = 'Choose a folder', mayCreate }) =>
      (await show({ title, filters: [], wanted: 'folder', mayCreate }))?.[0] ?? null,
    chooseSaveFile: async ({ title = 'Save', proposedName, filter }) =>
      (await show({ title, filters: [filter], wanted: 'save', proposedName }))?.[0] ?? null,
  };
  return { dialogs, look, choose };
}
