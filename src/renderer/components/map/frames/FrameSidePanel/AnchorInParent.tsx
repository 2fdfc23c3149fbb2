/*
 * Shows how a nested map lies in its parent and offers two ways to change that: solve from
 * placements, look at the preview and apply it, or type a scale and rotation. Both go through one
 * useAction, so they share busy and failure, and a successful write closes preview and form. The
 * numbers shown come from the frame prop, so they change when the page hands down a new frame, not
 * when a request answers. The typed fields stay text until the form is submitted.
 */
import { useState } from 'react';
import { counted } from '../../../../../shared/common/counted';
import {
  anchorSetSentence,
  fanOutForecast,
  manualAnchorRefusal,
  scaleText,
} from '../../../../../shared/map/frames/anchorWords';
import type { ChildAnchorPreview, ChildAnchorSummary } from '../../../../../shared/types/map/frames';
import type { MapFrame } from '../../../../../shared/types/map/map';
import { useAction } from '../../../../hooks/useAction';
import { Button } from '../../../shared/buttons/Button';
import { Field } from '../../../shared/fields/Field';
import { Failure } from '../../../shared/status/Failure';
import { Note } from '../../../shared/status/Note';
import { Inset } from '../../places/Inset';
import { PanelGroup } from '../../places/PanelGroup';

/** The two that write answer once the page has read the frame again. */
export interface AnchorRequests {
  onPreview(): Promise<ChildAnchorPreview>;
  onApply(): Promise<ChildAnchorSummary>;
  onSetManual(scale: number, rotationDeg: number): Promise<ChildAnchorSummary>;
}

