import { belongsTo, blankTexts, endOfCall, importedPath } from '../../kit/codeText';
import { listSourceFiles, readSource } from '../../kit/sourceText';

/** Who uses whom in the main process. A handler is one line: what it does shows only in what it reaches. */

/** A declaration at the top of a file, or the registration of a channel; comments and texts are blanked. */
export interface Unit {
  file: string;
  name: string;
  code: string;
  /** The declarations that it calls or hands on, each with its position in `code`. */
  uses: { unit: Unit; at: number }[];
}

interface Registration extends Unit {
  isSeriesWrite: boolean;
}

export interface Program {
  declarations: Unit[];
  registrations: Registration[];
}

const DECLARATION = /^(?:export )?(?:async )?(?:function\*? |class |abstract class |const |let )(\w+|\{[^}]*\})/;

function declarationsIn(file: string, code: string): Unit[] {
  return code.split(/^(?=[a-z])/m).flatMap((statement) => {
    // A store takes its functions out of one object: const { get: getNote, list: listNotes } = …
    const names = DECLARATION.exec(statement)?.[1]?.match(/\w+\b(?!:)/g) ?? [];
    return names.map((name) => ({ file, name, code: statement, uses: [] }));
  });
}

function registrationsIn(file: string, source: string, code: string): Registration[] {
  return [...source.matchAll(/\bhandle(SeriesWrite)?\(\s*'([^']+)'/g)].map(({ 1: pinned, 2: name = '', index }) => ({
    file,
    name,
    code: code.slice(index, endOfCall(code, index)),
    uses: [],
    isSeriesWrite: pinned !== undefined,
  }));
}

/** Answers what a name means in a file. Behind an index file it is whatever is exported under that name. */
function scopeOf(file: string, source: string, byName: Map<string, Unit[]>) {
  const imports = new Map<string, { name: string; path: string }>();
  for (const [, names = '', specifier = ''] of source.matchAll(/^import (?!type )([^;]+?) from '(\.[^']*)'/gm)) {
    for (const [, name = '', alias = name] of names.matchAll(/(\*|\w+)(?: as (\w+))?/g)) {
      imports.set(alias, { name, path: importedPath(file, specifier) });
    }
  }
  const loadedLater = [...source.matchAll(/\bimport\('(\.[^']*)'\)/g)].map(([, path = '']) => importedPath(file, path));

  return (name: string, owner: string | undefined): Unit[] => {
    const imported = imports.get(owner ?? name);
    if (imported && (owner === undefined || imported.name === '*')) {
      const named = byName.get(owner === undefined ? imported.name : name) ?? [];
      const there = named.filter((unit) => belongsTo(unit.file, imported.path));
      return there.length > 0 ? there : named.filter(({ code }) => code.startsWith('export '));
    }
    return (byName.get(name) ?? []).filter((unit) =>
      unit.file === file ? owner === undefined : loadedLater.some((path) => belongsTo(unit.file, path)),
    );
  };
}

export function readProgram(): Program {
  const modules = listSourceFiles()
    .filter((file) => /^main\/(ipc-handlers|services|db)\//.test(file))
    .map((file) => {
      const source = readSource(file);
      const code = blankTexts(source);
      const registrations = file.startsWith('main/ipc-handlers/') ? registrationsIn(file, source, code) : [];
      return { file, source, registrations, declarations: declarationsIn(file, code) };
    });
  const declarations = modules.flatMap((module) => module.declarations);
  const byName = new Map<string, Unit[]>();
  for (const unit of declarations) byName.set(unit.name, [...(byName.get(unit.name) ?? []), unit]);

  for (const module of modules) {
    const meaningOf = scopeOf(module.file, module.source, byName);
    for (const user of [...module.declarations, ...module.registrations]) {
      const names = user.code.matchAll(/(?<=(\w*)(?<!\.)\.|)\b\w+\b(?!:)/g);
      user.uses = [...names].flatMap(({ 0: name, 1: owner, index: at }) =>
        meaningOf(name, owner).flatMap((unit) => (unit.code === user.code ? [] : [{ unit, at }])),
      );
    }
  }
  return { declarations, registrations: modules.flatMap((module) => module.registrations) };
}

/** The units that reach a goal, each with the names on its way there. */
export type Routes = Map<Unit, string[]>;

/** Finds whoever uses one of the `goals`, however indirectly; a unit that `stops` hides what lies behind it. */
export function routesTo(program: Program, goals: Routes, stops: (unit: Unit) => boolean = () => false): Routes {
  const users = new Map<Unit, Unit[]>();
  for (const user of [...program.declarations, ...program.registrations]) {
    for (const { unit } of user.uses) users.set(unit, [...(users.get(unit) ?? []), user]);
  }
  const routes = new Map([...goals].filter(([unit]) => !stops(unit)));
  for (const [unit, route] of routes) {
    for (const user of users.get(unit) ?? []) {
      if (!routes.has(user) && !stops(user)) routes.set(user, [user.name, ...route]);
    }
  }
  return routes;
}

export const goalsWhere = ({ declarations }: Program, isGoal: (unit: Unit) => boolean): Routes =>
  new Map(declarations.filter(isGoal).map((unit) => [unit, [unit.name]]));

/** A goal that was renamed would leave its search green for ever. */
export function goalNamed(program: Program, wanted: string): Routes {
  const goals = goalsWhere(program, ({ name }) => name === wanted);
  if (goals.size === 0) throw new Error(`Nothing is called ${wanted} any more: give seriesScopeSmoke its new name.`);
  return goals;
}
