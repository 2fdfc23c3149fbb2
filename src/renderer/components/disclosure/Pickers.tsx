import type { ReactNode } from 'react';
import { CONTROL_MAX_REM, NARROW_CONTROL_MAX_REM } from '../../../shared/app/controlDisplay';
import { arrangementInForceName, arrangementOptions } from '../../../shared/disclosure/readingOrder';
import type { ArrangementListing } from '../../../shared/types/disclosure/disclosure';
import { SPINE_ORDER_NAME } from '../../../shared/types/sections/arrangement';
import type { BookRecord } from '../../../shared/types/sections/book';
import { Choice } from '../shared/fields/Choice';
import { ExpandableValue } from '../shared/status/ExpandableValue';

/** Which book a view reads, and in which order. Where there is nothing to choose, they only say what is in force. */

const InForce = ({ lead, name, value }: { lead: string; name: string; value: string }) => (
  <p className="py-2 text-sm text-muted">
    {`${lead} `}
    <ExpandableValue name={name} value={value} capRem={CONTROL_MAX_REM} />
  </p>
);

const Narrow = ({ title, children }: { title?: string; children: ReactNode }) => (
  <div title={title} style={{ maxWidth: `${NARROW_CONTROL_MAX_REM}rem` }}>
    {children}
  </div>
);

export function BookPicker({
  books,
  selectedId,
  onSelect,
  small = false,
}: {
  books: readonly Pick<BookRecord, 'id' | 'title'>[];
  selectedId: string | null;
  onSelect(bookId: string): void;
  /** For the toolbar of a drawing: low, and without a name above it. */
  small?: boolean;
}) {
  const book = books.find(({ id }) => id === selectedId) ?? books[0];
  if (!book) return null;
  if (books.length === 1) return <InForce lead="in" name="Book" value={book.title} />;
  const options = books.map(({ id, title }) => ({ value: id, label: title }));
  return (
    <Narrow>
      <Choice small={small} hideLabel={small} label="Book" value={book.id} options={options} onChange={onSelect} />
    </Narrow>
  );
}

export function ArrangementPicker({
  arrangements,
  selectedId,
  onSelect,
  small = false,
}: {
  arrangements: readonly ArrangementListing[];
  /** Null is the book's own order. */
  selectedId: string | null;
  onSelect(arrangementId: string | null): void;
  small?: boolean;
}) {
  const { offer, options } = arrangementOptions(arrangements);
  const inForce = arrangementInForceName(arrangements, selectedId, SPINE_ORDER_NAME);
  if (!offer) return <InForce lead="read in" name="Reading order" value={inForce} />;
  const choices = options.map(({ id, name, isWorking, willRefuse }) => ({
    value: id,
    label: `${name}${isWorking ? ' (working)' : ''}${willRefuse ? ' — holds no order yet' : ''}`,
  }));
  return (
    <Narrow title={`Reading in ${inForce}`}>
      <Choice
        small={small}
        hideLabel={small}
        label="Read in"
        value={options.find(({ id }) => id === selectedId)?.id ?? ''}
        options={[{ value: '', label: `${SPINE_ORDER_NAME} (as written)` }, ...choices]}
        onChange={(id) => onSelect(id || null)}
      />
    </Narrow>
  );
}
