/*
 * Drives the module panel through the whole page with prepared answers, and checks what a person
 * would read as well as which requests went out. Each test signs in with a single module visible
 * and opens it through its key in the bar. The tests on people go on to press buttons, changing
 * the prepared answer between two presses to play a lost connection, a refusal or a success.
 */
import { expect, test, vi } from 'vitest';
import { modulePaths, noModuleAccess, staffPaths } from '../../../../contract/staff-page';
import { ApiError } from '../../../core/requests/error';
import { element } from '../../../ui/page-under-test';
import { answers, askedFor, openStaffPage, sessionOf, texts } from '../page-under-test';

/**
 * The answer has to be there before the click, which sends the request. The team has a path of its
 * own; the other modules share one. The wait ends as soon as the loading text is gone, so it
 * serves failed readings too.
 */
const open = async (module: string, reply: unknown): Promise<void> => {
  await openStaffPage(sessionOf({ module_visibility: { [module]: true } }));
  answers.set(module === 'team' ? staffPaths.teamList : staffPaths.app, reply);
  element(`[data-staff-module="${module}"]`).click();
  await vi.waitFor(() => expect(element('#staffModuleStatus').textContent).not.toBe('正在读取…'));
};
/**
 * Finds a button by its exact text. A missing one is passed over here and shows up in the
 * expectation that follows.
 */
const press = (text: string): void =>
  [...document.querySelectorAll<HTMLButtonElement>('#staffModule button')]
    .find((key) => key.textContent === text)
    ?.click();

test('records are read as lines, the first hundred of them', async () => {
  // With the two entries placed before these, 152 come in and 100 are shown.
  const items = Array.from({ length: 150 }, (_, place) => ({ id: `${place}`, receipt_no: `A-${place}` }));
  await open('sales_management', {
    items: [{ sale_amount: 12.5 }, { id: 7, display_name: '', name: '早班' }, ...items],
  });
  // The first entry has no name at all and gets the general word; the second has an empty
  // display_name, so name wins over the id 7; the third shows its receipt_no, which is looked up
  // before its id. Name and facts are separate elements, hence no space between them.
  expect(texts('.staff-entries li').slice(0, 3)).toEqual(['记录$ 12,50', '早班', 'A-0']);
  expect(texts('.staff-entries li')).toHaveLength(100);
  expect(askedFor(staffPaths.app)).toEqual([
    { method: 'GET', path: modulePaths.sales_management, query: {}, body: null },
  ]);
});

test('what the owner has to do is listed with its days', async () => {
  // Weekday 7 counts as 0, which is Sunday. The yearly date loses its leading zeros, 05 becoming
  // 5, while the date that happens once keeps them.
  await open('calendar', {
    items: [
      { id: 'a', title: '交电费', recurrence_type: 'monthly', monthly_day: 8, notes: '' },
      { id: 'b', title: '订货', recurrence_type: 'weekly', weekday: 7, notes: '' },
      { id: 'c', title: '圣诞货', recurrence_type: 'yearly', task_date: '2026-11-05', notes: '' },
      { id: 'd', title: '修冰柜', recurrence_type: 'once', task_date: '2026-11-05', notes: '' },
    ],
  });
  const lines = ['交电费每月 8 号', '订货每周星期日', '圣诞货每年 11 月 5 日', '修冰柜2026/11/05'];
  expect(texts('.staff-entries li')).toEqual(lines);
});

test('the dollar is said in pesos', async () => {
  // Two numbers under these names make a quote, not a list, so the reply takes the path through
  // record().
  await open('exchange_rate', { compra: 1480, venta: 1520.5 });
  expect(texts('.staff-quote dd')).toEqual(['$ 1.480,00', '$ 1.520,50']);
});

test('what to look out for is said in words', async () => {
  await open('product_risk', { warning: '只登记商品。', country_options: [], issue_options: ['漏气', '变质'] });
  expect([texts('.staff-entries b'), texts('#staffModuleContent > .note')]).toEqual([
    ['漏气', '变质'],
    ['只登记商品。'],
  ]);
});

