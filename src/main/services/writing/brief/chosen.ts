import type { NoteKind, SecretProfile } from '../../../../shared/types/records/records';
import {
  BRIEF_CHOSEN_KINDS,
  type BriefChosenKind,
  type BriefChosenRow,
  type BriefOptions,
} from '../../../../shared/types/writing/brief';
import { listDrafts } from '../../../db/queries/records/drafts';
import { listNotes } from '../../../db/queries/records/roleRefNotes';
import { listSecretProfiles } from '../../../db/queries/records/secretProfiles';
import { listStoryArcs } from '../../../db/queries/records/storyArcs';
import { withoutRefused } from '../../facts/refusedValues';
import { ifFilled, joinFilled } from './briefText/markup';
import { applyTicks } from './ticks';

const secretBody = ({ content, keeper, keptFrom, knownBy, stakes, revelation }: SecretProfile): string =>
  joinFilled(
    [
      content,
      ifFilled('Kept by ', keeper, '.'),
      ifFilled('Kept from ', keptFrom.join(', '), '.'),
      ifFilled('Known by ', knownBy.join(', '), '.'),
      ifFilled('Stakes: ', stakes),
      ifFilled('How it comes out: ', revelation),
    ],
    ' ',
  );

const notesOf = (kind: NoteKind) =>
  withoutRefused(kind, listNotes(kind)).map(({ name, content }): [string, string] => [name, content]);

const BODIES: Record<BriefChosenKind, () => [name: string, body: string][]> = {
  arc: () => withoutRefused('story_arc', listStoryArcs()).map(({ name, summary }) => [name, summary]),
  secret: () => withoutRefused('secret', listSecretProfiles()).map((secret) => [secret.name, secretBody(secret)]),
  draft: () => listDrafts().map(({ filename, content }) => [filename, content ?? '']),
  role: () => notesOf('role'),
  reference: () => notesOf('reference'),
};

/** Records that no brief takes by itself: they are carried when ticked, and only counted otherwise. */
export function gatherChosen(options: BriefOptions) {
  const kinds = BRIEF_CHOSEN_KINDS.map((kind) => {
    const bodies = new Map(BODIES[kind]());
    const { carried, notice } = applyTicks(kind, [], options, bodies);
    return {
      rows: carried.map((name): BriefChosenRow => ({ kind, name, body: bodies.get(name) ?? '' })),
      notices: notice ? [{ ...notice, beyondDerived: 0 }] : [],
      notCarried: { kind, count: bodies.size - carried.length },
    };
  });
  return {
    rows: kinds.flatMap(({ rows }) => rows),
    notices: kinds.flatMap(({ notices }) => notices),
    notCarried: kinds.map(({ notCarried }) => notCarried),
  };
}
