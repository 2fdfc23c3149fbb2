import { PanelSection } from '../../audits/frame/AuditFrame';
import { Button } from '../../shared/buttons/Button';
import { FindingCounts } from '../../shared/findings/FindingActions';
import { Note } from '../../shared/status/Note';

/** Stands among the other audits, and leads to the tab where the movement findings are. */
export function MovementFindingsPointer({
  title,
  active,
  setAside,
  onOpen,
}: {
  title: string;
  /** Null while the audit runs. */
  active: number | null;
  setAside: number;
  onOpen(): void;
}) {
  const counts =
    active === null ? <Note>Running continuity checks…</Note> : <FindingCounts active={active} dismissed={setAside} />;
  return (
    <PanelSection title={title} aside={counts}>
      <Button tone="link" className="text-sm" onClick={onOpen}>
        Movement findings now live in the Timeline tab, beside the editor that fixes them — open them →
      </Button>
    </PanelSection>
  );
}
