import {
  type PayrollCreation,
  type PayrollPeriodInput,
  type PayrollPeriodRow,
  payrollPaths,
} from '../../../contract/payroll';
import type {
  PayrollAttendanceDay,
  PayrollInput,
  PayrollResult,
  PayrollRules,
} from '../../../contract/payroll-settlement';
import type { Id } from '../../../contract/values';
import { $ } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { money } from '../../ui/numbers/amounts';
import { readAttendanceRows } from '../attendance/grid';
import { holidayDoubt } from '../attendance/loading';
import { readOtherItems, readPurchaseRows } from '../purchases/rows';
import { payrollRequest, sending, unsavedText } from '../request';
import { completePayrollRules, isRuleMissing, readBaseAmount, readPayrollRules } from '../rules/form';
import { smallAmountsDoubt, wageDoubt } from '../rules/likely-wage';
import { calculate } from '../settlement/calculate';
import { cycleLabels, keyOf } from '../settlement/tables';
import { beginSaving, desk, holdChanges, holdSettlement, showStatus } from './desk';
import { openPeriodHistory, paidDaysDoubt, readPeriods } from './history';
import { isOutdated, markOutdated, renderPayrollResult, showNextStep } from './result';

interface ShownInput extends PayrollInput {
  attendance: PayrollAttendanceDay[];
}

interface Settled {
  readonly input: ShownInput;
  readonly result: PayrollResult;
}

/** What the result on screen was reckoned from, or for a stored one what it was opened with. */
let settledFrom = '';

const textIn = (selector: string): string => $<HTMLInputElement>(selector)?.value ?? '';

/** As the page shows it. */
function readPayrollInput(rules: PayrollRules): ShownInput {
  const { employee } = desk;
  return {
    employeeId: employee?.id ?? '',
    employeeName: employee?.name ?? '',
    position: employee?.position ?? '',
    cycle: keyOf(cycleLabels, textIn('#payrollCycle'), rules.cycle),
    startDate: textIn('#payrollStartDate'),
    endDate: textIn('#payrollEndDate'),
    payBasis: rules.payBasis,
    baseAmount: readBaseAmount(),
    rules,
    attendance: readAttendanceRows(),
    purchases: readPurchaseRows(),
    ...readOtherItems(),
  };
}

/** Reckons the wage and shows it. Fails with what the user should know; the earlier result stays. */
function settle(): Settled {
  if (!desk.employee) throw new Error('请先选择员工');
  if (!textIn('#payrollStartDate') || !textIn('#payrollEndDate')) throw new Error('请选择本期的开始和结束日期');
  const input = readPayrollInput(completePayrollRules());
  const result = calculateShown(input);
  showSettled(result);
  return { input, result };
}

/** No slip may name other days than those that are paid. */
function calculateShown(input: ShownInput): PayrollResult {
  const { attendance, startDate, endDate } = input;
  const isOtherPeriod =
    attendance.length > 0 && (attendance[0]?.date !== startDate || attendance.at(-1)?.date !== endDate);
  if (isOtherPeriod) throw new Error('出勤表还是原来的日期，请先按“重新生成日期”');
  return calculate(input);
}

export function showSettled(result: PayrollResult): void {
  renderPayrollResult(result);
  settledFrom = JSON.stringify(readPayrollInput(readPayrollRules()));
}

export function calculatePayroll(): void {
  try {
    settle();
    showStatus('工资已算好，请核对下面的明细。');
    $('#payrollOutcome')?.scrollIntoView({ block: 'start' });
  } catch (error) {
    showStatus(errorMessage(error), true);
  }
}

/** Once there is a result it follows every change: nobody prints or pays what was true before. */
export function followChanges(): void {
  if (!desk.result) return;
  const wasOutdated = isOutdated();
  const isIncomplete = isRuleMissing();
  const input = readPayrollInput(readPayrollRules());
  const text = JSON.stringify(input);
  const isSettled = !isIncomplete && (text === settledFrom || resettle(input));
  if (isSettled) settledFrom = text;
  // What was missing is there now.
  if (isSettled && wasOutdated) showStatus('');
  markOutdated(!isSettled);
}

