import { useState } from 'react';
import {
  readerLines,
  STORED_TEXT_ORDERS,
  STORED_TEXT_SORTS,
  type StoredTextSort,
  storedTextLine,
} from '../../../../shared/ingestion/readHistoryWords';
import type { StoredText } from '../../../../shared/types/ingestion/readHistory';
import { Button } from '../../shared/buttons/Button';
import { Modal } from '../../shared/dialogs/Modal';
import { Choice, optionsOf } from '../../shared/fields/Choice';
import { Radios } from '../../shared/fields/Radios';
import { Toolbar } from '../../shared/layout/Toolbar';
import { ListSearch } from '../../shared/lists/ListSearch';
import { useLongListFilter } from '../../shared/lists/useLongListFilter';
import { Note } from '../../shared/status/Note';

const SEARCH_OVER = 20;

/** Picks a text that the series holds, and the way to read it once more. */
export function ReadAgainDialog({
  texts,
  onCancel,
  onFree,
  onPaid,
}: {
  texts: readonly StoredText[];
  onCancel(): void;
  onFree(text: StoredText): void;
  onPaid(text: StoredText): void;
}) {
  const [chosenId, setChosenId] = useState('');
  const [sort, setSort] = useState<StoredTextSort>('newest');
  const { rows, box } = useLongListFilter(texts, SEARCH_OVER, ({ title }) => title);
  const pickedText = texts.length === 1 ? texts[0] : texts.find(({ documentId }) => documentId === chosenId);
  return (
    <Modal
      open
      strict
      marksTyping={false}
      width="editor"
      tall={box !== null}
      title="Read this book again"
      description="Read a text this series already holds, with no file to find. It is the same reading as before, onto the same book: what read it earlier stays beside what reads it now. Pick the text, then how to read it."
      onClose={onCancel}
      actions={
        <>
          <Button onClick={onCancel}>Cancel</Button>
          <Button disabled={!pickedText} onClick={() => pickedText && onFree(pickedText)}>
            With your own AI (free)…
          </Button>
          <Button tone="primary" disabled={!pickedText} onClick={() => pickedText && onPaid(pickedText)}>
            See the cost first
          </Button>
          <div className="basis-full text-right">
            <Note>Nothing is read or spent until you choose to on the next screen.</Note>
          </div>
        </>
      }
    >
      {box && (
        <Toolbar field={<ListSearch label="Search texts" placeholder="Search texts" {...box} />}>
          <Choice<StoredTextSort> label="Sort" options={optionsOf(STORED_TEXT_SORTS)} value={sort} onChange={setSort} />
        </Toolbar>
      )}
      <Radios
        files
        hideLabel
        label="The text to read again"
        value={pickedText?.documentId ?? ''}
        onChange={setChosenId}
        options={rows
          .toSorted(STORED_TEXT_ORDERS[sort])
          .map((text) => ({ value: text.documentId, label: text.title, note: <WhatReadIt text={text} /> }))}
      />
    </Modal>
  );
}

function WhatReadIt({ text }: { text: StoredText }) {
  const readers = readerLines(text);
  return (
    <span className="grid">
      <span>{storedTextLine(text)}</span>
      {readers.length === 0 && <span>No model has read it yet.</span>}
      {readers.map((reader) => (
        <span key={reader.key} className={reader.hasNews ? 'text-text' : ''}>
          {reader.text}
        </span>
      ))}
      {text.history.unread.map(({ series, reason }) => (
        <span key={series} className="text-warning-text">
          {series}: not looked at ({reason})
        </span>
      ))}
    </span>
  );
}
