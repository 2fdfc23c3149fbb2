import { counted } from '../../../../shared/common/counted';
import { LIST_LABEL } from '../../../../shared/records/knowledgeSidebar';
import {
  BRIEF_SECTION_LABEL,
  type BriefNotices,
  type BriefPreview,
  type BriefSectionMeasure,
} from '../../../../shared/types/writing/brief';
import { Section } from '../../shared/layout/Section';
import { Stack } from '../../shared/layout/Stack';
import { type Column, Table } from '../../shared/lists/Table';
import { VirtualList } from '../../shared/lists/VirtualList';
import { Callout } from '../../shared/status/Callout';
import { Note } from '../../shared/status/Note';
import { CollectedBlock } from './CollectedBlock';

const COLUMNS: Column<BriefSectionMeasure>[] = [
  { heading: 'Section', cell: ({ section }) => BRIEF_SECTION_LABEL[section] },
  {
    heading: 'Rows',
    numeric: true,
    // It breaks where the room is narrow: the last column would be pushed out of view.
    cell: ({ rows, omitted }) =>
      omitted ? (
        <span className="whitespace-normal">
          {`${rows} (+${omitted} `}
          <span className="whitespace-nowrap">left out)</span>
        </span>
      ) : (
        rows
      ),
  },
  { heading: 'Characters', numeric: true, cell: ({ characters }) => characters.toLocaleString() },
  { heading: '≈ tokens', numeric: true, cell: ({ estimatedTokens }) => estimatedTokens.toLocaleString() },
];

function summaryLine({ report, collected }: BriefPreview): string {
  const cast = collected
    .filter(({ kind, final }) => kind !== 'event' && final.length > 0)
    .map(({ kind, final }) => `${final.length} ${LIST_LABEL[kind].toLowerCase()}`);
  return [
    `${cast.join(' · ') || 'Nobody'} in the cast`,
    `${report.factCount} facts`,
    `${counted(report.priorChapterCount, 'chapter')} behind it`,
    `${report.characters.toLocaleString()} characters`,
    `≈${report.estimatedTokens.toLocaleString()} tokens`,
  ].join(' · ');
}

/** What a brief would carry, before anything is sent. */
export function BriefAccount({ preview, disabled }: { preview: BriefPreview; disabled: boolean }) {
  const { report, collected, excerpt, truncated } = preview;
  return (
    <>
      <Stack>
        <Note tone="plain">{summaryLine(preview)}</Note>
        <Table label="Sections of the brief" columns={COLUMNS} rows={report.sections} rowKey={(row) => row.section} />
      </Stack>
      <Notices notices={report.notices} />
      <Section title="What this run will carry">
        {collected.map((ofKind) => (
          <CollectedBlock
            key={ofKind.kind}
            collected={ofKind}
            isWrittenBefore={report.notices.isWrittenBefore}
            disabled={disabled}
          />
        ))}
      </Section>
      <Section title={truncated ? 'How it opens' : 'The whole brief'}>
        <pre
          // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls has to be reached by keyboard
          tabIndex={0}
          className="max-h-72 overflow-y-auto rounded-md border border-border bg-surface p-4 font-mono text-xs leading-relaxed wrap-anywhere whitespace-pre-wrap"
        >
          {excerpt}
        </pre>
        {truncated && (
          <Note>{`Showing the first ${excerpt.length.toLocaleString()} characters. Export to read all of it.`}</Note>
        )}
      </Section>
    </>
  );
}

function Notices({ notices }: { notices: BriefNotices }) {
  const { suspectedDuplicates, noIntent, draftWithheld, castSummarised, inferredFacts, truncated } = notices;
  return (
    <Stack>
      {suspectedDuplicates.length > 0 && (
        <Callout
          tone="warning"
          title={`${counted(suspectedDuplicates.length, 'set')} of names in this brief may be the same person or place:`}
        >
          <VirtualList
            label="Names that may be one"
            look="lines"
            height="short"
            rows={suspectedDuplicates}
            rowKey={({ kind, sharedName }) => `${kind} ${sharedName}`}
            renderRow={({ refs }) => <span className="font-serif">{refs.join(' · ')}</span>}
          />
          <p>
            Nothing was merged. Settle them on the Identity page if they are one — the brief will stop asking once you
            have.
          </p>
        </Callout>
      )}
      {noIntent && (
        <Note tone="warning">
          No intent recorded for this chapter — everything else here is derived, but what it is FOR only you can say.
          Add it on the Chapter page.
        </Note>
      )}
      {draftWithheld && (
        <Note tone="warning">
          This chapter has prose and the brief is leaving it out — the AI will not see what you have already written.
        </Note>
      )}
      {castSummarised > 0 && (
        <Note>{`${castSummarised} of the cast carry their name and one line instead of their facts, to keep the brief inside a local model's window. The ones kept in full are those the recent prose has most to say about. Nothing was deleted — it is all still in the bible.`}</Note>
      )}
      {inferredFacts > 0 && (
        <Note>{`${inferredFacts} of these facts are the tool's inferences, marked wherever they appear.`}</Note>
      )}
      {truncated.length > 0 && (
        <Note tone="warning">{`Truncated: ${truncated.map((section) => BRIEF_SECTION_LABEL[section]).join(', ')} — the brief states what it left out.`}</Note>
      )}
    </Stack>
  );
}
