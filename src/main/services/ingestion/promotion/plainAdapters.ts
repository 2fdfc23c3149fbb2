import { asText } from '../../../../shared/common/unknownValues';
import { SINGLETON } from '../../../../shared/types/facts/bible';
import type { NoteKind } from '../../../../shared/types/records/records';
import { getDraft } from '../../../db/queries/records/drafts';
import { getNote } from '../../../db/queries/records/roleRefNotes';
import { getSetupPayoff } from '../../../db/queries/records/setupPayoffs';
import type { GraphClient } from '../../graph/GraphClient';
import { setAsideDeleted } from '../../history/setAside';
import { upsertSetupPayoffRows } from '../../records/chapterKnowledge';
import { saveDraftRows } from '../../records/draftGraph';
import { writeReferenceRows, writeRoleRows } from '../../records/roleRefGraph';
import { SERIES_BIBLE_SET_COLS, updateSeriesBibleRows } from '../../records/seriesBibleGraph';
import { type Adapter, type Payload, persistedStrings, requireCandidateName } from './adapter';
import { presentFields } from './enrichment';

/** These write what they are given, whoever's text it came from. What they aren't given stays. */

const contentOf = (payload: Payload): string => asText(payload.content) || asText(payload.text);

function pnum(value: unknown, byDefault: number): number {
  const number = typeof value === 'string' ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : byDefault;
}

const slug = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '') || 'untitled';

/** Two passages may bear one title, and neither replaces the other: the later gets "-2", "-3" before its ending. */
function keyFor(
  content: string,
  stem: string,
  ending: string,
  read: (key: string) => { content: string } | null,
): string {
  for (let number = 1; ; number += 1) {
    const key = `${stem}${number > 1 ? `-${number}` : ''}${ending}`;
    if ((read(key)?.content ?? content) === content) return key;
  }
}

export const setupPayoff: Adapter = (graph, { payload, title }) => {
  const setup = asText(payload.setup) || title;
  if (!setup) throw new Error('setup_payoff candidate has no setup (payload.setup and title both empty)');
  const given = presentFields(payload, ['introduced', 'payoff', 'payoffEpisode']);
  upsertSetupPayoffRows(graph, { ...getSetupPayoff(setup), ...given, setup });
  return { subjectKind: 'setup_payoff', subjectRef: setup, values: persistedStrings(given, 'setup_payoff') };
};

export const seriesBible: Adapter = (graph, { payload }) => {
  const keys = Object.keys(payload);
  if (!keys.some((key) => SERIES_BIBLE_SET_COLS.includes(key))) {
    throw new Error(
      `series_bible candidate has no settable fields — payload keys [${keys.join(', ')}] are all off-catalog, so the writer would persist nothing. Left unpromoted (retryable).`,
    );
  }
  const given = presentFields(payload, SERIES_BIBLE_SET_COLS);
  updateSeriesBibleRows(graph, given, 'tool');
  return { subjectKind: 'series_bible', subjectRef: SINGLETON, values: persistedStrings(given, 'series_bible') };
};

function writeNote(graph: GraphClient, kind: NoteKind, name: string, content: string): void {
  setAsideDeleted(kind, name);
  (kind === 'role' ? writeRoleRows : writeReferenceRows)(graph, name, content);
}

export const note =
  (kind: NoteKind): Adapter =>
  (graph, candidate) => {
    const name = requireCandidateName(candidate);
    const content = contentOf(candidate.payload);
    if (!content) throw new Error(`${kind} candidate has no content (payload.content/text both empty)`);
    writeNote(graph, kind, name, content);
    return { subjectKind: kind, subjectRef: name, values: { content } };
  };

export const draftProse: Adapter = (graph, { payload, title }) => {
  const content = contentOf(payload);
  if (!content) throw new Error('draft_prose candidate has no content (payload.content/text empty)');
  const wanted = asText(payload.filename) || (title && `${slug(title)}.md`);
  if (!wanted) throw new Error('draft_prose candidate has no filename basis (payload.filename and title empty)');
  const stem = wanted.replace(/\.\w+$/, '');
  const filename = keyFor(content, stem, wanted.slice(stem.length), getDraft);
  const stored = getDraft(filename);
  saveDraftRows(graph, {
    filename,
    episodeNumber: pnum(payload.episodeNumber, stored?.episodeNumber ?? 0),
    version: pnum(payload.version, stored?.version ?? 1),
    stage: asText(payload.stage) || stored?.stage || 'ingested',
    content,
  });
  return undefined;
};

export const commentary: Adapter = (graph, { payload, title, rationale }) => {
  const name = title || asText(payload.title);
  if (!name) throw new Error('commentary candidate has no name (title and payload.title both empty)');
  const content = contentOf(payload) || rationale;
  if (!content) throw new Error('commentary candidate has no content (payload.content/text and rationale empty)');
  writeNote(
    graph,
    'reference',
    keyFor(content, name, '', (key) => getNote('reference', key)),
    content,
  );
  return undefined;
};
