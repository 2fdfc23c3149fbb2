import type { ComponentProps, ReactNode } from 'react';
import { Note } from '../../shared/status/Note';
import { NamedOnlyDrawer } from '../findings/NamedOnlyDrawer';
import { FindingEndActionsContext, type NamedOnly } from '../findings/useNamedOnly';
import { MoverEditorBlock } from '../movers/MoverEditorBlock';
import { MoverSelectedBlock } from '../movers/MoverSelectedBlock';
import type { MoverEditor } from '../movers/useMoverEditor';
import { TimelineTabPane } from './TimelineTabPane';

/** The Timeline tab of either map, with its findings beside the editor that mends them. Its child is the map's audit panel. */
export function MovementTab({
  ed,
  namedOnly,
  findingCount,
  findingNote,
  children,
  ...pane
}: Pick<ComponentProps<typeof TimelineTabPane>, 'emptyNote' | 'onOpenMovers'> & {
  ed: MoverEditor;
  namedOnly: NamedOnly;
  /** Null while the audit runs. */
  findingCount: number | null;
  /** Why the end of a finding didn't open. */
  findingNote: string | null;
  children: ReactNode;
}) {
  const { c } = ed;
  const body = (
    <FindingEndActionsContext value={namedOnly}>
      <div className="space-y-3">
        {children}
        <NamedOnlyDrawer namedOnly={namedOnly} events={c.events} />
      </div>
    </FindingEndActionsContext>
  );
  return (
    <TimelineTabPane
      {...pane}
      c={c}
      findings={{ summary: `Movement findings · ${findingCount ?? 'checking…'}`, body }}
      selectedLine={
        <>
          {/* The editor tells of its own failures. */}
          {findingNote && findingNote !== ed.moverError && (
            <Note role="status" tone="warning">
              {findingNote}
            </Note>
          )}
          <MoverSelectedBlock ed={ed} />
        </>
      }
      editor={ed.editorOpen && <MoverEditorBlock ed={ed} />}
      onPickEvent={({ seqIndex }) => c.scrubTo(seqIndex)}
    />
  );
}
