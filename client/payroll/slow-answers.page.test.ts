/*
 * Checks what the page does when answers come after the user has moved on, or come in a form it
 * can't use. The usual course is to hold an answer back, do something else on the page, release
 * the answer and see that it neither overwrites newer input nor reaches another employee. Each
 * test starts with the page opened anew by beforeEach. The page works asynchronously, so the tests
 * wait for a visible sign before they check that something did not happen.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { payrollPaths } from '../../contract/payroll';
import { json, refusal } from '../core/requests-under-test';
import { element } from '../ui/page-under-test';
import {
  ana,
  bruno,
  field,
  notice,
  open,
  openPayrollPage,
  period,
  periodsOf,
  press,
  sentBody,
  server,
  slowly,
  startPayrollPage,
  status,
  stored,
} from './payroll-page-under-test';

beforeAll(startPayrollPage);
beforeEach(openPayrollPage);

test('of an employee whose answers come late nothing reaches the next one', async () => {
  open(ana);
  field('#payrollOtherBonus').value = '50,000';
  field('#payrollReceiptNote').value = '给 Ana';
  const answerSave = slowly(periodsOf(ana));
  const answerDraft = slowly(period('old'));
  press('savePayrollDraft');
  // Pressed again while the first save has no answer yet: only one request may go out.
  press('savePayrollDraft');
  await vi.waitFor(() => expect(server.to(periodsOf(ana))).toHaveLength(1));
  // The entry is put in by hand, so that a period can be asked for without loading the history
  // first.
  element('#payrollHistory').innerHTML = '<li><button data-payroll-period="old"></button></li>';
  element('[data-payroll-period="old"]').click();

  press('closePayrollWorkspace');
  open(bruno);
  // Both answers for Ana arrive while Bruno is open. The outcome of her save is told in a notice
  // with her name.
  answerSave(json({ id: 'of-ana' }));
  answerDraft(json(stored('old', false)));
  await vi.waitFor(() => expect(notice).toHaveBeenCalledWith(expect.stringContaining('Ana：草稿已保存')));

  server.answer(periodsOf(bruno), json({ id: 'of-bruno' }));
  server.answer(period('of-bruno'), json({ id: 'of-bruno' }));
  press('savePayrollDraft');
  await vi.waitFor(() => expect(status()).toContain('草稿已保存'));
  // The first save made a period, so this one has to replace it with PUT under the id that came
  // back.
  press('savePayrollDraft');
  await vi.waitFor(() => expect(server.to(period('of-bruno'))).toHaveLength(1));
  const [first] = server.to(periodsOf(bruno));
  // Ana's note and her bonus of 50,000 must not show up in what is sent for Bruno.
  expect(sentBody(first)).toMatchObject({
    employee_id: 'b',
    period_start: '2026-03-02',
    note: '',
    final_salary: 140_000,
  });
  expect(server.to(period('of-bruno'))[0]?.method).toBe('PUT');
  // Had the page taken over the id from Ana's late answer, Bruno's wage would have been written
  // over hers.
  expect(server.to(period('of-ana'))).toEqual([]);
});

test('whoever closes the profile before it is stored goes on with what is stored, on the desk and from the list', async () => {
  const path = `${payrollPaths.employees}/a`;
  // Phone and wage differ from `ana`, so they can only have come from the server's answer.
  const stored = { ...ana, phone: '11 5555', base_salary: 330_000 };
  open(ana);
  press('editPayrollEmployee');
  const answer = slowly(path);
  press('savePayrollEmployee');
  element<HTMLDialogElement>('#payrollEmployeeDialog').close();
  // The list can't be read anew.
  server.answer(payrollPaths.employees);
  answer(json(stored));
  await vi.waitFor(() => expect(status()).toContain('档案已保存'));
  server.answer(path, json(stored));
  press('savePayrollRules');
  await vi.waitFor(() => expect(element('#payrollRuleStatus').textContent).toContain('已长期保存'));
  // The second request to this path is the one for the rules. It sends profile fields along, so an
  // outdated copy on the page would undo what was just stored.
  expect(sentBody(server.to(path)[1])).toMatchObject({ phone: '11 5555', base_salary: 330_000 });

  press('closePayrollWorkspace');
  open(ana);
  // The list couldn't be read again, so the new wage shows that its copy of the employee was
  // updated from the answer.
  expect(field('#payrollBaseAmount').value).toBe('330,000');
});

test('a wage that is typed before the profile is stored stays', async () => {
  open(ana);
  press('editPayrollEmployee');
  const answer = slowly(`${payrollPaths.employees}/a`);
  press('savePayrollEmployee');
  element<HTMLDialogElement>('#payrollEmployeeDialog').close();
  field('#payrollBaseAmount').value = '310,000';
  answer(json({ ...ana, base_salary: 330_000 }));
  await vi.waitFor(() => expect(status()).toContain('档案已保存'));
  // The answer brings 330,000, but what was typed while it was on its way wins.
  expect(field('#payrollBaseAmount').value).toBe('310,000');
});

test('how the rules of one employee are saved is not said of the next one, but a failure is told', async () => {
  open(ana);
  const answer = slowly(`${payrollPaths.employees}/a`);
  press('savePayrollRules');
  await vi.waitFor(() => expect(element('#payrollRuleStatus').textContent).toBe('正在保存…'));
  open(bruno);
  // The "saving" text belongs to Ana and has to go when Bruno is opened.
  expect(element('#payrollRuleStatus').textContent).toBe('');
  answer(refusal(503, '', '服务器正忙'));
  await vi.waitFor(() => expect(notice).toHaveBeenCalledWith('Ana的规则可能没有保存：服务器正忙', true));
  // Her failure is told by the notice alone; the line beside Bruno's rules stays empty.
  expect(element('#payrollRuleStatus').textContent).toBe('');
});

test('a paid wage counts as paid when the history can’t be read afterwards', async () => {
  open(ana);
  // Replies are used in order: the periods so far, the stored wage, then the refused reading of
  // the history.
  server.answer(periodsOf(ana), json({ items: [] }), json({ id: 'new' }), refusal(503, '', '服务器正忙'));
  press('finalizePayroll');
  await vi.waitFor(() => expect(server.to(periodsOf(ana))).toHaveLength(3));
  // The button works again only at the end of the run, so the status is read after the refusal has
  // been dealt with.
  await vi.waitFor(() => expect(element<HTMLButtonElement>('#finalizePayroll').disabled).toBe(false));
  expect(status()).toContain('本期工资已完成');
});

test('whoever closes the history before a period has come keeps what he types', async () => {
  open(ana);
  server.answer(periodsOf(ana), json({ items: [{ id: 'late', status: 'draft', final_salary: 1 }] }));
  press('openPayrollHistory');
  const answer = slowly(period('late'));
  // The entry appears once the history has loaded; until then the click throws and waitFor tries
  // again.
  await vi.waitFor(() => element('[data-payroll-period="late"]').click());
  const history = element<HTMLDialogElement>('#payrollHistoryDialog');
  // The close event comes after close() has returned, so the test listens beforehand and waits for
  // it before typing.
  const closed = new Promise((done) => history.addEventListener('close', done));
  history.close();
  await closed;
  field('#payrollReceiptNote').value = '新的';
  answer(json(stored('late', false)));
  // What comes behind it has come: so has the period.
  server.answer(periodsOf(ana), json({ items: [] }));
  press('openPayrollHistory');
  await vi.waitFor(() => expect(history.open).toBe(true));
  expect(field('#payrollReceiptNote').value).toBe('新的');
});

test('a page that another network sends in place of an answer lists nobody and has stored nothing', async () => {
  // A function, because the body of a Response can be read only once. Its status is 200, so
  // success can't be told from the status alone.
  const otherPage = (): Response => new Response('<!doctype html>', { headers: { 'Content-Type': 'text/html' } });
  open(ana);
  server.answer(periodsOf(ana), otherPage());
  press('savePayrollDraft');
  await vi.waitFor(() => expect(status()).toContain('无法读取'));
  server.answer(payrollPaths.employees, otherPage());
  press('refreshPayrollEmployees');
  await vi.waitFor(() => expect(element('#payrollEmployees').textContent).toContain('没有读到员工档案'));
});