/** How a nested map lies in its parent: solved from the author's placements, or typed. */
export function AnchorInParent({ frame, onPreview, onApply, onSetManual }: AnchorRequests & { frame: MapFrame }) {
  const { anchorScale, anchorRotationDeg, anchorTx, anchorTy } = frame;
  // null means no preview. While there is one, it takes the place of the Solve and Set buttons.
  const [preview, setPreview] = useState<ChildAnchorPreview | null>(null);
  const [result, setResult] = useState<string | null>(null);
  const [typing, setTyping] = useState(false);
  const [scale, setScale] = useState('');
  const [rotation, setRotation] = useState('');

  // The old result goes before the step runs, so a failure doesn't stand beside the sentence of an
  // earlier success.
  const { run, busy, failure, setFailure } = useAction(async (step: () => Promise<void>) => {
    setResult(null);
    await step();
  });
  const solve = () => run(async () => setPreview(await onPreview()));
  // These updates wait for the answer, so a refused or failed request leaves the preview or the
  // typed form open for another try.
  const write = (request: () => Promise<ChildAnchorSummary>) =>
    run(async () => {
      setResult(anchorSetSentence(await request()));
      setPreview(null);
      setTyping(false);
    });
  // Number reads “1.5” as 1.5, “abc” as NaN and an empty field as 0, and the check judges these
  // numbers, not the text. The throw inside write becomes the action's failure, with no request
  // sent.
  const setTyped = () =>
    write(() => {
      // What is no number can't cross to the main process, which would otherwise refuse it in the same words.
      const refusal = manualAnchorRefusal(Number(scale), Number(rotation));
      if (refusal) throw new Error(refusal);
      return onSetManual(Number(scale), Number(rotation));
    });
  // Opening and closing both refill the fields from the frame: after typing 2 and cancelling, the
  // next opening shows the stored scale again. The old result and failure go too, as they belong
  // to an earlier attempt.
  function toggleTyping(): void {
    setTyping(!typing);
    setScale(String(anchorScale));
    setRotation(String(anchorRotationDeg));
    setResult(null);
    setFailure(null);
  }

  return (
    <PanelGroup title="Anchor in parent">
      <Note tone="plain">
        {`scale ${scaleText(anchorScale)} · rotation ${anchorRotationDeg.toFixed(1)}° · origin ${anchorTx.toFixed(1)}, ${anchorTy.toFixed(1)}`}
      </Note>
      {anchorScale === 1 && anchorRotationDeg === 0 && (
        <Note tone="warning">
          Still at the identity scale/rotation — never solved. This frame's own map is unaffected, but anything resolved{' '}
          <em>across</em> frames through it (a dot's globe position, cross-frame distance) is approximate until you
          solve or set the anchor.
        </Note>
      )}
      {preview ? (
        <Preview preview={preview} busy={busy} onApply={() => void write(onApply)} onClose={() => setPreview(null)} />
      ) : (
        <div className="flex flex-wrap gap-2">
          <Button small disabled={busy} onClick={() => void solve()}>
            Solve anchor from placements
          </Button>
          <Button small disabled={busy} aria-expanded={typing} onClick={toggleTyping}>
            Set…
          </Button>
        </div>
      )}
      {typing && (
        <Inset>
          <Note>
            Set the anchor directly when you know it (parent-units per frame-unit, and how far the frame's map is
            rotated). The frame's origin is unchanged — it stays at the place it was nested on. The result is still
            provisional.
          </Note>
          <div className="grid grid-cols-2 gap-2">
            <Field label="Scale" value={scale} onChange={setScale} />
            <Field label="Rotation °" value={rotation} onChange={setRotation} />
          </div>
          <Decision
            label="Set anchor"
            busy={busy}
            onConfirm={() => void setTyped()}
            onCancel={() => setTyping(false)}
          />
        </Inset>
      )}
      <Failure sentence={failure} />
      {result && <Note role="status">{result}</Note>}
    </PanelGroup>
  );
}

function Preview({
  preview,
  busy,
  onApply,
  onClose,
}: {
  preview: ChildAnchorPreview;
  busy: boolean;
  onApply(): void;
  onClose(): void;
}) {
  const { registrable, warnings, kind, pairs, parentFrameName, maxResidualLocal } = preview;
  // A solve that can't be registered ends here, with its warnings and a button to close it, and no
  // way to apply it.
  if (!registrable) {
    return (
      <Inset>
        <Note role="status" tone="warning">
          {warnings.join('\n')}
        </Note>
        <Button small onClick={onClose}>
          Dismiss
        </Button>
      </Inset>
    );
  }
  // One pair gives two coordinates, enough for the two of the offset; scale and rotation would
  // take a second pair. Other kinds add nothing to the residual line.
  const ofOnePair = kind === 'translation' ? ' — one pair positions the frame but cannot determine its scale.' : '';
  return (
    <Inset>
      <p role="status">{`${kind} solve from ${counted(pairs.length, 'control pair')} in ${parentFrameName ?? 'the parent'}.`}</p>
      <ul className="list-inside list-disc text-muted">
        {pairs.map(({ placeId, name, positionSource }) => (
          <li key={placeId}>{`${name} (${positionSource})`}</li>
        ))}
      </ul>
      <p>{`Worst residual: ${maxResidualLocal.toFixed(3)} parent-local units${ofOnePair}`}</p>
      <p>{fanOutForecast(preview)}</p>
      <Decision label="Apply anchor" busy={busy} onConfirm={onApply} onCancel={onClose} />
    </Inset>
  );
}

/**
 * Serves both the typed form and the preview. busy disables Cancel too, so neither can be closed
 * from here while a write is under way.
 */
const Decision = ({
  label,
  busy,
  onConfirm,
  onCancel,
}: {
  label: string;
  busy: boolean;
  onConfirm(): void;
  onCancel(): void;
}) => (
  <div className="flex gap-2">
    <Button small tone="accent" disabled={busy} onClick={onConfirm}>
      {label}
    </Button>
    <Button small tone="quiet" disabled={busy} onClick={onCancel}>
      Cancel
    </Button>
  </div>
);
