/*
 * Turns messages to and from the phone's app into promises. Each call gets an id and waits in a
 * map until an answer with that id, the time limit or `abandon` settles it. Taking a call out of
 * the map also stops its timer, so whichever comes first settles it and later ones find nothing.
 */
import type { Id } from '../../../contract/values';
import type { HostPort } from '../../core/host/bridges';
import { readReply } from '../phone-port/reply';

const longestAnswerMs = 25_000;
const texts = {
  late: '打印机没有回应，请检查打印机后重试。',
  changed: '页面或商品数据库已切换',
  refused: '设备操作未完成',
};

interface Call {
  resolve(data: unknown): void;
  reject(error: Error): void;
  timer: ReturnType<typeof setTimeout>;
}

/** What the panel asks the phone's app. */
export class PhoneCalls {
  readonly #port: HostPort;
  readonly #calls = new Map<Id, Call>();
  #number = 0;

  constructor(port: HostPort) {
    this.#port = port;
  }

  call(action: string, resource_id: Id, parameters: object): Promise<unknown> {
    const id = this.#nextId('panel');
    return new Promise((resolve, reject) => {
      const giveUp = (): void => {
        this.#calls.delete(id);
        // The app may still be searching or connecting, though nobody waits for it by now.
        if (action === 'scan' || action === 'connect') this.tell('stop');
        reject(new Error(texts.late));
      };
      // Stored before posting, so that an answer finds its call however soon it comes.
      this.#calls.set(id, { resolve, reject, timer: setTimeout(giveUp, longestAnswerMs) });
      try {
        this.#port.postMessage(JSON.stringify({ id, action, resource_id, ...parameters }));
      } catch (error) {
        this.#take(id);
        reject(error);
      }
    });
  }

  /** Nobody waits for an answer. */
  tell(action: string): void {
    try {
      this.#port.postMessage(JSON.stringify({ id: this.#nextId('panel-end'), action }));
    } catch {
      // It only spares the printer some work.
    }
  }

  answer(data: unknown): void {
    const { id, ok, data: result, error } = readReply(data);
    // An id that isn't waiting gives undefined, and the answer is ignored.
    const call = this.#take(String(id));
    if (ok) call?.resolve(result);
    else call?.reject(new Error(typeof error === 'string' && error ? error : texts.refused));
  }

  abandon(): void {
    for (const id of [...this.#calls.keys()]) this.#take(id)?.reject(new Error(texts.changed));
  }

  #nextId(beginning: string): Id {
    // Tells apart ids made in the same millisecond, as in `panel-1000_1` and `panel-1000_2`.
    this.#number += 1;
    return `${beginning}-${Date.now()}_${this.#number}`;
  }

  #take(id: Id): Call | undefined {
    const call = this.#calls.get(id);
    clearTimeout(call?.timer);
    this.#calls.delete(id);
    return call;
  }
}
