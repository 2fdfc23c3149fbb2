interface State {
  next: Map<number, State>;
  /** Where to go on when the next letter fits nothing: the longest end of this path that begins another needle. */
  fallback?: State;
  /** The needles that end here. */
  needles: number[];
}

const newState = (): State => ({ next: new Map(), needles: [] });

/** Told of each occurrence, overlapping ones too, in the order of their ends. */
type OnHit = (needleIndex: number, end: number) => void;

/** Finds thousands of needles in one pass over a text (Aho-Corasick); one search each would take minutes on a series. */
export function createMultiSearch(needles: readonly string[]): (text: string, onHit: OnHit) => void {
  const root = newState();
  needles.forEach((needle, index) => {
    let state = root;
    for (let at = 0; at < needle.length; at += 1) {
      const child = state.next.get(needle.charCodeAt(at)) ?? newState();
      state.next.set(needle.charCodeAt(at), child);
      state = child;
    }
    if (state !== root) state.needles.push(index);
  });

  function step(from: State | undefined, code: number): State {
    for (let state = from; state; state = state.fallback) {
      const child = state.next.get(code);
      if (child) return child;
    }
    return root;
  }

  const shortestFirst = [root];
  for (const state of shortestFirst) {
    for (const [code, child] of state.next) {
      child.fallback = step(state.fallback, code);
      child.needles.push(...child.fallback.needles);
      shortestFirst.push(child);
    }
  }

  return (text, onHit) => {
    let state = root;
    for (let at = 0; at < text.length; at += 1) {
      const code = text.charCodeAt(at);
      const known = state.next.get(code);
      const next = known ?? step(state.fallback, code);
      // Prose takes the same few ways back over and over.
      if (!known) state.next.set(code, next);
      state = next;
      if (state.needles.length > 0) for (const needle of state.needles) onHit(needle, at + 1);
    }
  };
}
