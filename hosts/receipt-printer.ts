import type { HostPort } from '../client/core/host/bridges';
import { openPort } from './port';

/** The paper printer of a handheld terminal; what it prints can be read in the console. */
export function openReceiptPort(): HostPort {
  return openPort(({ action, receipt }) => {
    if (action === 'prepare') return null;
    if (action !== 'print') throw new Error('演示环境里的小票打印机不能执行这个操作');
    console.info('Printed receipt', receipt);
    return { paper_checked: true };
  });
}
