import { defaultPanelWidths } from '../../src/shared/app/panelWidths';
import type { SeriesRecord } from '../../src/shared/types/app/series';
import type { TaskRecord } from '../../src/shared/types/app/task';
import type { Appearance } from '../../src/shared/types/ipc/settings';
import type { BookRecord } from '../../src/shared/types/sections/book';
import type { LineageRow, RosterEntry } from '../../src/shared/types/sections/section';
import type { Answers, Push } from './kit';

const stamps = { createdAt: '2026-01-01T00:00:00.000Z', updatedAt: '2026-01-01T00:00:00.000Z' };

export function seriesNamed(name: string, description = ''): SeriesRecord {
  const slug = name.toLowerCase().replace(/[^a-z0-9]+/g, '-');
  const folder = `/home/ada/.config/taleweft/series/${slug}`;
  return {
    id: slug,
    name,
    slug,
    description,
    dbPath: `${folder}/taleweft.db`,
    screenwritersDir: `${folder}/screenwriters`,
    ...stamps,
  };
}

export const task = (changes: Partial<TaskRecord>): TaskRecord => ({
  id: 'a',
  kind: 'ingest',
  series: 'The Salt Road',
  seriesPath: seriesNamed('The Salt Road').dbPath,
  title: 'Ingest salt.md',
  startedAt: '2026-01-01T10:00:00.000Z',
  updatedAt: '2026-01-01T11:15:05.000Z',
  stage: 'extract',
  detail: '',
  state: 'running',
  logPath: '/logs/a.log',
  cancellable: true,
  ...changes,
});

export interface Shelf {
  series: SeriesRecord[];
  open: SeriesRecord | null;
  books: BookRecord[];
  roster: RosterEntry[];
  lineage: LineageRow[];
  look: Appearance;
}

export const emptyShelf = (): Shelf => ({
  series: [],
  open: null,
  books: [],
  roster: [],
  lineage: [],
  look: { textScale: 100, theme: 'dark', panelWidths: defaultPanelWidths(), sweepAxis: 'scene-order' },
});

/** A main process that keeps its series in memory, with the order of answers and pushes that the real one has. */
export const standIn =
  (shelf: Shelf, more: Answers = {}) =>
  (push: Push): Answers => {
    const found = (id: string): SeriesRecord => {
      const series = shelf.series.find((one) => one.id === id);
      if (!series) throw new Error(`Error invoking remote method 'series': Error: Series not found: ${id}`);
      return series;
    };
    async function open(series: SeriesRecord): Promise<SeriesRecord> {
      shelf.open = series;
      await push('series:switched', series);
      return series;
    }
    return {
      'app:identity': () => ({
        version: '0.22.0',
        dataRoot: '/home/ada/.config/taleweft',
        dataRootIsDefault: true,
        packaged: true,
      }),
      'appearance:get': () => shelf.look,
      'appearance:set': (changes) => {
        if (typeof changes === 'object') Object.assign(shelf.look.panelWidths, changes.panelWidths);
        return shelf.look;
      },
      'task:list': () => [],
      'series:list': () => shelf.series,
      'series:getActive': () => shelf.open,
      'series:create': ({ name, description }) => {
        const created = seriesNamed(name, description);
        shelf.series = [...shelf.series, created];
        return open(created);
      },
      'series:switch': (id) => open(found(id)),
      'series:update': (id, changes) => {
        const changed = { ...found(id), ...changes };
        shelf.series = shelf.series.map((one) => (one.id === id ? changed : one));
        if (shelf.open?.id === id) shelf.open = changed;
        return changed;
      },
      'series:delete': (id) => {
        shelf.series = shelf.series.filter((one) => one.id !== id);
        return { ok: true, slug: id, removedDir: '' };
      },
      'series:export': (id) => ({
        destPath: `/home/ada/Documents/${id}`,
        documentCount: 1,
        bibleFiles: ['characters.md', 'locations.md'],
        imageCount: 0,
      }),
      'book:list': () => shelf.books,
      'chapter:list': () => [],
      'roster:list': () => shelf.roster,
      'section:lineage': () => shelf.lineage,
      'section:listTyped': () => [],
      ...more,
    };
  };
