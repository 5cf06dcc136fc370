/*
 * Drives the till's receipts against a fake printer. The port only collects questions in `asked`,
 * and the tests reply through `answer`, so they decide when and how a print ends. `beforeEach`
 * sets port, device and account before `startReceipts`, which hooks itself to the port that it
 * finds at that moment.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { element } from '../../ui/page-under-test';
import type { CheckoutReceipt, ReceiptPrintModel } from '../services';
import { currentCheckoutScope } from '../session/scope';
import { openTillPage, scopeNow } from '../till-under-test';
import { startReceipts } from './start';

interface Request {
  id: string;
  action: string;
  receipt: ReceiptPrintModel;
  reprint?: boolean;
}

const asked: Request[] = [];
const notice = vi.fn();
const confirm = vi.fn(async () => true);
const port: NonNullable<typeof window.VarnoReceiptPrinter> = {
  onmessage: null,
  postMessage: (text) => void asked.push(JSON.parse(text)),
};
/**
 * For a missing request the JSON has no id, and such a reply is ignored.
 */
const answer = (request: Request | undefined, reply: object): void =>
  port.onmessage?.({ data: JSON.stringify({ id: request?.id, ...reply }) });
const printed = { ok: true, data: { paper_checked: true } };

const paper = (): NonNullable<typeof window.VarnoCheckoutReceipt> => {
  if (!window.VarnoCheckoutReceipt) throw new Error('The till has no receipts.');
  return window.VarnoCheckoutReceipt;
};
/**
 * Not reset between tests: the ids that printed by themselves stay remembered in the module, and a
 * repeated one would be skipped in silence.
 */
let sales = 0;
function sale(): CheckoutReceipt {
  sales += 1;
  return { ...paper().sample('mixed'), client_receipt_id: `sale-${sales}`, receipt_sample: false };
}

beforeEach(() => {
  // Undoes the fake clock that a test may have left behind; `vi.waitFor` and the time limit should
  // run on real time again.
  vi.useRealTimers();
  notice.mockReset();
  asked.length = 0;
  window.VarnoReceiptPrinter = port;
  window.VarnoAndroid = { getDeviceInfo: () => JSON.stringify({ manufacturer: 'SUNMI' }) };
  window.lumatraOutageAccountContext = currentCheckoutScope;
  window.LumatraDialog = { confirm, alert: confirm, close: () => {} };
  openTillPage({ notice });
  startReceipts();
});

test('a sale prints by itself and once; the next one’s paper waits for it', async () => {
  const [first, second] = [sale(), sale()];
  paper().afterSaved(first);
  paper().afterSaved(second);
  paper().afterSaved(first);
  // `afterSaved` has already begun the first print when it returns, so a print asked for by hand
  // is refused at once, while the second saved sale waits its turn.
  await expect(paper().send(sale())).rejects.toThrow('正在打印');
  expect(asked.map(({ receipt }) => receipt.id)).toEqual([first.client_receipt_id]);
  answer(asked[0], { ok: false, error: '打印机缺纸' });
  // The failed first print lets the second one go ahead.
  await vi.waitFor(() => expect(asked).toHaveLength(2));
  expect(notice.mock.lastCall?.[0]).toContain('收款已保存，小票未确认：打印机缺纸');
  answer(asked[1], printed);
  await vi.waitFor(() => expect(notice.mock.lastCall).toEqual(['小票已打印', false]));
  // Saving it again prints nothing although its paper failed, because the id was noted before the
  // attempt.
  paper().afterSaved(first);
  expect(asked).toHaveLength(2);
});

test('from its detail a sale prints again, when the cashier has looked for the first paper', async () => {
  const dialog = element<HTMLDialogElement>('#outageReceiptDetailDialog');
  // As it comes back from the server: dollars with their rate.
  const { payments: _, ...kept } = paper().sample('single');
  // 5 dollars at 2200 are 1,100,000 cents, and with 1,000,000 in cash that is 2,100,000; what
  // exceeds the total is the change.
  const receipt: CheckoutReceipt = { ...kept, change_cents: 2_100_000 - kept.total_cents };
  receipt.payload.payments = [
    { method: 'dollars', amount_minor: 500, exchange_rate: '2200' },
    { method: 'pesos', amount_minor: 1_000_000 },
  ];
  // Mounted twice on purpose: the second row must replace the first.
  paper().mountDetail(dialog, receipt);
  paper().mountDetail(dialog, receipt);
  const keys = [...dialog.querySelectorAll('button')].filter(({ textContent }) => textContent === '补打小票');
  expect(keys).toHaveLength(1);
  // The first press is declined and must lead to neither a question to the printer nor a notice.
  confirm.mockResolvedValueOnce(false);
  keys[0]?.click();
  await vi.waitFor(() => expect(keys[0]?.disabled).toBe(false));
  expect([asked, notice.mock.calls]).toEqual([[], []]);
  keys[0]?.click();
  await vi.waitFor(() => expect(asked).toMatchObject([{ action: 'print', reprint: true }]));
  expect(asked[0]?.receipt.payments[0]).toMatchObject({ label: 'Dólares (ARS)', amount_cents: 1_100_000 });
  answer(asked[0], printed);
});

test('what was printed for another account or too late counts for nobody', async () => {
  const preview = paper().preview(paper().sample());
  // The account changes between question and answer, so even a good reply is refused.
  scopeNow.account_key = 'luis';
  answer(asked[0], { ok: true, data: { image: '' } });
  await expect(preview).rejects.toThrow('账号或数据库已切换');
  vi.useFakeTimers();
  // The expectation is attached before the clock moves, so the rejection has a handler when it
  // comes.
  const late = expect(paper().preview(paper().sample())).rejects.toThrow('打印机没有回复');
  await vi.advanceTimersByTimeAsync(45_000);
  await late;
});

test('without a printer nothing happens, and nothing fails', async () => {
  // The port is still there; the maker's name alone rules the printer out.
  window.VarnoAndroid = { getDeviceInfo: () => JSON.stringify({ manufacturer: 'Xiaomi' }) };
  paper().afterSaved(sale());
  expect(await paper().send(sale())).toBeUndefined();
  expect([asked, notice.mock.calls]).toEqual([[], []]);
});
