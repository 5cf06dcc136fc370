/*
 * Sends payroll requests to a running shop as two signed-in accounts and checks the answers and
 * what was kept. Tests that need an employee create one, build a week's wage with the client's own
 * calculation, send it and read the history back. The shop and its fixed clock are shared by the
 * whole run, so a test that moves the time puts it back to noon at its end. Repeated sends,
 * completed periods, refused wages and the separation of accounts are the main concerns.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { calculate } from '../../client/payroll/settlement/calculate';
import {
  type PayrollEmployee,
  type PayrollPeriod,
  type PayrollPeriodInput,
  type PayrollPeriodRow,
  payrollPaths,
} from '../../contract/payroll';
import type { PayrollAttendanceDay, PayrollInput } from '../../contract/payroll-settlement';
import type { Id } from '../../contract/values';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';
import { addDays } from '../store/store-time';

/**
 * 15:00 in UTC, so it is 20 March both there and at UTC−3. The tests that let time pass count from
 * here.
 */
const noon = Date.parse('2026-03-20T12:00:00-03:00');

let shop: TestShop;
/** Nobody works for them yet. */
let visitor: Visitor;
/**
 * A second account, which tries to reach what the first one owns.
 */
let other: Visitor;
// The clock has to stand still before the shop starts, so that whatever it stores at the start is
// dated from noon too. Only Date is faked: real timers go on running, and requests that wait for
// them can finish.
beforeAll(async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.setSystemTime(noon);
  shop = await startTestShop({ demoProducts: 5 });
  [visitor, other] = await Promise.all([shop.signedIn('LINMEI'), shop.signedIn('NUEVA')]);
});
afterAll(async () => {
  await shop.close();
  vi.useRealTimers();
});

/**
 * A complete, valid employee, which tests spread and then change in one or two fields. The
 * salary_config names a single rule on purpose: the first test expects the answer to have
 * standardHours filled in beside it.
 */
const profile = {
  ...{ name: 'Marta Giménez', position: '冷切柜员（fiambrera）', gender: '女', document_id: '24518330', age: '46' },
  ...{ phone: '', hire_date: '2022-05-09', base_salary: 1_200_000, salary_config: { lateGraceMinutes: 5 } },
};
/**
 * The default for who is read at each call, not when the module loads, so it finds the visitor
 * that beforeAll has signed in by then. The status isn't checked here; a refused employee would
 * show in the test that uses the body.
 */
const employ = async (name: string, who = visitor): Promise<PayrollEmployee> =>
  (await who.post<PayrollEmployee>(payrollPaths.employees, { ...profile, name })).body;
const employees = async (who = visitor): Promise<PayrollEmployee[]> =>
  (await who.get<{ items: PayrollEmployee[] }>(payrollPaths.employees)).body.items;
const periodsPath = ({ id }: PayrollEmployee): string => `${payrollPaths.employees}/${id}/periods`;
const periodPath = (id: Id): string => `${payrollPaths.periods}/${id}`;
/**
 * Reads as the first account whichever employee is given, and works for a deactivated employee
 * too.
 */
const history = async (employee: PayrollEmployee): Promise<PayrollPeriodRow[]> =>
  (await visitor.get<{ items: PayrollPeriodRow[] }>(periodsPath(employee))).body.items;
const read = async (id: Id): Promise<PayrollPeriod> => (await visitor.get<PayrollPeriod>(periodPath(id))).body;

/** A week's wage as the page sends it. */
function week(employee: PayrollEmployee, change: Partial<PayrollInput> = {}, finalize = false): PayrollPeriodInput {
  // Seven days from Monday 9 to Sunday 15 March. The weekday counts from Sunday as 0, so index 0
  // gives 1 and index 6 gives 7 % 7 = 0.
  const attendance = Array.from(
    { length: 7 },
    (_, index): PayrollAttendanceDay => ({
      ...{ date: addDays('2026-03-09', index), weekday: (index + 1) % 7, firstTurnoStatus: 'work', plannedHours: 8 },
      ...{ secondTurnoStatus: 'work', actualHours: 8, lateMinutes: 0, overtimeHours: 0, makeupHours: 0, note: '' },
    }),
  );
  // The wage comes from the same function that the client uses, because the server refuses a
  // final_salary that doesn't follow from the attendance. The change is spread last and replaces
  // whole properties: rules given there take the place of the employee's salary_config instead of
  // being merged with it.
  const result = calculate({
    ...{ employeeId: employee.id, employeeName: employee.name, position: employee.position, cycle: 'weekly' },
    ...{ startDate: '2026-03-09', endDate: '2026-03-15', payBasis: 'monthly', baseAmount: employee.base_salary },
    ...{ rules: employee.salary_config, attendance, otherBonus: 0, otherDeduction: 0, note: '' },
    purchases: [{ name: 'Arroz 5 kg', amount: 0, discount: 10 }],
    ...change,
  });
  return {
    employee_id: employee.id,
    ...{ period_start: result.startDate, period_end: result.endDate, attendance, finalize, note: result.note },
    ...{ attendance_summary: { ...result.summary }, calculation_result: result, final_salary: result.net },
    purchases: [...result.purchases],
  };
}

