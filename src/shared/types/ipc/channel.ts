/** What a row of the contract says: the kernel that every catalogue of channels is written with. */

type Listener = (...args: never[]) => unknown;

export interface RowOptions {
  /** The method on the page where it differs from the channel's name; null: the page doesn't call it. */
  page?: string | null;
  /** Stays with the series that the page was showing when it asked. */
  write?: 'series';
}

export type Row<L extends Listener, O extends RowOptions> = { options: O; listener?: L };

/** The listener's type is named, the options are inferred as they are written. */
export const channel =
  <L extends Listener>() =>
  <const O extends RowOptions = Record<never, never>>(options: O = {} as O): Row<L, O> => ({ options });

export type Push<Args extends unknown[]> = { args?: Args };
export const push = <Args extends unknown[]>(): Push<Args> => ({});

export type ListenerOf<R> = R extends Row<infer L, RowOptions> ? L : never;
export type ArgsOf<P> = P extends Push<infer Args> ? Args : never;
