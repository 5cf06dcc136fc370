/*
 * Runs the panel on a real outbox, with printing, the confirm question and the print page replaced
 * by mocks. The rows live in a Map behind a small store, so a test stages labels by writing to
 * that Map and reads the outcome from it. The outbox calls the panel's refresh at each change;
 * after a press the tests therefore wait for the list or the rows to change and don't draw
 * anything themselves.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { beginPhone, phoneAnswers, printerState } from '../phone-under-test';
import type { StagedPrintRow } from '../services';
import { beginLabels } from '../workbench-under-test';
import { createOutbox, type Outbox, type RowStore } from './outbox';
import { buildOutboxPanel, type OutboxPanel } from './panel';

const label = { identity: 'ana', gid: 42, target: 'bluetooth' as const, updated_at: '2026-03-09T10:00:00Z' };
const print = vi.fn(async () => {});
const confirm = vi.fn(async () => true);
const open = vi.fn(async () => {});

let rows: Map<string, StagedPrintRow>;
let context: { identity: string; online: boolean };
let said: string[];
let outbox: Outbox;
let panel: OutboxPanel;

const store: RowStore = {
  list: async () => [...rows.values()],
  // An update that gives null writes nothing, and the row stays as it was.
  async transaction(key, update) {
    const row = update(rows.get(key) ?? null);
    if (row) rows.set(key, row);
    return row;
  },
};
/**
 * keep('1', …) writes under the key ["ana","1"] with the barcode 7790001.
 */
const keep = (id: string, state: StagedPrintRow['state'], changes: Partial<StagedPrintRow> = {}) =>
  rows.set(JSON.stringify(['ana', id]), { ...label, id, barcode: `779000${id}`, state, ...changes });

const button = () => element<HTMLButtonElement>('#labelOutboxStatus');
const dialog = () => element<HTMLDialogElement>('#labelOutbox');
const cards = () => [...document.querySelectorAll<HTMLElement>('#labelOutboxRows > li')];
const keysOf = (card?: HTMLElement) => [...(card?.querySelectorAll('button') ?? [])];
async function showList(): Promise<HTMLElement[]> {
  button().click();
  // One card for each row is awaited, so each staged row must still be due: a done row gets no
  // card, and this would wait in vain.
  await vi.waitFor(() => expect(cards()).toHaveLength(rows.size));
  return cards();
}

beforeEach(async () => {
  document.body.innerHTML = '<main id="main"></main>';
  beginLabels();
  beginPhone();
  vi.clearAllMocks();
  [rows, said, context] = [new Map(), [], { identity: 'ana', online: true }];
  provide({
    notice: (text) => void said.push(text),
    productSaveQueueContext: () => ({ ...context, scope: '', editorScope: '' }),
    showVarnoConfirm: confirm,
  });
  vi.stubGlobal('VarnoLabelPrinting', { open });
  outbox = createOutbox({ store, context: () => context, print, onChange: () => panel.refresh() });
  panel = buildOutboxPanel(outbox, () => context.identity);
});

test('whoever works here sees how many of his labels are still due', async () => {
  await panel.refresh();
  expect(button().hidden).toBe(true);
  for (const id of ['1', '2']) keep(id, 'waiting');
  keep('3', 'sending');
  keep('4', 'done');
  await panel.refresh();
  // Row 3 is stored as sending, but this outbox isn't sending it, so it counts as one to check.
  // Row 4 is done and counts nowhere.
  expect([button().hidden, button().textContent]).toEqual([false, '待打印 2 件 · 待核对打印 1 件']);
  context.identity = 'beto';
  await panel.refresh();
  expect(button().hidden).toBe(true);
});

test('labels that wait are printed at one press, once their printer is on', async () => {
  for (const id of ['1', '2', '3']) keep(id, 'waiting');
  phoneAnswers.set('label_connection_status', printerState({ phase: 'idle', bluetooth_address: '' }));
  const [card] = await showList();
  const [now] = keysOf(card);
  // This press fails in tryPrinterAgain, before a row is handed to the outbox: hence the notice
  // and three rows that still wait.
  now?.click();
  await vi.waitFor(() => expect(said).toEqual([expect.stringContaining('打印机没有连接')]));
  expect([...rows.values()]).toMatchObject(Array(3).fill({ state: 'waiting' }));

  phoneAnswers.set('label_connection_status', printerState());
  now?.click();
  await vi.waitFor(() => expect(dialog().textContent).toContain('暂无待处理的打印记录。'));
  // Three prints from one press: the pressed row through complete, the two others through enqueue.
  expect([print.mock.calls.length, button().hidden]).toEqual([3, true]);
});

test('a label that may have come out is never printed from here: its user looks at the paper and clears it', async () => {
  keep('1', 'attention', { error: '打印机缺纸' });
  const [card] = await showList();
  expect(card?.textContent).toMatch(/7790001.*手机打印.*待核对.*打印机缺纸/s);
  const [check, remove] = keysOf(card);
  check?.click();
  await vi.waitFor(() => expect(open).toHaveBeenCalledOnce());
  expect(dialog().open).toBe(false);
  button().click();
  // The first answer is no, and later ones fall back to yes.
  confirm.mockResolvedValueOnce(false);
  remove?.click();
  // The key is enabled again only when the action has ended, so by now the refusal has been dealt
  // with.
  await vi.waitFor(() => expect(remove?.disabled).toBe(false));
  expect([...rows.values()]).toMatchObject([{ state: 'attention' }]);
  remove?.click();
  await vi.waitFor(() => expect(cards()).toEqual([]));
  expect([...rows.values()]).toMatchObject([{ state: 'done', manually_checked: true }]);
  expect(print).not.toHaveBeenCalled();
});
