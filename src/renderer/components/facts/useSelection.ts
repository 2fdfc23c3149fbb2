import { useState } from 'react';

export interface Selection {
  /** Also those of matches beyond the rows that the page has. */
  ids: ReadonlySet<string>;
  replace(ids: Iterable<string>): void;
  /** Leaves what was ticked since: the author goes on while a ruling is written. */
  untick(ids: Iterable<string>): void;
}

/** The ticks of a queue, by id. */
export function useSelection(): Selection {
  const [ids, setIds] = useState<ReadonlySet<string>>(new Set());
  return {
    ids,
    replace: (chosen) => setIds(new Set(chosen)),
    untick(done) {
      const doneIds = new Set(done);
      setIds((last) => new Set([...last].filter((id) => !doneIds.has(id))));
    },
  };
}