test('a module that the owner has closed since stays closed', async () => {
  // The refusal's text is what closes the module on the page. The second click is then stopped
  // before any request: the count stays at 1, and the message stands in the page's line instead of
  // the module's.
  await open('purchase_analysis', new ApiError(403, { message: noModuleAccess }));
  expect(texts('#staffModuleStatus')).toEqual([noModuleAccess]);
  element('[data-staff-module="purchase_analysis"]').click();
  expect([texts('#staffMessage'), askedFor(staffPaths.app).length]).toEqual([[noModuleAccess], 1]);
});

/**
 * With a single job on offer, the form's choice falls on it without a click.
 */
const team = { can_create: true, create_jobs: { carnicero: '肉柜员' }, job_options: {}, items: [] };
const typeName = (name: string): void => {
  element<HTMLInputElement>('#staffModule [name="display_name"]').value = name;
};

test('a person whose creation got no answer is sent again unchanged, and is there once', async () => {
  await open('team', team);
  element<HTMLDetailsElement>('#staffModuleContent details').open = true;
  // Status 0 is no refusal, so the person stays kept as unanswered.
  answers.set(staffPaths.teamCreate, new ApiError(0, { message: '连接请求超时，请检查网络后重试' }));
  typeName('王丽');
  press('保存新人员');
  await vi.waitFor(() => expect(element('#staffModuleStatus').textContent).toContain('超时'));

  // The person leaves the list and comes back.
  element('[data-staff-module="team"]').click();
  await vi.waitFor(() => expect(element('#staffModuleStatus').textContent).toBe('已从本店主机读取。'));
  // The form holds the first person by now, and this name must not get through to the request.
  typeName('李四');
  answers.set(staffPaths.teamCreate, {});
  press('保存新人员');
  // Three readings: the first opening, the return, and the one after the successful creation.
  await vi.waitFor(() => expect(askedFor(staffPaths.teamList)).toHaveLength(3));
  const [first, second] = askedFor(staffPaths.teamCreate);
  expect(first).toMatchObject({ display_name: '王丽', job_key: 'carnicero' });
  // Equality covers request_id as well, so the repeat is the same request and not a new one with
  // the same name.
  expect(second).toEqual(first);
});

test('what the server refuses can be put right', async () => {
  await open('team', team);
  // A 422 is a refusal: nothing was created, so the fields are free again and the corrected name
  // goes out.
  answers.set(staffPaths.teamCreate, new ApiError(422, { message: '已有同名人员。', field: 'display_name' }));
  typeName('王丽');
  press('保存新人员');
  await vi.waitFor(() => expect(element('#staffModuleStatus').textContent).toBe('已有同名人员。'));
  typeName('王丽丽');
  answers.set(staffPaths.teamCreate, {});
  press('保存新人员');
  await vi.waitFor(() => expect(askedFor(staffPaths.teamCreate)).toHaveLength(2));
  expect(askedFor(staffPaths.teamCreate)[1]).toMatchObject({ display_name: '王丽丽' });
});

test('somebody who waits for his first code learns who makes it, and is shut out only after a question', async () => {
  await open('team', { ...team, items: [{ id: 'p2', display_name: 'Ana', job_key: 'stocker', status: 'active' }] });
  const activation = { state: 'not_activated' };
  const rights = { can_edit: true, access: {}, field_labels: {}, permissions: [], feature_permission_catalog: [] };
  answers.set(staffPaths.teamPerson, { display_name: 'Ana', status: 'active', fields: {}, activation, ...rights });
  // The form for a new person comes first in the list, so the last details element is Ana's row;
  // opening it reads her.
  element<HTMLDetailsElement>('#staffModuleContent details:last-child').open = true;
  await vi.waitFor(() => expect(texts('.staff-person p')).toContain('激活状态：未激活，授权码由店主生成'));
  const confirm = vi.fn(async () => false);
  window.LumatraDialog = { confirm, alert: vi.fn(), close: vi.fn() };
  press('停用此人员');
  // Once no button is busy the declined click has run its course, so the empty list of requests
  // below isn't merely read too early.
  await vi.waitFor(() => expect(document.querySelector('#staffModule [aria-busy]')).toBeNull());
  expect([confirm.mock.calls.length, askedFor(staffPaths.teamStatus)]).toEqual([1, []]);
  confirm.mockResolvedValue(true);
  press('停用此人员');
  await vi.waitFor(() => expect(askedFor(staffPaths.teamStatus)).toEqual([{ operator_id: 'p2', status: 'disabled' }]));
});
