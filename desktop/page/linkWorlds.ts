/**
 * The functions of this folder run in the browser. They travel there as text, so each uses only what it is handed and
 * what every page has.
 */

/** One value on its way: nothing in it is an absent one, which is how absent and null stay apart. */
export interface Item {
  value?: unknown;
  function?: number;
  promise?: number;
  failure?: string;
}

export interface WorldLink {
  /** Tells the other world. */
  emit(kind: string, text: string): void;
  on(kind: string, listener: (text: string) => void): void;
  write(value: unknown): string;
  read(item: Item): unknown;
  /** A value that passes through this world without being read: the text of its item. */
  Unread: new (
    text: string,
  ) => { text: string };
}

/**
 * Joins the page's world and the bridge's, which see the same document but none of each other's objects. Plain data
 * crosses as text; a function, or a promise, is stood in for on the other side. Both worlds run this.
 */
export function linkWorlds(name: string, ownWorld: 'page' | 'bridge'): WorldLink {
  type Callable = (...args: unknown[]) => unknown;
  const otherWorld = ownWorld === 'page' ? 'bridge' : 'page';
  const lentFunctions = new Map<number, Callable>();
  const promiseListeners = new Map<number, (item: Item) => void>();
  let lastId = 0;
  let returned = '{}';

  class Unread {
    constructor(readonly text: string) {}
  }

  const emit = (kind: string, text: string): void => {
    dispatchEvent(new CustomEvent(`${name} ${otherWorld} ${kind}`, { detail: text }));
  };
  const on = (kind: string, listener: (text: string) => void): void =>
    addEventListener(`${name} ${ownWorld} ${kind}`, (event) => listener((event as CustomEvent<string>).detail));

  const failureItem = (failure: unknown): string =>
    JSON.stringify({ failure: failure instanceof Error ? failure.message : String(failure) });

  function write(value: unknown): string {
    if (value === undefined) return '{}';
    if (value instanceof Unread) return value.text;
    if (typeof value === 'function') {
      lastId += 1;
      lentFunctions.set(lastId, value as Callable);
      return `{"function":${lastId}}`;
    }
    if (value instanceof Promise) {
      lastId += 1;
      const id = lastId;
      void value
        .then(write)
        .catch(failureItem)
        .then((item) => emit('settled', `[${id},${item}]`));
      return `{"promise":${id}}`;
    }
    return `{"value":${JSON.stringify(value)}}`;
  }

  // Once nobody over there can call a function any more, it needn't be kept here.
  const unused = new FinalizationRegistry<number>((id) => emit('unused', String(id)));

  function read(item: Item): unknown {
    if (item.failure !== undefined) throw new Error(item.failure);
    const { function: lentId, promise } = item;
    if (promise !== undefined) {
      return new Promise((resolve, reject) => {
        promiseListeners.set(promise, (outcome) => {
          if (outcome.failure === undefined) resolve(read(outcome));
          else reject(new Error(outcome.failure));
        });
      });
    }
    if (lentId === undefined) return item.value;
    const standIn = (...args: unknown[]): unknown => {
      returned = '{}';
      emit('call', `[${lentId},[${args.map(write).join()}]]`);
      return read(JSON.parse(returned));
    };
    unused.register(standIn, lentId);
    return standIn;
  }

  on('call', (text) => {
    const [id, args] = JSON.parse(text) as [number, Item[]];
    let answer: string;
    try {
      answer = write(lentFunctions.get(id)?.(...args.map(read)));
    } catch (failure) {
      reportError(failure);
      answer = failureItem(failure);
    }
    emit('returned', answer);
  });
  on('returned', (text) => {
    returned = text;
  });
  on('settled', (text) => {
    const [id, item] = JSON.parse(text) as [number, Item];
    promiseListeners.get(id)?.(item);
    promiseListeners.delete(id);
  });
  on('unused', (id) => lentFunctions.delete(Number(id)));
  return { emit, on, write, read, Unread };
}
