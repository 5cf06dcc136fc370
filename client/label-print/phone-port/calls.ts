import type { Id } from '../../../contract/values';
import { randomHex } from '../../core/bytes';
import type { HostPort } from '../../core/host/bridges';
import { ApiError } from '../../core/requests/error';
import { labelDatabase } from '../workbench-state/context';
import { page } from '../workbench-state/page';
import type { PhoneAction, PhoneActions } from './actions';
import { readReply } from './reply';

const longestAnswerMs = 90_000;
const texts = {
  noPort: '这台设备不能直接连接价签打印机。',
  late: '打印机没有回应，请检查打印机后重试。',
  changed: '用户或商品数据库已改变，请重新操作。',
  left: '已离开打印页面，请回来后核对打印结果。',
  refused: '打印机操作没有完成，请重试。',
};

/** Nobody knows what became of it: the printer may have gone on. */
export class UnansweredCall extends Error {}

interface Call {
  resolve(data: unknown): void;
  reject(error: Error): void;
  timer: ReturnType<typeof setTimeout>;
  generation: number;
}

const calls = new Map<Id, Call>();

/** The phone's app, which reaches the label printers; absent in browsers. */
const phonePort = (): HostPort | undefined => window.VarnoPrinters;

export const hasPhonePort = (): boolean => phonePort() !== undefined;

export const isPhoneCalled = (): boolean => calls.size > 0;

export const isCallOpen = (id: Id): boolean => calls.has(id);

function take(id: Id): Call | undefined {
  const call = calls.get(id);
  clearTimeout(call?.timer);
  calls.delete(id);
  return call;
}

export function giveUpCall(id: Id, message: string): void {
  take(id)?.reject(new UnansweredCall(message));
}

/** Asks the phone's app. The caller's own `resource_id` goes before the page's. */
export function immediateCall<Action extends PhoneAction>(
  action: Action,
  parameters?: PhoneActions[Action][0] & { resource_id?: Id },
  id: Id = randomHex(),
  limitMs = longestAnswerMs,
): Promise<PhoneActions[Action][1]> {
  const port = phonePort();
  if (!port) return Promise.reject(new Error(texts.noPort));
  return new Promise<unknown>((resolve, reject) => {
    const timer = setTimeout(() => giveUpCall(id, texts.late), limitMs);
    calls.set(id, { resolve, reject, timer, generation: page.generation });
    try {
      port.postMessage(JSON.stringify({ id, action, resource_id: labelDatabase(), ...parameters }));
    } catch (error) {
      take(id);
      reject(error);
    }
  }) as Promise<PhoneActions[Action][1]>;
}

/** The printer's, or the server's, which says by a code what is to be done. */
function refusal(error: unknown, code: unknown): ApiError {
  const message = typeof error === 'string' && error ? error : texts.refused;
  return new ApiError(0, { message, ...(typeof code === 'string' && { code }) });
}

function answer({ data: message }: { data: unknown }): void {
  const { id, ok, data, error, code } = readReply(message);
  const call = take(String(id));
  if (!call) return;
  if (call.generation !== page.generation) call.reject(new UnansweredCall(texts.changed));
  else if (ok === true) call.resolve(data);
  else call.reject(refusal(error, code));
}

export function listenToPhone(): void {
  const port = phonePort();
  if (port) port.onmessage = answer;
}

/** Nobody waits for the printer any more; what it is printing comes out all the same. */
export function leavePhonePort(): void {
  const { scope } = page;
  try {
    const message = { id: randomHex(), action: 'label_leave', resource_id: scope?.resource_id };
    if (scope) phonePort()?.postMessage(JSON.stringify(message));
  } catch {
    // It only spares the phone some work.
  }
  for (const id of [...calls.keys()]) giveUpCall(id, texts.left);
  page.phoneStatus = null;
}