test('an employee sent twice is there once, is changed, and leaves the wages behind', async () => {
  // Both requests are under way together and carry no request_id, so here the repeat has to be
  // recognised by what it contains.
  const [employee, again] = await Promise.all([employ('Ana'), employ('Ana')]);
  expect(again).toEqual(employee);
  expect(employee).toMatchObject({ ...profile, name: 'Ana', salary_config: { lateGraceMinutes: 5, standardHours: 8 } });
  // Completed before the raise, so that the end of the test can tell whether the old wage was
  // kept.
  const { body } = await visitor.post(periodsPath(employee), week(employee, {}, true));

  const path = `${payrollPaths.employees}/${employee.id}`;
  const raised = { ...employee, base_salary: 1_500_000 };
  expect((await visitor.send('PUT', path, raised)).body).toEqual(raised);
  expect(await employees()).toContainEqual(raised);

  // Deleting takes the employee off the list and makes further changes answer 404, but the periods
  // can still be read under the same id.
  expect((await visitor.send('DELETE', path)).status).toBe(204);
  expect((await employees()).map(({ id }) => id)).not.toContain(employee.id);
  expect((await visitor.send('PUT', path, raised)).status).toBe(404);
  // 280,000 is 7/30 of the 1,200,000 that held when the week was settled. With the raised
  // 1,500,000 the same share would be 350,000.
  expect(await history(employee)).toMatchObject([{ id: body.id, final_salary: 280_000 }]);
});

test('a draft becomes a completed period, which stays as it was whatever happens later', async () => {
  const employee = await employ('Berta');
  const { body } = await visitor.post<{ id: Id }>(periodsPath(employee), week(employee));
  // Differs from the draft in bonus, rules and finalize, so the read that follows shows that the
  // whole content was replaced and not just the status.
  const settled = week(employee, { otherBonus: 50_000, rules: { presentismoPercent: 10 } }, true);
  expect((await visitor.send('PUT', periodPath(body.id), settled)).body).toEqual(body);

  const completed = await read(body.id);
  // The employee and the rules are kept as copies inside the period. The expected rules are those
  // of the calculation's result, not the single one that was passed in.
  expect(completed).toEqual({
    ...settled,
    ...{ id: body.id, status: 'final', employee_snapshot: employee },
    rules_snapshot: settled.calculation_result.rules,
  });
  // Changes name and wage after completion. If the period looked its employee up instead of
  // keeping a copy, the last comparison would fail.
  await visitor.send('PUT', `${payrollPaths.employees}/${employee.id}`, { ...profile, name: 'B.', base_salary: 1 });
  // Neither another completed wage nor a return to a draft is accepted once the period is final.
  for (const change of [week(employee, { otherBonus: 1 }, true), week(employee)])
    expect((await visitor.send('PUT', periodPath(body.id), change)).status).toBe(409);
  expect(await read(body.id)).toEqual(completed);
});

test('a period whose answer was lost is there once, also when it is completed then', async () => {
  const employee = await employ('Carla');
  const send = async (finalize: boolean): Promise<Id> =>
    (await visitor.post<{ id: Id }>(periodsPath(employee), week(employee, {}, finalize))).body.id;
  const id = await send(false);
  // A draft sent again finds the first one, a completing send turns that same one final, and its
  // repeat is accepted because nothing in it differs.
  expect([await send(false), await send(true), await send(true)]).toEqual([id, id, id]);
  // Completing by PUT what is already complete with the same content is no conflict either; a
  // different content would get 409, as the test before shows.
  expect((await visitor.send('PUT', periodPath(id), week(employee, {}, true))).body).toEqual({ id });
  expect(await history(employee)).toMatchObject([{ id, status: 'final' }]);

  // Without a request_id a repeat is recognised for a limited time. A minute later the same week
  // counts as a new period.
  vi.setSystemTime(noon + 60_000);
  expect(await send(true)).not.toBe(id);
  vi.setSystemTime(noon);
});

