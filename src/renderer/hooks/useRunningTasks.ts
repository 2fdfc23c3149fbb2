import { useEffect, useState } from 'react';

/** The ids of those heard of since the component appeared: a new list as one begins or ends, which may change what is shown. */
export function useRunningTasks(): readonly string[] {
  const [running, setRunning] = useState<readonly string[]>([]);
  useEffect(
    () =>
      taleweft.on('task:update', ({ id, state }) =>
        setRunning((ids) => {
          if (state !== 'running') return ids.filter((other) => other !== id);
          return ids.includes(id) ? ids : [...ids, id];
        }),
      ),
    [],
  );
  return running;
}
