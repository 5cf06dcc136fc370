/*
 * Closes one cashier's shift, opens the form for another while the answer is still out, and checks
 * that the notice names the first and the heading the second.
 */
import { expect, test, vi } from 'vitest';
import type { CashierRecord } from '../../../contract/cashier';
import type { ShiftClosingReply } from '../../../contract/checkout';
import type { ApiOptions } from '../../core/requests/options';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { ana } from './cashier-under-test';
import { bindHandOver, openHandOver } from './handing-over';
import markup from './panel.html?raw';

/**
 * The form opens only for somebody with a shift, so at_work is filled in; the id makes each
 * shift's own.
 */
const atWork = (id: number, name: string): CashierRecord => ({
  ...ana,
  id,
  name,
  number: String(id),
  at_work: { shift_id: `shift-${id}`, device_name: 'Caja', register_code: '01', opened_at: '2026-03-02T12:00:00Z' },
});

test('a late answer names whose shift was closed, not whose form is open by then', async () => {
  document.body.innerHTML = markup;
  const notice = vi.fn();
  let arrive = (_reply: ShiftClosingReply): void => {};
  // Stays open until arrive is called, so the test decides when the shop answers.
  const closing = new Promise<ShiftClosingReply>((resolve) => (arrive = resolve));
  provide({
    api: (async (_path: string, { method }: ApiOptions) => (method ? closing : { items: [] })) as never,
    notice,
    teamPanelScope: () => 'shop-1',
    currentScopedIdentity: () => ({ account_key: 'ana', resource_id: 'shop-1' }) as never,
  });
  bindHandOver();
  openHandOver(atWork(1, 'Ana'));
  element<HTMLInputElement>('#handOverForm [name="counted_cash"]').value = '100';
  // The cashier is taken from the module's state within this very call, before the first wait.
  // That is why the form can be closed and reopened straight after it.
  element<HTMLFormElement>('#handOverForm').requestSubmit();
  element<HTMLDialogElement>('#handOverDialog').close();
  openHandOver(atWork(2, 'Luis'));
  arrive({ shift: { difference_cents: 0 } });
  await vi.waitFor(() => expect(notice).toHaveBeenCalledWith(expect.stringContaining('Ana 已交班')));
  expect(element('#handOverTitle').textContent).toBe('替 Luis 交班');
});