function resettle(input: ShownInput): boolean {
  try {
    renderPayrollResult(calculateShown(input));
    return true;
  } catch {
    // Somebody is in the middle of typing; pressing a key tells what is missing.
    return false;
  }
}

export async function savePeriod(finalize: boolean): Promise<void> {
  const { employee } = desk;
  const save = beginSaving(finalize ? 'finalizePayroll' : 'savePayrollDraft');
  if (!save) return;
  const isCurrent = holdSettlement();
  try {
    const settled = finalize ? await settleFinally(isCurrent) : settle();
    if (!settled || !isCurrent()) return;
    showStatus('正在保存…');
    const noteSaved = holdChanges();
    const { id } = await payrollRequest<{ id: Id }>(...requestOf(settled, finalize));
    const done = finalize ? '本期工资已完成，员工资料和规则快照已保存。' : '草稿已保存，以后可以继续填写。';
    if (!isCurrent()) return services.notice(`${employee?.name}：${done}`);
    noteSaved();
    desk.periodId = id;
    desk.isPaid = finalize;
    showNextStep();
    showStatus(done);
    // Paid is paid, also when the history can't be read just now.
    if (finalize) await openPeriodHistory().catch(() => {});
  } catch (error) {
    if (isCurrent()) showStatus(errorMessage(error), true);
    else services.notice(unsavedText(`${employee?.name}的工资`, error), true);
  } finally {
    save.end();
  }
}

/** What the owner has agreed to; null when he hasn't. */
async function settleFinally(isCurrent: () => boolean): Promise<Settled | null> {
  // What is missing is said at once.
  const { input } = settle();
  const earlier = await readPeriods(input.employeeId);
  return isCurrent() ? agree(earlier) : null;
}

async function agree(earlier: readonly PayrollPeriodRow[]): Promise<Settled | null> {
  const shown = settle();
  if (!(await isConfirmed(shown, earlier))) return null;
  // Holidays that came while he was reading may have changed the sum.
  const settled = settle();
  return settled.result.net === shown.result.net ? settled : agree(earlier);
}

/** With the sum and its days before his eyes, and what is odd about them: afterwards nobody can change it. */
async function isConfirmed({ input, result }: Settled, earlier: readonly PayrollPeriodRow[]): Promise<boolean> {
  const doubts = [
    paidDaysDoubt(input, earlier),
    wageDoubt(input.baseAmount),
    smallAmountsDoubt(input),
    holidayDoubt(input.attendance),
  ].filter(Boolean);
  const days = `${result.startDate} ～ ${result.endDate}`;
  const question = '确认完成本期工资结算吗？保存后历史工资和规则快照不能修改。';
  const answer = await window.LumatraDialog?.confirm({
    icon: '薪',
    title: `${desk.isPaid ? '这份工资已经完成过，再结算一次' : '完成结算'}：${result.employeeName} ${money(result.net)}`,
    message: [days, ...doubts, question].join('\n\n'),
    confirmText: '确认完成',
    focusCancel: doubts.length > 0,
  });
  return answer === true;
}

function requestOf({ input, result }: Settled, finalize: boolean): [path: string, options: RequestInit] {
  const body: PayrollPeriodInput = {
    employee_id: input.employeeId,
    period_start: input.startDate,
    period_end: input.endDate,
    attendance: input.attendance,
    attendance_summary: { ...result.summary },
    calculation_result: result,
    purchases: [...input.purchases],
    final_salary: result.net,
    note: input.note,
    finalize,
  };
  if (desk.periodId) return [`${payrollPaths.periods}/${encodeURIComponent(desk.periodId)}`, sending('PUT', body)];
  const creation: PayrollPeriodInput & PayrollCreation = { ...body, request_id: desk.creation };
  return [`${payrollPaths.employees}/${encodeURIComponent(input.employeeId)}/periods`, sending('POST', creation)];
}
