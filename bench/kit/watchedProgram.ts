import { type Application, until } from '../../test/window/kit';

/** The environment in which the program tells of its main loop and its memory. */
export const WATCHED = { NODE_OPTIONS: `--import=${new URL('watchProgram.mjs', import.meta.url).href}` };

const linesOf = ({ output }: Application) =>
  [...output().matchAll(/^watched (\S+) (\d+)\n/gm)].map(([, holdMs, bytes]) => ({
    holdMs: Number(holdMs),
    megabytes: Number(bytes) / 1024 ** 2,
  }));

/** Waits for the next line, and answers how many there are then. */
async function nextLine(application: Application): Promise<number> {
  const { length } = linesOf(application);
  await until(() => linesOf(application).length > length);
  return linesOf(application).length;
}

/** The longest hold of the program's main loop during `job`, and the memory that the program needs after it. */
export async function watchProgram(application: Application, job: () => Promise<unknown>) {
  const first = await nextLine(application);
  await job();
  const last = await nextLine(application);
  const holds = linesOf(application).slice(first, last);
  process.kill(application.pid, 'SIGUSR2');
  await nextLine(application);
  await nextLine(application);
  const { megabytes = Number.NaN } = linesOf(application).at(-1) ?? {};
  return { holdMs: Math.max(...holds.map(({ holdMs }) => holdMs)), megabytes };
}
