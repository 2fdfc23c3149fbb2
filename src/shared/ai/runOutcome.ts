import { PROVIDER_REFUSAL_MARK, UNCHOSEN_REFUSAL_MARK } from './constants';

/** What the bridge puts before the sentence of a failed request. */
const IPC_WRAPPER = /^Error invoking remote method '[^']*':\s*(?:Error:\s*)?/;

export interface RunOutcome {
  kind: 'refused' | 'failed';
  message: string;
}

/** The sentence of a failure, as the author reads it. */
export function unwrapIpcMessage(failure: unknown): string {
  const text = failure instanceof Error ? failure.message : String(failure ?? '');
  return text.replace(IPC_WRAPPER, '').trim();
}

/** The chosen provider can't run, or none was chosen: nothing was sent, nothing broke. */
export function isProviderRefusal(failure: unknown): boolean {
  const message = unwrapIpcMessage(failure);
  return message.includes(PROVIDER_REFUSAL_MARK) || message.includes(UNCHOSEN_REFUSAL_MARK);
}

export const describeRunOutcome = (failure: unknown): RunOutcome => ({
  kind: isProviderRefusal(failure) ? 'refused' : 'failed',
  message: unwrapIpcMessage(failure),
});

export function runOutcomeBanner(verb: string, failure: unknown): string {
  const { kind, message } = describeRunOutcome(failure);
  return kind === 'refused' ? `${verb} stopped — ${message}` : `${verb} failed: ${message}`;
}
