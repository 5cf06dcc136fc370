/*
 * Sends questions to the printer as JSON and matches the replies by id. `askPrinter` keeps each
 * question in `open` until a reply, the time limit or a failed post removes it through `take`;
 * whichever comes first settles the promise, and what comes later finds nothing. `listenToPrinter`
 * must have run before, or no reply arrives and questions end at the time limit.
 */
import { type DeviceInfo, readBridgeRecord } from '../../core/host/bridges';
import type { ReceiptPrintModel } from '../services';

/** Asks the terminal's printer. An answer counts only for the account and the database that asked. */

interface Answers {
  /** `paper_checked`: the printer has seen the paper come out. */
  print: { paper_checked?: boolean };
  /** A picture as base64. */
  preview: { image: string };
  prepare: null;
}

interface Question {
  /**
   * `never` lets questions with different kinds of answers share one map.
   */
  resolve(data: never): void;
  reject(error: Error): void;
  timer: number;
  scopeKey: string;
}

interface PrinterReply {
  id: string;
  ok?: boolean;
  data?: never;
  error?: string;
}

const answerLimitMs = 45_000;
const open = new Map<string, Question>();
let questions = 0;

export function receiptScopeKey(): string {
  const context = window.lumatraOutageAccountContext?.();
  // Missing values become null in the JSON, so having no account is a scope that can be compared
  // too.
  return JSON.stringify([context?.account_key, context?.resource_id]);
}

/** Other devices have no paper of their own. */
export function hasReceiptPrinter(): boolean {
  if (!window.VarnoReceiptPrinter) return false;
  try {
    const { manufacturer } = readBridgeRecord<DeviceInfo>(window.VarnoAndroid?.getDeviceInfo?.());
    // The port alone isn't enough: the maker's name must contain "sunmi", in capitals or not.
    return /sunmi/i.test(String(manufacturer));
  } catch {
    return false;
  }
}

export function askPrinter<Action extends keyof Answers>(
  action: Action,
  details: { receipt?: ReceiptPrintModel; reprint?: boolean } = {},
): Promise<Answers[Action]> {
  const port = window.VarnoReceiptPrinter;
  if (!port) return Promise.reject(new Error('这台设备没有小票打印机'));
  questions += 1;
  // The counter keeps two questions within the same millisecond apart.
  const id = `receipt_${Date.now()}_${questions}`;
  const resource_id = String(window.lumatraOutageAccountContext?.().resource_id ?? '');
  return new Promise((resolve, reject) => {
    const timer = window.setTimeout(
      () => take(id)?.reject(new Error('打印机没有回复，请核对是否已经出纸')),
      answerLimitMs,
    );
    // Kept before posting, so that even an immediate reply finds its question.
    open.set(id, { resolve, reject, timer, scopeKey: receiptScopeKey() });
    try {
      port.postMessage(JSON.stringify({ id, action, resource_id, ...details }));
    } catch (error) {
      // Stops the timer as well, which would otherwise run on for a settled question.
      take(id);
      reject(error);
    }
  });
}

function take(id: string): Question | undefined {
  const question = open.get(id);
  open.delete(id);
  window.clearTimeout(question?.timer);
  return question;
}

export function listenToPrinter(): void {
  if (window.VarnoReceiptPrinter) window.VarnoReceiptPrinter.onmessage = receive;
}

function receive(event: { data: unknown }): void {
  const reply = parseReply(event.data);
  const question = reply && take(reply.id);
  if (!question) return;
  // The question is already out of `open`, so after a change of account its caller hears at once
  // and doesn't wait for the time limit.
  if (question.scopeKey !== receiptScopeKey()) question.reject(new Error('账号或数据库已切换'));
  else if (reply.ok === true) question.resolve(reply.data as never);
  else question.reject(new Error(reply.error || '小票未确认，请核对纸张'));
}

function parseReply(data: unknown): PrinterReply | null {
  try {
    const reply: unknown = typeof data === 'string' ? JSON.parse(data) : data;
    return isReply(reply) ? reply : null;
  } catch {
    return null;
  }
}

const isReply = (value: unknown): value is PrinterReply =>
  typeof value === 'object' && value !== null && 'id' in value && typeof value.id === 'string';
