import { packetContents, reportLines } from '../../../../../shared/ingestion/packetWords';
import type { PacketOutline } from '../../../../../shared/types/ingestion/packet';
import { Button } from '../../../shared/buttons/Button';
import { Field } from '../../../shared/fields/Field';
import { bringIntoView } from '../../../shared/layout/bringIntoView';
import { Stack } from '../../../shared/layout/Stack';
import { Badge } from '../../../shared/status/Chip';
import { Note } from '../../../shared/status/Note';
import type { PacketReading } from './usePacketReading';

/** One packet on its way out to the author's AI, and its reply on the way back. */
export function PacketRow({ packet, reading }: { packet: PacketOutline; reading: PacketReading }) {
  const { index } = packet;
  const { reply, note, result } = reading.workOn(index);
  const isBeingRead = reading.beingRead === index;
  const contents = packetContents(packet);
  const isAnswered = packet.isAnswered || (result?.runId !== undefined && result.report.missing.length === 0);
  return (
    // A reply is thousands of lines that nobody reads: its box doesn't grow with it.
    <li aria-label={`Packet ${index}`} className="space-y-2 border-t border-border py-4 [&_textarea]:max-h-0">
      <div className="flex items-start gap-2">
        <p title={contents} className="line-clamp-3 min-w-0 grow text-sm text-muted">
          <strong className="mr-1 text-base font-semibold text-text-strong">Packet {index}</strong> {contents}
        </p>
        {isAnswered && <Badge tone="success">Answered</Badge>}
        <Button small onClick={() => reading.copy(index)}>
          Copy
        </Button>
        <Button small onClick={() => reading.save(index)}>
          Save…
        </Button>
      </div>
      <Field
        code
        hideLabel
        lines={3}
        label={`The reply to packet ${index}`}
        placeholder="Paste your AI's whole reply to this packet here"
        readOnly={isBeingRead}
        value={reply}
        onChange={(text) => reading.paste(index, text)}
      />
      <div className="flex items-center gap-3">
        <Button
          small
          disabled={(reading.busy && !isBeingRead) || reply.trim() === ''}
          busy={isBeingRead && 'Read this answer'}
          onClick={() => reading.accept(index)}
        >
          Read this answer
        </Button>
        <Note role="status" tone={note?.failed ? 'danger' : 'muted'}>
          {note?.text}
        </Note>
      </div>
      {result && (
        <Stack ref={bringIntoView}>
          {reportLines(result).map((line, at) => (
            <Note key={line} role="status" tone={at === 0 && result.runId ? 'success' : 'warning'}>
              {line}
            </Note>
          ))}
          {result.isDoubtful && (
            <Button small disabled={reading.busy} onClick={() => reading.accept(index, true)}>
              It belongs here: read it
            </Button>
          )}
        </Stack>
      )}
    </li>
  );
}
