/*
 * Builds the real payroll page in a browser test, with a scripted server and mocked dialogs,
 * notices and holidays around it. startPayrollPage sets up the markup and listeners once;
 * openPayrollPage then brings the page back to a known start before a test. The other helpers
 * press keys, read what is shown or sent, and supply stored periods. The server and the mocks are
 * shared, so answers have to be laid in before the action that asks for them.
 */
import { expect, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { HolidayRecord } from '../../contract/calendar';
import {
  type PayrollEmployee,
  type PayrollPeriod,
  type PayrollPeriodInput,
  payrollPaths,
} from '../../contract/payroll';
import { startWithPage } from '../core/later-areas';
import { json, ScriptedServer, type SentRequest } from '../core/requests-under-test';
import { provide } from '../core/services';
import { element } from '../ui/page-under-test';
import attendance from './attendance/panel.html?raw';
import { startAttendance } from './attendance/start';
import dialogs from './page/dialogs.html?raw';
import panel from './page/panel.html?raw';
import { activatePayroll, bindPayrollPage } from './page/setup';
import purchases from './purchases/panel.html?raw';
import { startPurchases } from './purchases/rows';
import { startPayrollRules } from './rules/form';
import rules from './rules/panel.html?raw';
import { calculate } from './settlement/calculate';
import { normalizePayrollRules } from './settlement/rules';
import slip from './slip/panel.html?raw';

/** For tests: the page on which wages are settled, for two employees. */

export const server = new ScriptedServer();
/**
 * Agrees by default, so completing a wage and leaving unsaved work both go through. A test of
 * refusal has to change the answer.
 */
export const confirm = vi.fn(async () => true);
export const notice = vi.fn();
export const loadYear = vi.fn(async (): Promise<{ items: Partial<HolidayRecord>[] }> => ({ items: [] }));

export const person = (id: string, name: string, base_salary: number): PayrollEmployee => ({
  ...{ id, name, base_salary, position: '店长（gerente）', gender: '', document_id: '', age: null, phone: '' },
  ...{ hire_date: '', salary_config: normalizePayrollRules({ cycle: 'weekly' }) },
});
export const ana = person('a', 'Ana', 300_000);
/**
 * The tag in the name would turn into an element wherever a name is written to the page as markup.
 */
export const bruno = person('b', 'Bruno <b>', 600_000);

export const periodsOf = ({ id }: PayrollEmployee): string => `${payrollPaths.employees}/${id}/periods`;
export const period = (id: string): string => `${payrollPaths.periods}/${id}`;
export const field = (selector: string): HTMLInputElement => element(selector);
export const status = (): string => element('#payrollCalculationStatus').textContent;
/**
 * Amounts may contain no-break spaces; turned into plain ones, they can be compared with ordinary
 * typed text.
 */
export const net = (): string => element('.payroll-net').textContent.replace(/\s/g, ' ');
export const press = (id: string): void => element(`#${id}`).click();
export const written = (): SentRequest[] => server.sent.filter(({ method }) => method !== 'GET');
export const sentBody = <Body = PayrollPeriodInput>(request: SentRequest | undefined): Body =>
  JSON.parse(request?.body ?? '');

export function startPayrollPage(): void {
  startWithPage('calendar', () => {});
  Object.assign(window, {
    VarnoCalendar: { loadYear },
    LumatraDialog: { confirm },
  });
  provide({ notice, formatDolarAmountInput: () => {}, selectedDatabaseResource: () => null });
  const parts = { rules, attendance, purchases, slip };
  // Each include mark is replaced by the panel of its room: payroll/slip/panel.html gives
  // parts.slip. A room missing from parts would leave the word undefined in the page.
  const whole = panel.replace(
    /<!-- include payroll\/(\w+)\/panel\.html -->/g,
    (_, room: keyof typeof parts) => parts[room],
  );
  // The markup has to stand before the start functions and bindPayrollPage look for their
  // elements.
  document.body.innerHTML = `<section id="payroll">${whole}</section>${dialogs}`;
  startPayrollRules();
  startAttendance();
  startPurchases();
  bindPayrollPage();
}

/** With nobody's wages on the desk. */
export async function openPayrollPage(): Promise<void> {
  // A fixed width, because opening a workspace depends on whether the layout is that of a phone.
  await page.viewport(1280, 800);
  vi.stubGlobal('fetch', server.fetch);
  for (const dialog of document.querySelectorAll('dialog')) dialog.close();
  // Changes left unsaved by an earlier test lead to confirm, whose usual yes lets the workspace
  // close.
  press('closePayrollWorkspace');
  // With a start date present, activatePayroll fetches the holidays too.
  field('#payrollStartDate').value = '2026-03-02';
  // The body of a Response can be read only once, so each reply is made separately.
  server.answer(payrollPaths.employees, ...Array.from({ length: 9 }, () => json({ items: [ana, bruno] })));
  server.answer(periodsOf(ana), ...Array.from({ length: 9 }, () => json({ items: [] })));
  await activatePayroll();
  // Emptied after activation, so that a test finds only the requests and calls it caused itself.
  // Clearing the mocks forgets their calls but keeps what they answer.
  server.sent.length = 0;
  vi.clearAllMocks();
}

export function open({ id }: PayrollEmployee): void {
  element(`[data-payroll-employee="${id}"]`).click();
}

/** An answer that comes when the test says so. */
export function slowly(path: string): (reply: Response) => void {
  // The promise runs its function at once, so this stand-by is already replaced by the real
  // resolver when answer is returned.
  let answer: (reply: Response) => void = () => {};
  const reply = new Promise<Response>((done) => {
    answer = done;
  });
  server.answer(path, () => reply);
  return answer;
}

/** As the server keeps what was sent. */
export function stored(
  id: string,
  isFinal: boolean,
  changes: Partial<PayrollPeriod['calculation_result']> = {},
): PayrollPeriod {
  // Daily here, while the employees' own rules are weekly, and the base below is 100000 against
  // Ana's 300000: a test can tell stored values from current ones.
  const usualRules = normalizePayrollRules({ monthlyDivisor: 20, cycle: 'daily' });
  const day = { date: '2025-07-01', weekday: 2, firstTurnoStatus: 'work', secondTurnoStatus: 'absent' } as const;
  const result = calculate({
    ...{ employeeId: 'a', employeeName: 'Ana', position: '', cycle: 'daily', payBasis: 'monthly', baseAmount: 100_000 },
    ...{ startDate: '2025-07-01', endDate: '2025-07-01', rules: usualRules, purchases: [], note: '旧' },
    ...{ otherBonus: 700, otherDeduction: 50 },
    attendance: [
      { ...day, plannedHours: 8, actualHours: 4, lateMinutes: 0, overtimeHours: 0, makeupHours: 0, note: '' },
    ],
  });
  // The changes reach only calculation_result; final_salary stays what calculate gave, so a
  // changed net makes the two differ.
  return {
    ...{ id, employee_id: 'a', period_start: '2025-07-01', period_end: '2025-07-01', note: '旧', purchases: [] },
    attendance: [
      { ...day, plannedHours: 8, actualHours: 4, lateMinutes: 0, overtimeHours: 0, makeupHours: 0, note: '' },
    ],
    ...{ attendance_summary: {}, calculation_result: { ...result, ...changes }, final_salary: result.net },
    ...{ finalize: isFinal, status: isFinal ? 'final' : 'draft', employee_snapshot: ana, rules_snapshot: usualRules },
  };
}

/**
 * Ana's workspace must be open already, since the history answer is laid in for her alone.
 */
export async function openStored(kept: PayrollPeriod): Promise<void> {
  const row = { id: kept.id, period_start: '', period_end: '', status: kept.status, final_salary: 1 };
  server.answer(periodsOf(ana), json({ items: [row] }));
  // The first reply serves the opening, the second a later save of the draft to the same path.
  server.answer(period(kept.id), json(kept), json({ id: kept.id }));
  press('openPayrollHistory');
  // Tried again until the history has drawn the row; before that there is nothing to click.
  await vi.waitFor(() => element(`[data-payroll-period="${kept.id}"]`).click());
  // Both messages, for a draft and for a completed period, begin with this word.
  await vi.waitFor(() => expect(status()).toContain('已打开'));
}
