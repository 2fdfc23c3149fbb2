import { useState } from 'react';
import { counted } from '../../../shared/common/counted';
import {
  type HeadingStyle,
  MANUSCRIPT_FORMAT_LABEL,
  type ManuscriptOptions,
  type ManuscriptReport,
} from '../../../shared/types/manuscript';
import { SECTION_NOUN } from '../../../shared/types/section';
import { useAction } from '../../hooks/useAction';
import { useRequest } from '../../hooks/useRequest';
import { useProductionStore } from '../../stores/productionStore';
import { Button } from '../shared/Button';
import { Choice } from '../shared/Choice';
import { Failure } from '../shared/Failure';
import { Tick } from '../shared/Tick';

const noun = SECTION_NOUN.toLowerCase();

const HEADINGS: Record<HeadingStyle, string> = {
  title: 'Titles',
  numbered: 'Numbers and titles',
  none: 'None',
};

/** The arrangement as one text: how it will read, what may want mending, and the way into a file. */
export function ManuscriptTab({
  bookId,
  arrangementId,
  options,
  onOptions,
}: {
  bookId: string;
  arrangementId: string;
  options: ManuscriptOptions;
  onOptions(options: ManuscriptOptions): void;
}) {
  const revision = useProductionStore(({ sectionsRevision }) => sectionsRevision);
  const { headingStyle, titlePage, format } = options;
  const shown = [arrangementId, headingStyle, titlePage, format, revision];
  const { data: preview, failure } = useRequest(
    () => taleweft.manuscript.preview(bookId, arrangementId, options),
    [arrangementId],
    shown,
  );

  // The file is named only beside the text that went into it.
  const text = shown.join();
  const [exported, setExported] = useState<{ text: string; file: string } | null>(null);
  const exporting = useAction(
    async () => {
      const answer = await taleweft.manuscript.export(bookId, arrangementId, options);
      if (!('cancelled' in answer)) {
        setExported({ text, file: `${answer.destFile} (${answer.bytes.toLocaleString()} bytes)` });
      }
    },
    (sentence) => `Export failed: ${sentence}`,
  );

  return (
    <div className="space-y-6">
      <div className="flex flex-wrap items-end gap-x-5 gap-y-4">
        <Choice
          label="Headings"
          value={headingStyle}
          options={HEADINGS}
          onChange={(chosen) => onOptions({ ...options, headingStyle: chosen })}
        />
        <Choice
          label="File"
          value={format}
          options={MANUSCRIPT_FORMAT_LABEL}
          onChange={(chosen) => onOptions({ ...options, format: chosen })}
        />
        <Tick label="Title page" checked={titlePage} onChange={(on) => onOptions({ ...options, titlePage: on })} />
        <Button tone="primary" className="ml-auto" busy={exporting.busy && 'Exporting…'} onClick={exporting.run}>
          Export…
        </Button>
      </div>
      <Failure sentence={exporting.failure ?? failure} />
      {exported?.text === text && (
        <p role="status" className="text-sm break-words text-success-text">
          {exported.file}
        </p>
      )}
      {preview && (
        <>
          <Report report={preview.report} />
          <section aria-label="Preview" className="rounded-sm border border-border bg-surface-raised px-8 py-6">
            <p className="mx-auto max-w-[34rem] font-serif text-[0.9375rem] leading-relaxed whitespace-pre-wrap">
              {preview.excerpt}
              {preview.truncated && '…'}
            </p>
          </section>
        </>
      )}
    </div>
  );
}

function Report({ report: { chapterCount, words, notices } }: { report: ManuscriptReport }) {
  const mends = [
    ...notices.empty.map((title) => `“${title}” has no text yet.`),
    ...notices.numeralMismatch.map(
      ({ title, printed, position }) => `“${title}” prints the number ${printed}, but stands at place ${position}.`,
    ),
    ...notices.headingEcho.map(
      ({ title, printedHeading }) => `“${title}” keeps the heading of its own text: ${printedHeading}`,
    ),
  ];
  return (
    <div className="space-y-2 text-sm">
      <p>{`${counted(chapterCount, noun)} · ${words.toLocaleString()} ${words === 1 ? 'word' : 'words'}`}</p>
      {mends.length > 0 && (
        <ul className="max-h-40 space-y-1 overflow-y-auto text-muted">
          {mends.map((sentence) => (
            <li key={sentence}>{sentence}</li>
          ))}
        </ul>
      )}
    </div>
  );
}
