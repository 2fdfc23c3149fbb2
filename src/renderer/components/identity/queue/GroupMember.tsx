import { memberHint, memberWeight } from '../../../../shared/identity/queueWords';
import type { IdentityQueueMember, MergeSubjectKind } from '../../../../shared/types/identity/identity';
import { FactProvenancePanel } from '../../facts/FactProvenancePanel';
import { Button } from '../../shared/buttons/Button';
import { Tick } from '../../shared/fields/Tick';
import { Note } from '../../shared/status/Note';

/** One name on a card, which opens to show what the bible says under it. */
export function GroupMember({
  kind,
  member,
  isTicked,
  isOpen,
  onTick,
  onOpen,
}: {
  kind: MergeSubjectKind;
  member: IdentityQueueMember;
  isTicked: boolean;
  isOpen: boolean;
  onTick(): void;
  onOpen(): void;
}) {
  return (
    <div className="border-b border-border first:border-t">
      <div className="flex items-center gap-3">
        <div className="min-w-0 grow">
          <Tick named label={member.name} checked={isTicked} onChange={onTick} />
        </div>
        <Button small tone="quiet" hint={memberHint(member)} aria-expanded={isOpen} onClick={onOpen}>
          {`${memberWeight(member)} ${isOpen ? '▾' : '▸'}`}
        </Button>
      </div>
      {isOpen && (
        // A main character's facts would push the verdicts many screens down.
        <div className="max-h-[50dvh] overflow-y-auto pb-3 pl-7">
          {member.facts === 0 ? (
            <Note>
              Nothing recorded under this name. It carries no facts and no citations — so merging it away loses nothing,
              and keeping it as canonical would keep an empty row.
            </Note>
          ) : (
            <FactProvenancePanel subjectKind={kind} subjectRef={member.name} />
          )}
        </div>
      )}
    </div>
  );
}
