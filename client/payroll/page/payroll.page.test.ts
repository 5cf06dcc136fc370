/*
 * Drives the payroll page in a browser against a prepared server and watches three things: what is
 * on screen, what was sent, and what was asked. Most sums rest on Ana's wage of 300,000 with a
 * divisor of 30, so a day is worth 10,000 and her week from 2026-03-02 to 2026-03-08 comes to
 * 70,000. Answers for a path are laid out before the press that needs them. Since presses start
 * work that goes on by itself, the tests wait for a visible sign before they check the requests.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { DatabaseResource } from '../../../contract/database';
import { type PayrollEmployee, payrollPaths } from '../../../contract/payroll';
import type { ScopedIdentity } from '../../core/identity';
import { json, refusal } from '../../core/requests-under-test';
import { provide } from '../../core/services';
import type { DatabaseDetection } from '../../database/services';
import { element } from '../../ui/page-under-test';
import {
  ana,
  bruno,
  confirm,
  field,
  loadYear,
  net,
  open,
  openPayrollPage,
  openStored,
  period,
  periodsOf,
  person,
  press,
  sentBody,
  server,
  slowly,
  startPayrollPage,
  status,
  stored,
  written,
} from '../payroll-page-under-test';

beforeAll(startPayrollPage);
beforeEach(openPayrollPage);

test('a draft comes back with all that its wage was reckoned from, and is saved in its place', async () => {
  open(ana);
  await openStored(stored('draft', false));
  expect(net()).toBe('$ 3.150,00');
  press('savePayrollDraft');
  await vi.waitFor(() => expect(status()).toContain('草稿已保存'));
  // The first request to this path read the draft, the second one saves it.
  const put = sentBody(server.to(period('draft'))[1]);
  expect(put).toMatchObject({ final_salary: 3150, note: '旧', finalize: false, period_end: '2025-07-01' });
  expect(put.calculation_result).toMatchObject({ otherBonus: 700, otherDeduction: 50, baseAmount: 100_000 });
});

test('a completed period is shown as it was paid; saving makes another one, and its rules stay in the past', async () => {
  open(ana);
  // One cent less than the draft in the test before, so that the amount paid can be told from a
  // fresh reckoning.
  await openStored(stored('paid', true, { net: 3149.99 }));
  expect(net()).toBe('$ 3.149,99');

  press('editPayrollEmployee');
  field('[name="phone"]').value = '11 5555';
  server.answer(`${payrollPaths.employees}/a`, json({ ...ana, phone: '11 5555' }));
  press('savePayrollEmployee');
  await vi.waitFor(() => expect(status()).toContain('档案已保存'));
  const saved = sentBody<PayrollEmployee>(server.to(`${payrollPaths.employees}/a`)[0]);
  // The old period's rules are on screen at this moment, yet the profile must go out with the
  // employee's own divisor.
  expect(saved).toMatchObject({ phone: '11 5555', salary_config: { monthlyDivisor: 30 } });

  server.answer(periodsOf(ana), json({ id: 'new' }));
  press('savePayrollDraft');
  await vi.waitFor(() => expect(status()).toContain('草稿已保存'));
  // Only the reading went to the paid period; the draft was sent to the list of periods as a new
  // one.
  expect(server.to(period('paid'))).toHaveLength(1);

  // A fresh settlement drops the old period's rules, bonus and note, and takes up the employee's
  // own wage and divisor.
  press('newPayrollSettlement');
  expect([field('#payrollBaseAmount').value, field('#payrollMonthlyDivisor').value]).toEqual(['300,000', '30']);
  expect([field('#payrollOtherBonus').value, field('#payrollReceiptNote').value]).toEqual(['0', '']);
});

test('completing asks first, with the sum, and a no sends nothing', async () => {
  open(ana);
  confirm.mockResolvedValueOnce(false);
  press('finalizePayroll');
  // The key is usable again once the refused attempt has ended; only then does an empty list of
  // writes prove anything.
  await vi.waitFor(() => expect(element<HTMLButtonElement>('#finalizePayroll').disabled).toBe(false));
  expect(confirm).toHaveBeenCalledWith(expect.objectContaining({ title: expect.stringContaining('70.000,00') }));
  expect(written()).toEqual([]);

  // Used in this order: the periods looked up before the question, the stored new period, and the
  // history that opens at the end.
  server.answer(
    periodsOf(ana),
    json({ items: [] }),
    json({ id: 'new' }),
    json({ items: [{ id: 'new', status: 'final', final_salary: 1 }] }),
  );
  press('finalizePayroll');
  await vi.waitFor(() => expect(element<HTMLDialogElement>('#payrollHistoryDialog').open).toBe(true));
  expect(element('#payrollHistory').textContent).toContain('已完成 · 配置快照已锁定');
  expect(sentBody(written()[0]).finalize).toBe(true);
});

test('nobody is paid twice for the same days without being told', async () => {
  const row = (id: string, period_start: string, period_end: string, status = 'final') => ({
    id,
    period_start,
    period_end,
    status,
    final_salary: 65_000,
  });
  // Only the second row should be named. It shares 2026-03-02 with the week on the desk, while the
  // first begins the day after the week, the last ends the day before it, and the third is a
  // draft.
  const items = [
    row('next', '2026-03-09', '2026-03-15'),
    row('last', '2026-02-23', '2026-03-02'),
    row('begun', '2026-03-02', '2026-03-08', 'draft'),
    row('before', '2026-02-23', '2026-03-01'),
  ];
  open(ana);
  server.answer(periodsOf(ana), json({ items }));
  confirm.mockResolvedValueOnce(false);
  press('finalizePayroll');
  await vi.waitFor(() => expect(confirm).toHaveBeenCalledOnce());
  // A dot doesn't match a line break, so the overlapping period has to be the first line listed,
  // and the empty line right after it shows that no other follows.
  const message = expect.stringMatching(/Ana 的这些工资已经完成.+\n2026-02-23 ～ 2026-03-02（\$\s65\.000,00）\n\n/);
  expect(confirm).toHaveBeenCalledWith(expect.objectContaining({ message, focusCancel: true }));

  // Whoever goes on to the next employee meanwhile isn't asked about the one before.
  const answer = slowly(periodsOf(ana));
  // The first attempt must have ended, or the next press would be ignored as a save already on its
  // way.
  await vi.waitFor(() => expect(element<HTMLButtonElement>('#finalizePayroll').disabled).toBe(false));
  press('finalizePayroll');
  open(bruno);
  // Ana's periods arrive only now, with Bruno on the desk, so her completion has to stop without a
  // question.
  answer(json({ items }));
  server.answer(periodsOf(bruno), json({ id: 'of-bruno' }));
  press('savePayrollDraft');
  await vi.waitFor(() => expect(status()).toContain('草稿已保存'));
  expect(confirm).toHaveBeenCalledOnce();
  // Nothing but reading was sent for Ana, while Bruno's draft went through.
  expect(server.to(periodsOf(ana)).every(({ method }) => method === 'GET')).toBe(true);
});

test('nobody is paid an ordinary day for a holiday without being told', async () => {
  // Ends when the key is usable again, so each attempt has run through all of its questions before
  // the next begins.
  const complete = async (): Promise<void> => {
    press('finalizePayroll');
    await vi.waitFor(() => expect(element<HTMLButtonElement>('#finalizePayroll').disabled).toBe(false));
  };
  const asksAbout = (words: string) => expect.objectContaining({ message: expect.stringContaining(words) });
  // The first loading of the holidays fails, which brings up the key for trying again and the
  // first warning.
  loadYear.mockRejectedValueOnce(new Error('没有网络'));
  open(ana);
  await vi.waitFor(() => expect(element('#retryPayrollHolidays').hidden).toBe(false));
  confirm.mockResolvedValueOnce(false);
  await complete();
  expect(confirm).toHaveBeenLastCalledWith(asksAbout('节假日还没有核对'));

  // They come while the question is on screen: it is asked again, with the sum that has changed.
  await userEvent.selectOptions(element('#payrollPayBasis'), 'hourly');
  loadYear.mockResolvedValueOnce({ items: [{ date: '2026-03-03', is_national_holiday: true }] });
  // Says yes only after the holidays have arrived, so this yes was given to a sum that no longer
  // holds.
  confirm.mockImplementationOnce(async () => {
    press('retryPayrollHolidays');
    await vi.waitFor(() => expect(element('#payrollHolidayStatus').textContent).toContain('已核对'));
    return true;
  });
  confirm.mockResolvedValueOnce(false);
  await complete();
  // One question from the first attempt and two from the second: the yes that was overtaken, and
  // the no that followed.
  expect(confirm).toHaveBeenCalledTimes(3);
  expect(confirm).not.toHaveBeenLastCalledWith(asksAbout('节假日'));

  // Setting the value fires no event, so the completion has to read the table itself to notice
  // that the holiday is now an ordinary working day.
  field('[data-day="2026-03-03"] [data-field="firstTurnoStatus"]').value = 'work';
  confirm.mockResolvedValueOnce(false);
  await complete();
  expect(confirm).toHaveBeenLastCalledWith(asksAbout('03/03 是法定节假日'));
  expect(written()).toEqual([]);
});

test('a wage that a point between the thousands has made small is asked about before it is kept', async () => {
  open(ana);
  await userEvent.fill(field('#payrollBaseAmount'), '500.00');
  field('#payrollOtherBonus').value = '50.00';
  // Stays in force for all the questions that follow, unlike the answers given once.
  confirm.mockResolvedValue(false);
  press('savePayrollRules');
  press('editPayrollEmployee');
  await userEvent.fill(field('[name="baseSalary"]'), '1.35');
  press('savePayrollEmployee');
  // One question comes from saving the rules and one from saving the profile; neither may send
  // anything before it is answered.
  await vi.waitFor(() => expect(confirm).toHaveBeenCalledTimes(2));
  press('finalizePayroll');
  await vi.waitFor(() => expect(confirm).toHaveBeenCalledTimes(3));
  // The base wage is read as 500 and the bonus as 50. Both must be named in the same message, on
  // whatever lines they stand, which is why the pattern lets the dot cross line breaks.
  expect(confirm).toHaveBeenLastCalledWith(
    expect.objectContaining({ message: expect.stringMatching(/基础工资只有 \$\s500,00.+奖金 \/ 补贴只有 \$\s50,00/s) }),
  );
  expect(written()).toEqual([]);
  // Puts the yes back, as the lasting no from above would otherwise remain.
  confirm.mockResolvedValue(true);
});

test('what is on the slip follows every change, and is not printed while something is missing', async () => {
  open(ana);
  press('calculatePayroll');
  expect(net()).toBe('$ 70.000,00');
  await userEvent.selectOptions(element('[data-day="2026-03-03"] [data-field="firstTurnoStatus"]'), 'absent');
  // One of the day's two shifts is missed, which takes half of 10,000 from 70,000.
  expect(net()).toBe('$ 65.000,00');
  expect(element('#payrollSlipNet').textContent).toContain('65.000,00');

  await userEvent.clear(field('#payrollBaseAmount'));
  expect(element<HTMLButtonElement>('#printPayrollSlip').disabled).toBe(true);
  press('calculatePayroll');
  // A wage that can't be reckoned leaves the last valid sum standing beside the message.
  expect([status(), net()]).toEqual(['请输入大于 0 的基础工资', '$ 65.000,00']);
  await userEvent.fill(field('#payrollBaseAmount'), '600,000');
  // At 600,000 a day is worth 20,000: seven days make 140,000, less 10,000 for the missed shift.
  expect([element<HTMLButtonElement>('#printPayrollSlip').disabled, net()]).toEqual([false, '$ 130.000,00']);

  // With the wage of one week, nobody signs for a month.
  const shown = element('#payrollSlipPeriod').textContent;
  // Moves the end of the period without making its days anew, so the table still covers one week.
  // The slip keeps its old period and can't be printed until the dates are regenerated below.
  await userEvent.fill(field('#payrollEndDate'), '2026-03-31');
  press('calculatePayroll');
  expect(status()).toContain('重新生成日期');
  expect([element<HTMLButtonElement>('#printPayrollSlip').disabled, element('#payrollSlipPeriod').textContent]).toEqual(
    [true, shown],
  );
  press('resetPayrollAttendance');
  await vi.waitFor(() => expect(element('#payrollSlipPeriod').textContent).toContain('2026-03-31'));
  expect([element<HTMLButtonElement>('#printPayrollSlip').disabled, status()]).toEqual([false, '']);
});

test('a new employee whom the server refuses is explained in the dialog, and stored once', async () => {
  press('newPayrollEmployee');
  await userEvent.fill(field('[name="name"]'), 'Carla');
  await userEvent.fill(field('[name="baseSalary"]'), '400,000');
  server.answer(payrollPaths.employees, refusal(422, '', '名字太长'));
  press('savePayrollEmployee');
  await vi.waitFor(() => expect(element('#payrollEmployeeStatus').textContent).toBe('名字太长'));

  const carla = person('c', 'Carla', 400_000);
  // Creating and listing share one path, so the answer to the creation stands before the list that
  // is read after it.
  server.answer(payrollPaths.employees, json(carla), json({ items: [ana, bruno, carla] }));
  press('savePayrollEmployee');
  // The second press comes while the first is still on its way and must not create her twice.
  press('savePayrollEmployee');
  await vi.waitFor(() => expect(element('#payrollWorkspaceTitle').textContent).toContain('Carla'));
  const created = server.to(payrollPaths.employees).filter(({ method }) => method === 'POST');
  // One is the refused attempt, the other the accepted one.
  expect(created).toHaveLength(2);
  // No position was chosen or typed, so an empty text is sent rather than the select's own marker,
  // together with the usual rules.
  expect(sentBody(created[1])).toMatchObject({
    position: '',
    salary_config: { cycle: 'biweekly', monthlyDivisor: 30 },
  });
});

test('whoever works in the shop is offered by name until there is a wage for her, also on a page that has just opened', async () => {
  const colleague = (display_name: string, changes: object = {}) => ({
    display_name,
    object_type: 'person',
    status: 'active',
    ...changes,
  });
  // Only Ramón should remain: Ana has a wage here, Diego has left, and the last is a device. The
  // tag in Ramón's name shows that names are put in as text, not as markup.
  const items = [
    colleague('Ana'),
    colleague('Ramón <b>'),
    colleague('Diego', { status: 'departed' }),
    colleague('1号收银机', { object_type: 'cashier_device' }),
  ];
  // Unknown at first, as on a page that has just opened; it is found only when the offer of names
  // waits for it.
  let shop: DatabaseResource | null = null;
  const findShop = async (): Promise<void> => {
    shop = { id: 'shop', is_owner: true } as DatabaseResource;
  };
  provide({
    selectedDatabaseResource: () => shop,
    currentScopedIdentity: () => ({ resource_id: shop?.id ?? '' }) as ScopedIdentity,
    databaseDetection: { whenSettled: findShop } as Partial<DatabaseDetection> as DatabaseDetection,
    teamPeopleApi: async <Reply>() => ({ initial_people: { data: { items } } }) as Reply,
  });
  press('newPayrollEmployee');
  const offered = (): string[] =>
    Array.from(element<HTMLDataListElement>('#payrollTeamNames').options, ({ value }) => value);
  await vi.waitFor(() => expect(offered()).toEqual(['Ramón <b>']));
});

test('mending the profile keeps the days that were typed', async () => {
  open(ana);
  await userEvent.selectOptions(element('[data-day="2026-03-03"] [data-field="firstTurnoStatus"]'), 'absent');
  press('editPayrollEmployee');
  server.answer(`${payrollPaths.employees}/a`, json({ ...ana, base_salary: 330_000 }));
  press('savePayrollEmployee');
  await vi.waitFor(() => expect(status()).toContain('档案已保存'));
  press('calculatePayroll');
  // The new wage gives 11,000 a day, so 77,000 for the week, less 5,500 for the shift that is
  // still marked as missed.
  expect(net()).toBe('$ 71.500,00');
});

test('nobody leaves a wage that he has filled in without being asked, and nobody else is asked', async () => {
  const isAtDesk = (): boolean => !element('#payrollWorkspace').hidden;
  open(ana);
  press('closePayrollWorkspace');
  // With nothing filled in, the desk closes at once, without a question.
  expect([isAtDesk(), confirm.mock.calls.length]).toEqual([false, 0]);

  open(ana);
  await userEvent.fill(element('#payrollAttendanceBody [data-field="lateMinutes"]'), '15');
  confirm.mockResolvedValueOnce(false);
  press('closePayrollWorkspace');
  await vi.waitFor(() => expect(confirm).toHaveBeenCalledOnce());
  expect(isAtDesk()).toBe(true);

  server.answer(periodsOf(ana), json({ id: 'kept' }));
  press('savePayrollDraft');
  await vi.waitFor(() => expect(status()).toContain('草稿已保存'));
  press('closePayrollWorkspace');
  // The saved draft has settled the changes, so leaving asks nothing more and the count stays at
  // the one question from before.
  expect([isAtDesk(), confirm.mock.calls.length]).toEqual([false, 1]);
});
