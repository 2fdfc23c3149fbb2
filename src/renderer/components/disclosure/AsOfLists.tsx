import { counted } from '../../../shared/common/counted';
import { placeInWords } from '../../../shared/disclosure/words';
import { KIND_LABEL } from '../../../shared/facts/provenanceWords';
import type { AsOfView, DisclosureEvent } from '../../../shared/types/disclosure/disclosure';
import { Section } from '../shared/layout/Section';
import { VirtualList } from '../shared/lists/VirtualList';
import { Note } from '../shared/status/Note';

/** By the ids of facts and of chapters. */
interface Labels {
  factLabel: ReadonlyMap<string, string>;
  chapterLabel: ReadonlyMap<string, string>;
}

interface Row {
  event: DisclosureEvent;
  /** Why it can't be placed. */
  reason?: string;
}

const toRow = (event: DisclosureEvent): Row => ({ event });

export function AsOfLists({ view: { told, untold, unordered, tally }, ...labels }: { view: AsOfView } & Labels) {
  return (
    <>
      <Bucket title="Told" hint="Your reader has read this." rows={told.map(toRow)} {...labels} />
      <Bucket
        title="Not yet told"
        hint="Still ahead of them — a spoiler if it appears before here."
        rows={untold.map(toRow)}
        {...labels}
      />
      <Bucket
        title="Cannot be placed"
        hint="These cannot be ordered against this cutoff at all — so they are in neither reading above."
        rows={unordered}
        {...labels}
      />
      <Note>
        {`${counted(tally.told + tally.untold + tally.unordered, 'disclosure')} in all. This view changes nothing — it is a reading, not an edit.`}
      </Note>
    </>
  );
}

function Bucket({ title, hint, rows, ...labels }: { title: string; hint: string; rows: Row[] } & Labels) {
  return (
    <Section title={`${title} (${rows.length})`} note={hint}>
      {rows.length === 0 ? (
        <Note>Nothing.</Note>
      ) : (
        <VirtualList
          label={title}
          look="lines"
          height="short"
          rows={rows}
          // An exposure that was worked out from the evidence has no id, and a fact has one at most.
          rowKey={({ event }) => event.id || event.factId}
          renderRow={(row) => <EventRow {...row} {...labels} />}
        />
      )}
    </Section>
  );
}

function EventRow({ event, reason, factLabel, chapterLabel }: Row & Labels) {
  const { factId, eventKind, position, source, note } = event;
  return (
    <>
      <p className="flex flex-wrap items-baseline justify-between gap-x-4 wrap-anywhere">
        <span className="font-serif text-text-strong">{factLabel.get(factId) ?? factId}</span>
        <span className="text-sm text-muted">
          {`${KIND_LABEL[eventKind]} · ${placeInWords(position, chapterLabel, reason === undefined)}`}
          {source === 'authored' && ' · you said so'}
        </span>
      </p>
      {note && (
        <Note>
          <i>{note}</i>
        </Note>
      )}
      {reason !== undefined && <Note tone="warning">{`Cannot be placed — ${reason}`}</Note>}
    </>
  );
}
