import { useMemo, useState } from 'react';
import { selectedRefsOfKind } from '../../../../shared/records/briefSelection';
import { LIST_LABEL } from '../../../../shared/records/knowledgeSidebar';
import type { RosterEntry } from '../../../../shared/types/sections/section';
import {
  BRIEF_SELECTION_KINDS,
  type BriefOptions,
  DEFAULT_BRIEF_OPTIONS,
} from '../../../../shared/types/writing/brief';
import { useRequest } from '../../../hooks/useRequest';
import { readRoster } from '../../../stores/productionStore';
import { forgetWrittenScene } from '../../../stores/sceneWriting';
import { useWritingStore } from '../../../stores/writingStore';
import { Button } from '../../shared/buttons/Button';
import { Section } from '../../shared/layout/Section';
import { Stack } from '../../shared/layout/Stack';
import { Callout } from '../../shared/status/Callout';
import { Loaded } from '../../shared/status/Loaded';
import { Note } from '../../shared/status/Note';
import { BriefAccount } from './BriefAccount';
import { BriefOptionFields } from './BriefOptionFields';
import { useBriefActions } from './useBriefActions';
import { useBriefPreview } from './useBriefPreview';
import { WritingRequest } from './WritingRequest';

function chapterLabel({ position, title, isVariant }: RosterEntry): string {
  if (position === null) return `${title} — not in this order yet`;
  return `${position}. ${title}${isVariant ? ' (an alternate version)' : ''}`;
}

const NO_CHAPTERS = (
  <p>
    No chapters yet. Create one with <strong>+ New chapter</strong> in the Writer's Room, and it can be briefed straight
    away — a brief is for a chapter that has not been written.
  </p>
);

/** Shows what a brief made of the author's ticks would carry, exports it, and has a scene written from it. */
export function BriefPanel({
  bookId,
  arrangementId,
  arrangementName,
  revision,
  targetChapterId: chapterId,
}: {
  bookId: string;
  /** Null for the book's working arrangement. */
  arrangementId: string | null;
  arrangementName: string;
  /** Raised whenever the chapters change. */
  revision: number;
  targetChapterId: string | null;
}) {
  const roster = useRequest(() => readRoster(bookId, arrangementId), [bookId, arrangementId], [revision]);
  const selection = useWritingStore((store) => store.selection);
  const [options, setOptions] = useState(DEFAULT_BRIEF_OPTIONS);
  function change(changes: Partial<BriefOptions>): void {
    forgetWrittenScene();
    setOptions((last) => ({ ...last, ...changes }));
  }
  const subject = useMemo(
    () => ({ chapterId, arrangementId, revision, options: { ...options, selection, explicitOnly: true } }),
    [chapterId, arrangementId, revision, options, selection],
  );
  const preview = useBriefPreview(subject);
  const actions = useBriefActions(subject);
  const isExporting = actions.exporting.busy;
  const chapter = roster.data?.find((entry) => entry.chapterId === chapterId);

  return (
    <Loaded request={roster} empty={NO_CHAPTERS}>
      {() => (
        <Section title="Brief for the chapter selected above">
          <div className="space-y-6">
            <Stack>
              {chapter ? (
                <p className="font-serif text-lg wrap-anywhere text-text-strong">{chapterLabel(chapter)}</p>
              ) : (
                <p>Choose a chapter above and its brief appears here.</p>
              )}
              <Note>{`The brief looks back from here in “${arrangementName}”, and marks what your reader learns only later. Change the chapter at the top of the page and this brief follows.`}</Note>
            </Stack>
            <BriefOptionFields options={options} disabled={isExporting} onChange={change} />
            {selection.length > 0 && <SelectionSummary disabled={isExporting} />}
            {chapterId !== null && (
              <Loaded request={preview} loadingWords="Assembling…">
                {(shown) => <BriefAccount preview={shown} disabled={isExporting} />}
              </Loaded>
            )}
            <WritingRequest subject={subject} actions={actions} onCastDepth={(castDepth) => change({ castDepth })} />
          </div>
        </Section>
      )}
    </Loaded>
  );
}

function SelectionSummary({ disabled }: { disabled: boolean }) {
  const selection = useWritingStore((store) => store.selection);
  const counts = BRIEF_SELECTION_KINDS.flatMap((kind) => {
    const count = selectedRefsOfKind(selection, kind).length;
    return count > 0 ? [`${count} ${LIST_LABEL[kind].toLowerCase()}`] : [];
  });
  const clear = (
    <Button
      small
      hint={`Release all ${selection.length} chosen rows`}
      disabled={disabled}
      onClick={() => useWritingStore.getState().clearSelection()}
    >
      {`Clear all ${selection.length}`}
    </Button>
  );
  return (
    <Callout tone="muted" title={`Chosen from the Writer’s Room: ${counts.join(' · ')}`} actions={clear}>
      <p>The run carries exactly what is checked, here and in the Knowledge Base; anything unchecked is left out.</p>
    </Callout>
  );
}
