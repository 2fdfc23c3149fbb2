import { counted } from '../../../shared/common/counted';
import type { TwoReadingsView } from '../../../shared/types/disclosure/disclosure';
import { Section } from '../shared/layout/Section';
import { VirtualList } from '../shared/lists/VirtualList';
import { Callout } from '../shared/status/Callout';
import { Note } from '../shared/status/Note';

interface Props {
  readings: TwoReadingsView;
  factLabel: ReadonlyMap<string, string>;
}

/** An attentive and a casual reader at the same chapter. A refusal to compare them is an answer, and no error. */
export function TwoReadings({ readings, factLabel }: Props) {
  const { census, refusal, unpairable } = readings;
  return (
    <Section title="The two readings">
      <Note>
        An attentive reader notices the earliest words that support a moment; a casual one only what is stated outright.
        The difference can only show on the <i>recognised</i> half — whether the text put something on the page is not a
        matter of attention.
      </Note>
      <Note>
        <b>{`attentive ${census.attentive}`}</b> · <b>{`casual ${census.casual}`}</b>
        {` · reader-independent ${census.independent}`}
      </Note>
      {refusal ? <Callout tone="muted">{refusal}</Callout> : <Differences readings={readings} factLabel={factLabel} />}
      {unpairable.length > 0 && (
        <Note>
          {`${counted(unpairable.length, 'fact')} could not be paired across the two readings at all — one side has no event, or the two cannot be ordered. They are in neither count above.`}
        </Note>
      )}
    </Section>
  );
}

function Differences({ readings: { divergent, agreed }, factLabel }: Props) {
  return (
    <>
      <Note tone="plain">
        {`${divergent.length} of ${counted(divergent.length + agreed, 'comparable fact')} land differently for the two readers.`}
        {divergent.length === 0 &&
          ' On this book the reading changes nothing the tool can see — which is a measurement, not a missing result.'}
      </Note>
      {divergent.length > 0 && (
        <VirtualList
          label="Facts that land differently"
          look="lines"
          height="short"
          rows={divergent}
          rowKey={({ factId, eventKind }) => `${factId} ${eventKind}`}
          renderRow={({ factId, eventKind, attentiveBucket, casualBucket }) => (
            <>
              <p className="font-serif wrap-anywhere text-text-strong">{factLabel.get(factId) ?? factId}</p>
              <Note>{`${eventKind} · attentive: ${attentiveBucket} · casual: ${casualBucket}`}</Note>
            </>
          )}
        />
      )}
    </>
  );
}
