import type { ReceiptPrintModel } from '../../client/checkout/services';
import type { HostPort } from '../../client/core/host/bridges';
import { openPort, type PortRequest } from '../port';
import { readText } from '../records';
import { paperLines, paperPicture } from './paper';

export interface PrintedReceipt {
  text: string;
  /** PNG as base64. */
  picture: string;
}

/** What has come out of the terminal's printer since the page was opened. */
export const printed: PrintedReceipt[] = [];

/** Anything under this name in the browser's storage takes the paper out. */
const noPaper = 'no-paper';

type ReceiptRequest = PortRequest & { receipt: ReceiptPrintModel; reprint?: boolean };

const actions: Record<string, (request: ReceiptRequest) => unknown> = {
  prepare: () => null,
  preview: ({ receipt }) => ({ image: paperPicture(paperLines(receipt)) }),
  print({ receipt, reprint }) {
    if (readText(noPaper) !== null) throw new Error('打印机缺纸');
    const lines = paperLines(receipt, reprint);
    printed.push({ text: lines.map(({ text }) => text).join('\n'), picture: paperPicture(lines) });
    return { paper_checked: true };
  },
};

/** The paper printer of a handheld terminal. */
export function openReceiptPort(): HostPort {
  return openPort((request) => {
    const action = actions[String(request.action)];
    if (!action) throw new Error('演示环境里的小票打印机不能执行这个操作');
    return action(request as ReceiptRequest);
  });
}
