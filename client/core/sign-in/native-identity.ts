import type { HostPort } from '../host/bridges';
import { ApiError } from '../requests/error';

/**
 * Asks the native shell who works at this device. Every request belongs to an epoch that the shell hands out and to a
 * generation that the page advances when the person or the page changes; an answer from before counts for nothing.
 */
export interface NativeIdentityChannel {
  call<T = unknown>(operation: string, payload?: Record<string, unknown>): Promise<T>;
  /** The person or the page has changed: pending requests fail, and the shell starts a new epoch. */
  invalidate(): Promise<unknown>;
  readonly generation: number;
}

declare global {
  interface Window {
    /** Its presence alone says that the page runs in a native shell. */
    readonly NativeIdentity?: NativeIdentityChannel;
  }
}

export interface NativeIdentityReply {
  id: string;
  ok: boolean;
  epoch?: string | number | null;
  result?: unknown;
  error?: string;
  /** Of the server, where it was the one that refused. */
  status?: number;
  code?: string;
}

interface PendingRequest {
  resolve(result: unknown): void;
  reject(error: Error): void;
  timer: number;
  generation: number;
  operation: string;
}

const replyTimeout = 35_000;
const pagesOfTheShell = new Set(['/', '/app', '/login', '/employee']);
const handshakes = new Set(['hello', 'invalidate']);

const changed = (): Error => new DOMException('人员或页面已变化，已提交的记录仍保留', 'AbortError');

export function startNativeIdentity(): void {
  const port = window.VarnoNative;
  const path = location.pathname.replace(/\/+$/, '') || '/';
  if (typeof port?.postMessage !== 'function' || !pagesOfTheShell.has(path)) return;
  const channel = openIdentityChannel(port);
  Object.assign(window, { NativeIdentity: channel });
  window.addEventListener('pagehide', () => void channel.invalidate());
}

export function openIdentityChannel(port: HostPort): NativeIdentityChannel {
  const pending = new Map<string, PendingRequest>();
  let epoch: NativeIdentityReply['epoch'] = null;
  let generation = 0;
  let requestNumber = 0;

  function send(operation: string, payload: Record<string, unknown> = {}): Promise<unknown> {
    requestNumber += 1;
    const id = `identity-${requestNumber}`;
    return new Promise((resolve, reject) => {
      const timer = window.setTimeout(() => {
        pending.delete(id);
        reject(new Error('原生回复未确定；原已提交记录仍保留，请核对后继续'));
      }, replyTimeout);
      pending.set(id, { resolve, reject, timer, generation, operation });
      try {
        port.postMessage(JSON.stringify({ id, epoch, operation, payload }));
      } catch (error) {
        take(id);
        reject(error);
      }
    });
  }

  function take(id: string): PendingRequest | undefined {
    const request = pending.get(id);
    pending.delete(id);
    window.clearTimeout(request?.timer);
    return request;
  }

  function receive(event: { data: unknown }): void {
    const reply = parseReply(event.data);
    const request = reply && take(reply.id);
    if (!reply || !request) return;
    const isCurrent = request.generation === generation;
    if (isCurrent && handshakes.has(request.operation)) epoch = reply.epoch ?? null;
    if (!isCurrent || (reply.epoch ?? null) !== epoch) request.reject(changed());
    else if (reply.ok) request.resolve(reply.result);
    else request.reject(refusal(reply));
  }

  function shakeHands(): Promise<unknown> {
    const answer = send(epoch === null ? 'hello' : 'invalidate');
    // Whoever waits for the handshake hears of its failure; alone it is no unhandled one.
    answer.catch(() => {});
    return answer;
  }

  port.onmessage = receive;
  let handshake = shakeHands();

  return Object.freeze({
    async call<T>(operation: string, payload: Record<string, unknown> = {}): Promise<T> {
      const asked = generation;
      await handshake;
      if (asked !== generation) throw changed();
      return (await send(operation, payload)) as T;
    },
    invalidate(): Promise<unknown> {
      generation += 1;
      for (const id of [...pending.keys()]) take(id)?.reject(changed());
      handshake = shakeHands();
      return handshake;
    },
    get generation(): number {
      return generation;
    },
  });
}

const refusal = ({ error, status = 0, code = '' }: NativeIdentityReply): ApiError =>
  new ApiError(status, { message: error || '原生操作未完成', code });

function parseReply(data: unknown): NativeIdentityReply | null {
  try {
    const reply: unknown = typeof data === 'string' ? JSON.parse(data) : data;
    return isReply(reply) ? reply : null;
  } catch {
    return null;
  }
}

function isReply(value: unknown): value is NativeIdentityReply {
  return typeof value === 'object' && value !== null && 'id' in value && typeof value.id === 'string';
}
