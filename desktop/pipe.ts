import type { Readable, Writable } from 'node:stream';

export interface PipeEvent {
  method: string;
  // biome-ignore lint/suspicious/noExplicitAny: each event has its own
  params: any;
  sessionId?: string;
}

/** Why nothing more comes from a browser that nobody has closed. */
export const BROWSER_GONE =
  'The browser that showed the window has ended unexpectedly. Everything you had saved is safe: start again.';

/** Stands behind the last message. */
const END = '';

interface Waiting {
  resolve(result: unknown): void;
  reject(failure: Error): void;
}

/** The private line to the browser: messages in JSON, each ended by a zero byte. No other program can listen in. */
export class Pipe {
  private readonly waiting = new Map<number, Waiting>();
  private lastId = 0;
  private received: Buffer[] = [];
  private readonly messages: string[] = [];
  private isBusy = false;
  private finish = (): void => undefined;
  /** Fulfilled when the browser has fallen silent for good and all it said has been heard. */
  readonly finished = new Promise<void>((resolve) => {
    this.finish = resolve;
  });

  constructor(
    private readonly toBrowser: Writable,
    fromBrowser: Readable,
    private readonly onEvent: (event: PipeEvent) => void,
  ) {
    fromBrowser.on('data', (bytes: Buffer) => this.take(bytes));
    fromBrowser.on('close', () => {
      this.close();
      this.messages.push(END);
      if (!this.isBusy) this.handleNext();
    });
    for (const stream of [toBrowser, fromBrowser]) stream.on('error', () => this.close());
  }

  // biome-ignore lint/suspicious/noExplicitAny: the answers are the browser's, each command has its own
  send(method: string, params: object = {}, sessionId?: string): Promise<any> {
    return new Promise((resolve, reject) => {
      if (!this.toBrowser.writable) return reject(new Error(BROWSER_GONE));
      this.lastId += 1;
      this.waiting.set(this.lastId, { resolve, reject });
      this.toBrowser.write(`${JSON.stringify({ id: this.lastId, method, params, sessionId })}\0`);
    });
  }

  close(): void {
    this.toBrowser.destroy();
    for (const { reject } of this.waiting.values()) reject(new Error(BROWSER_GONE));
    this.waiting.clear();
  }

  private take(bytes: Buffer): void {
    let start = 0;
    for (let end = bytes.indexOf(0); end >= 0; end = bytes.indexOf(0, start)) {
      // A character may be cut in two between chunks, so the text is read only once it is whole.
      this.messages.push(Buffer.concat([...this.received, bytes.subarray(start, end)]).toString('utf8'));
      this.received = [];
      start = end + 1;
    }
    if (start < bytes.length) this.received.push(bytes.subarray(start));
    if (this.isBusy) return;
    // Not at once: the second message would follow in the same turn, and two long requests would add up.
    this.isBusy = true;
    setImmediate(() => this.handleNext());
  }

  /** One message a turn, so that all that one sets going has happened when the next is looked at. */
  private handleNext(): void {
    const text = this.messages.shift();
    this.isBusy = text !== undefined;
    if (text === END) this.finish();
    if (!text) return;
    setImmediate(() => this.handleNext());
    const message = JSON.parse(text);
    if (message.id) this.settle(message);
    else this.onEvent(message);
  }

  private settle({ id, result, error }: { id: number; result?: unknown; error?: { message: string } }): void {
    const promise = this.waiting.get(id);
    this.waiting.delete(id);
    if (error) promise?.reject(new Error(error.message));
    else promise?.resolve(result);
  }
}
