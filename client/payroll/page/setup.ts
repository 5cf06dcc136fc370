/*
 * Connects the keys, lists and dialogs of the payroll page with the functions that do the work.
 * bindPayrollPage needs the page's markup in place, because it looks the elements up at once;
 * activatePayroll then fetches what may have changed and can run again and again. Within the
 * workspace two things are followed apart: whether the result still fits what is shown, and
 * whether there is something unsaved to lose. The second is asked before the workspace is closed.
 */
import { $ } from '../../core/dom';
import { loadPeriodHolidays } from '../attendance/loading';
import { copySummary, printSlip } from '../slip/handing-out';
import { desk, hasUnsavedChanges, noteChange, showStatus } from './desk';
import { loadPayrollEmployees } from './employees';
import { openPayrollHelp } from './help';
import { loadPeriodHistory } from './history';
import { savePayrollRules } from './own-rules';
import { deactivateEmployee, fillEmployeeForm, openNewEmployee, saveEmployee, showCustomPosition } from './profile';
import { calculatePayroll, followChanges, savePeriod } from './settling';
import { openPayrollPeriod } from './stored-period';
import { closeWorkspace, openEmployeeWorkspace, startNewSettlement } from './workspace';

/** What only says which days are meant costs nothing to choose again. */
const notSaved = '.payroll-period, .payroll-bulk';
/**
 * Typing in the bulk fields is no change yet, but pressing the keys that apply them is. Such a
 * press fires no input event, so it is noted by its click.
 */
const changingKeys = '#applyPayrollBulk, #applyPayrollWeekday, #payrollPurchaseBody button';

/** Each time the page is opened: the employees and holidays may have changed, what was typed stays. */
export async function activatePayroll(): Promise<void> {
  // Without a start date there is no period to fetch holidays for; Promise.all simply passes the
  // false through.
  const hasPeriod = Boolean($<HTMLInputElement>('#payrollStartDate')?.value);
  await Promise.all([loadPayrollEmployees(), hasPeriod && loadPeriodHolidays(true)]);
}

/**
 * To be called once: the arrow functions are new at each call, so a second call would make one
 * click act twice.
 */
export function bindPayrollPage(): void {
  // Nothing waits for the promise here, so an action has to report its own failures. An id that
  // isn't on the page is passed over.
  const onClick = (id: string, act: () => unknown): void => $(`#${id}`)?.addEventListener('click', () => void act());
  onClick('refreshPayrollEmployees', loadPayrollEmployees);
  onClick('newPayrollEmployee', openNewEmployee);
  onClick('closePayrollWorkspace', leaveWorkspace);
  // The arrow reads desk.employee at the click; handing it over directly would fix whoever was
  // there at binding.
  onClick('editPayrollEmployee', () => fillEmployeeForm(desk.employee));
  onClick('openPayrollHistory', loadPeriodHistory);
  onClick('newPayrollSettlement', startNewSettlement);
  onClick('savePayrollRules', savePayrollRules);
  onClick('calculatePayroll', calculatePayroll);
  onClick('savePayrollDraft', () => savePeriod(false));
  onClick('finalizePayroll', () => savePeriod(true));
  onClick('deactivatePayrollEmployee', deactivateEmployee);
  onClick('printPayrollSlip', () => handOut(printSlip));
  onClick('copyPayrollSummary', () => handOut(copySummary));

  // Listening on the list itself also covers entries drawn later.
  $('#payrollEmployees')?.addEventListener('click', pressEmployee);
  $('#payrollHistory')?.addEventListener('click', ({ target }) => {
    const id = pressed(target, '[data-payroll-period]')?.dataset.payrollPeriod;
    if (id) void openPayrollPeriod(id);
  });
  $('#payrollEmployeeForm')?.addEventListener('submit', (event) => {
    event.preventDefault();
    void saveEmployee();
  });
  $('#payrollEmployeeForm [name="position"]')?.addEventListener('change', showCustomPosition);
  bindDialogs();
  followWorkspace();
}

async function leaveWorkspace(): Promise<void> {
  // Without a dialog to ask in, mayBeLost gives undefined and the workspace stays open.
  if (!hasUnsavedChanges() || (await mayBeLost())) closeWorkspace();
}

async function mayBeLost(): Promise<boolean | undefined> {
  return window.LumatraDialog?.confirm({
    icon: '薪',
    title: '不保存就离开吗？',
    message: `${desk.employee?.name}的出勤和工资还没有保存，离开后要重新填写。想留着，请先按“保存草稿”。`,
    confirmText: '不保存，离开',
    cancelText: '继续填写',
    focusCancel: true,
  });
}

const pressed = (target: EventTarget | null, selector: string): HTMLElement | null =>
  target instanceof Element ? target.closest<HTMLElement>(selector) : null;

function pressEmployee({ target }: Event): void {
  const id = pressed(target, '[data-payroll-employee]')?.dataset.payrollEmployee;
  // A data attribute is always text, so the id is compared as text. A click beside the entries
  // finds nobody.
  const employee = desk.employees.find((one) => String(one.id) === id);
  if (!employee) return;
  // The workspace comes first: it puts the employee on the desk, and loadPeriodHistory is told no
  // name.
  openEmployeeWorkspace(employee);
  if (pressed(target, '[data-payroll-history]')) void loadPeriodHistory();
}

async function handOut(act: typeof printSlip): Promise<void> {
  if (!desk.result) return;
  const done = await act(desk.result);
  if (done) showStatus(done.text, done.isError);
}

function bindDialogs(): void {
  document.addEventListener('click', ({ target }) => {
    const help = pressed(target, '[data-payroll-help]');
    if (help) openPayrollHelp(help.dataset.payrollHelp);
  });
  for (const dialog of document.querySelectorAll<HTMLDialogElement>('.payroll-dialog')) {
    for (const key of dialog.querySelectorAll('[data-close]')) key.addEventListener('click', () => dialog.close());
  }
}

/** Days also change without anybody typing: holidays arrive, many are set at once. */
function followWorkspace(): void {
  // One action may fire several of these; followChanges reckons again only when the input differs
  // from what was last settled.
  for (const change of ['input', 'change', 'click']) $('#payrollWorkspace')?.addEventListener(change, followChanges);
  $('#payrollWorkspace')?.addEventListener('input', ({ target }) => {
    if (!pressed(target, notSaved)) noteChange();
  });
  $('#payrollWorkspace')?.addEventListener('click', ({ target }) => {
    if (pressed(target, changingKeys)) noteChange();
  });
  const days = $('#payrollAttendanceBody');
  // This sees rows and nodes come and go, not a value that a script sets in a field already there.
  if (days) new MutationObserver(followChanges).observe(days, { childList: true, subtree: true });
}
