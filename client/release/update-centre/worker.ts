import type { ProgramCacheMessage, UpdateReply } from '../../../contract/release';

const replyLimitMs = 15_000;
/** A repair fetches every file of the program, over a poor mobile line too. */
const repairLimitMs = 3 * 60_000;
const activationLimitMs = 10_000;

/** Asks the worker to pass the page to its release; done when it has agreed. */
export async function applyUpdate(worker: ServiceWorker, version: string, repair: boolean): Promise<void> {
  const { port1, port2 } = new MessageChannel();
  const message: ProgramCacheMessage = { type: 'USER_APPLY_UPDATE', version, repair };
  try {
    const limitMs = repair ? repairLimitMs : replyLimitMs;
    const reply = await within<UpdateReply>(limitMs, '页面更新没有回应，请稍后再试。', (answer) => {
      port1.onmessage = ({ data }) => answer(data);
      worker.postMessage(message, [port2]);
    });
    if (!reply.ok) throw new Error(inChinese(reply.error));
  } finally {
    port1.close();
  }
}

export function untilActivated(worker: ServiceWorker): Promise<void> {
  const listening = new AbortController();
  return within<void>(activationLimitMs, '新版页面还没有启用，请稍后再试。', (done) => {
    const look = (): void => {
      if (worker.state === 'activated') done();
    };
    worker.addEventListener('statechange', look, { signal: listening.signal });
    look();
  }).finally(() => listening.abort());
}

/** What is wrong with a file has an English name, which only whoever runs the server can use. */
function inChinese(reason: string | undefined): string {
  if (!reason) return '页面没有更新，请稍后再试。';
  return /\p{Script=Han}/u.test(reason) ? reason : `页面文件没有下载完整，请检查网络后再试（${reason}）`;
}

function within<T>(limitMs: number, complaint: string, begin: (done: (value: T) => void) => void): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error(complaint)), limitMs);
    begin((value) => {
      clearTimeout(timer);
      resolve(value);
    });
  });
}
