/*
 * Draws the two ways in which a deleted record can return, as panes that share the same inputs and
 * both end by handing a name to `onDone`. The pane for a deleted record first asks for a preview
 * and draws its button only inside the answer, so nobody confirms before seeing what returns and
 * what stays behind. The pane for a disowned record needs no preview and explains the outcome in
 * fixed text. In both, `onDone` runs only after the call to `taleweft.history` has resolved, so a
 * failed call leaves the caller untold.
 */
import { fieldLabel } from '../../../shared/history/fieldLabels';
import { useAction } from '../../hooks/useAction';
import { useRequest } from '../../hooks/useRequest';
import { Button } from '../shared/buttons/Button';
import { Toolbar } from '../shared/layout/Toolbar';
import { Callout } from '../shared/status/Callout';
import { Failure } from '../shared/status/Failure';
import { Loaded } from '../shared/status/Loaded';
import { Note } from '../shared/status/Note';
import { FieldRows } from './FieldRows';
import { LeftOut } from './LeftOut';
import { Value } from './Value';

interface WayBack {
  kind: string;
  subjectRef: string;
  /** Hears the name under which the record is back. */
  onDone(name: string): void;
}

/** The way back for a deleted record. */
export function BringBackPane({ kind, subjectRef, onDone }: WayBack) {
  const record = { kind, ref: subjectRef };
  // Reading the preview changes nothing by itself: the write happens in `bringBack` below, from
  // the same `record`, so what is shown and what is brought back concern one record.
  const request = useRequest(() => taleweft.history.bringBackPreview(record), [kind, subjectRef]);
  // The name comes from the answer of the call and not from `subjectRef`, because the record may
  // have to return under another name when its own is taken.
  const bringBack = useAction(async () => onDone(await taleweft.history.bringBack(record)));
  // A failure takes the place of the preview and its button, whereas `PutBackProposedPane` shows
  // it above a button that stays. Both hooks stand before this return, since React needs the same
  // hooks to run in every render.
  if (bringBack.failure) return <Failure sentence={bringBack.failure} />;
  return (
    <Loaded request={request} loadingWords="Working out what comes back…">
      {({ comesBackAs, ...preview }) => (
        <>
          {comesBackAs !== subjectRef && (
            <Callout tone="warning">
              {`Another record is named “${subjectRef}” now, so this one comes back as “${comesBackAs}”. Both are kept. You can rename it afterwards.`}
            </Callout>
          )}
          <Note tone="plain">
            {preview.changes.length === 1 ? 'This comes back:' : `These ${preview.changes.length} come back:`}
          </Note>
          <FieldRows
            rows={preview.changes.map(({ field, then: valueThen }) => ({
              field,
              label: fieldLabel(kind, field),
              values: [<Value key={field} v={valueThen} selfName={subjectRef} field={field} />],
            }))}
          />
          <LeftOut title="Does not come back:" kind={kind} preview={preview} order={['ties', 'pictures', 'fields']} />
          <Note>Its whole History comes back with it, with this as the newest entry.</Note>
          <Button tone="primary" busy={bringBack.busy && 'Bringing it back…'} onClick={() => bringBack.run()}>
            Bring it back
          </Button>
        </>
      )}
    </Loaded>
  );
}

/** The way back for a disowned one. */
export function PutBackProposedPane({
  kind,
  subjectRef,
  onDone,
  onOpenIdentity,
}: WayBack & { onOpenIdentity(): void }) {
  const putBack = useAction(async () => onDone(await taleweft.history.putBackProposed({ kind, ref: subjectRef })));
  return (
    <>
      <p>
        You disowned this. Putting it back undoes the Disown, exactly as Undo does on the Identity queue (Decisions
        made): the record returns, with any fields you salvaged from it, and the name is no longer marked false.
      </p>
      <p>
        It comes back <strong>proposed, not in canon</strong>. To make it canon, mark it on the Ratification page.
      </p>
      <Failure sentence={putBack.failure} />
      <Toolbar>
        <Button tone="primary" busy={putBack.busy && 'Putting it back…'} onClick={() => putBack.run()}>
          Put back as proposed
        </Button>
        <Button tone="link" className="self-center text-sm" onClick={onOpenIdentity}>
          Or open the Identity queue (Decisions made)
        </Button>
      </Toolbar>
    </>
  );
}
