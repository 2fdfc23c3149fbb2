import type { ReactNode } from 'react';
import type { Request } from '../../../hooks/useRequest';
import { Failure } from './Failure';
import { Loading } from './Loading';

/** Says that there is nothing to list, and how something gets there. */
export const Empty = ({ children }: { children: ReactNode }) => (
  <div className="max-w-[40rem] py-2 text-muted">{children}</div>
);

const isEmptyList = (data: unknown): boolean => Array.isArray(data) && data.length === 0;

/**
 * The one way to show a request. What was read stays while it is read again, and also under the sentence of a reading
 * that failed; a failure never looks like having nothing.
 */
export function Loaded<T>({
  request: { data, failure, loading, reload },
  empty,
  isEmpty = isEmptyList,
  loadingWords,
  failurePrefix = '',
  children,
}: {
  request: Request<T>;
  /** Stands in for an answer of null or an empty list. */
  empty?: ReactNode;
  /** For an answer that is empty in another way. */
  isEmpty?(data: NonNullable<T>): boolean;
  /** Say what is being read, and what could not be. */
  loadingWords?: string;
  failurePrefix?: string;
  children(data: NonNullable<T>): ReactNode;
}) {
  const hasContent = data !== null && data !== undefined && !(empty && isEmpty(data));
  const isFirstReading = loading && data === null;
  return (
    <>
      {!isFirstReading && <Failure sentence={failure && `${failurePrefix}${failure}`} onRetry={reload} />}
      {isFirstReading && <Loading words={loadingWords} />}
      {hasContent && children(data)}
      {!hasContent && !isFirstReading && failure === null && empty && <Empty>{empty}</Empty>}
    </>
  );
}