test('what is sent again long after its answer was lost is there once, as it was sent last', async () => {
  // With an id of its own a request is recognised however its content has changed, and here ten
  // minutes later, when the content alone would no longer do.
  const request_id = 'one-employee';
  const employ = (name: string) =>
    visitor.post<PayrollEmployee>(payrollPaths.employees, { ...profile, name, request_id });
  const { body: employee } = await employ('Dora');
  const settle = (otherBonus: number, finalize: boolean) =>
    visitor.post<{ id: Id }>(periodsPath(employee), {
      ...week(employee, { otherBonus }, finalize),
      request_id: 'one-period',
    });
  const { body } = await settle(0, false);
  vi.setSystemTime(noon + 600_000);
  // The id leads back to the first employee, and the new name is then applied to it: the answer
  // has the old id and the last name sent.
  expect((await employ('Dora G.')).body).toEqual({ ...employee, name: 'Dora G.' });
  expect((await settle(50_000, true)).body).toEqual(body);
  // The id still finds the period, but that is final by now, so a bonus of 1 is a conflict and not
  // a second period.
  expect((await settle(1, true)).status).toBe(409);
  // The week's 280,000 and the bonus of 50,000 from the send that completed it.
  expect(await history(employee)).toMatchObject([{ id: body.id, status: 'final', final_salary: 330_000 }]);
  vi.setSystemTime(noon);
});

// Each change spoils a wage that is otherwise valid. A wage that contradicts the employee or the
// reckoning gets 409, and dates that don't fit together get 400. In the third case the period ends
// on 14 March while the attendance goes on to the 15th; in the fourth the 15th is there twice.
test.each<[string, number, (period: PayrollPeriodInput) => object]>([
  ['doesn’t follow from the attendance', 409, ({ final_salary }) => ({ final_salary: final_salary + 1 })],
  ['is another employee’s', 409, () => ({ employee_id: 'somebody' })],
  ['is for days of another period', 400, () => ({ period_start: '2026-03-08', period_end: '2026-03-14' })],
  ['counts a day twice', 400, ({ attendance }) => ({ attendance: [...attendance, ...attendance.slice(-1)] })],
  ['is for more than 62 days', 400, () => ({ period_start: '2026-01-13' })],
  ['ends before it begins', 400, () => ({ period_end: '2026-03-08' })],
])('a wage that %s is not stored', async (_fault, status, change) => {
  const employee = await employ('Delia');
  const period = week(employee);
  // The change is spread over the finished period, after the calculation, so the result isn't
  // reckoned anew to match it.
  expect((await visitor.post(periodsPath(employee), { ...period, ...change(period) })).status).toBe(status);
  expect(await history(employee)).toEqual([]);
});

test('nobody finds the employees and wages of another account', async () => {
  const employee = await employ('Elsa');
  const { body } = await visitor.post<{ id: Id }>(periodsPath(employee), week(employee));
  const path = `${payrollPaths.employees}/${employee.id}`;
  // Covers reading, changing, deleting and adding. The answer is 404 throughout, which doesn't
  // tell the other account that such an id exists.
  const attempts = await Promise.all([
    other.send('PUT', path, employee),
    other.send('DELETE', path),
    other.get(periodsPath(employee)),
    other.post(periodsPath(employee), week(employee)),
    other.get(periodPath(body.id)),
    other.send('PUT', periodPath(body.id), week(employee)),
  ]);
  expect(attempts.map(({ status }) => status)).toEqual(attempts.map(() => 404));
  expect(await employees(other)).toEqual([]);
  // The refused PUT and DELETE must have had no effect either: the employee is still listed,
  // unchanged.
  expect(await employees()).toContainEqual(employee);
});

test.each([
  ['name', ' '],
  ['base_salary', 0],
  ['age', '121'],
  ['hire_date', '2026-02-30'],
])('an employee’s %s can’t be "%s"', async (field, value) => {
  // The brackets make the tested field's name the key, which replaces the valid value. The answer
  // has to name that same field, so a refusal for another reason doesn't pass. 2026-02-30 has the
  // form of a date but is no day of the calendar.
  const { status, body } = await visitor.post(payrollPaths.employees, { ...profile, [field]: value });
  expect([status, body.field]).toEqual([400, field]);
});

test('the demonstration has five people, one paid fortnight and one that has begun', async () => {
  const owner = await shop.signedIn();
  const people = await employees(owner);
  // Promise.all keeps the order of the people, so the statuses come out in the same order on every
  // run, whichever answer arrives first.
  const answers = await Promise.all(people.map((one) => owner.get<{ items: PayrollPeriodRow[] }>(periodsPath(one))));
  const statuses = answers.flatMap(({ body }) => body.items.map(({ status }) => status));
  expect([people.length, statuses]).toEqual([5, ['draft', 'final']]);
});
