/*
 * Runs the dialog in which an employee is created, changed or deactivated. Opening it fills the
 * fields and starts a new count; saving or deactivating then goes through one shared runner, which
 * lets a single request pass at a time and reports how it ended. After each wait the code asks
 * whether the same opening is still on screen, and the desk is matched by employee, so a late
 * answer changes only what it belongs to.
 */
import {
  type PayrollCreation,
  type PayrollEmployee,
  type PayrollEmployeeInput,
  payrollPaths,
} from '../../../contract/payroll';
import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { randomUuid } from '../../core/values/random-uuid';
import { showStatusLine } from '../../ui/notices/status-line';
import { setWorking } from '../../ui/working-button';
import { payrollRequest, sending, unsavedText } from '../request';
import { applyBaseAmount, applyPayrollRules, completePayrollRules, readBaseAmount } from '../rules/form';
import { isWageMeant } from '../rules/likely-wage';
import { amountInField } from '../rules/typed-numbers';
import { payrollNumber } from '../settlement/numbers';
import { desk, showStatus } from './desk';
import { loadPayrollEmployees, offerTeamNames, showSavedEmployee } from './employees';
import { closeWorkspace, openEmployeeWorkspace, showEmployee } from './workspace';

/**
 * The select's value for a position that is typed freely. It is never sent: the text of the second
 * field goes instead.
 */
const ownPosition = '__custom__';
let openings = 0;
/** Names the new employee, however often he is sent before an answer comes. */
let creation = '';
/**
 * Shared by saving and deactivating, so neither can start while the other is running.
 */
let isBusy = false;

type FieldName =
  'name' | 'position' | 'customPosition' | 'gender' | 'age' | 'documentId' | 'phone' | 'hireDate' | 'baseSalary';

const dialog = (): HTMLDialogElement | null => $('#payrollEmployeeDialog');
const field = (name: FieldName): HTMLInputElement | HTMLSelectElement | null =>
  $(`#payrollEmployeeForm [name="${name}"]`);
const typed = (name: FieldName): string => field(name)?.value.trim() ?? '';

function write(name: FieldName, value: string): void {
  const control = field(name);
  if (control) control.value = value;
}

/** A new employee begins with the usual rules. */
export function openNewEmployee(): void {
  closeWorkspace();
  applyPayrollRules();
  fillEmployeeForm(null);
  // Without them the name is typed
  offerTeamNames().catch(() => {});
}

/** The profile of somebody, or an empty one. */
export function fillEmployeeForm(employee: PayrollEmployee | null): void {
  // Makes answers to an earlier opening out of date, even though the same dialog is open again.
  openings += 1;
  creation = randomUuid();
  $('#payrollEmployeeTitle')?.replaceChildren(employee ? '编辑员工' : '新增员工');
  write('name', employee?.name ?? '');
  const position = employee?.position ?? '';
  // A position that the select doesn't offer leaves it without that value, so the check below
  // fails: the select moves to the free choice and the position goes into the text field. An empty
  // position also ends at the free choice, with an empty field.
  write('position', position || ownPosition);
  // A select has no value that it doesn't offer.
  const isListed = field('position')?.value === position && position !== '';
  if (!isListed) write('position', ownPosition);
  write('customPosition', isListed ? '' : position);
  write('gender', employee?.gender ?? '');
  write('age', employee?.age ?? '');
  write('documentId', employee?.document_id ?? '');
  write('phone', employee?.phone ?? '');
  write('hireDate', employee?.hire_date ?? '');
  write('baseSalary', employee ? amountInField(employee.base_salary) : '');
  showCustomPosition();
  const leaving = $('#deactivatePayrollEmployee');
  // Somebody who isn't stored yet can't be deactivated.
  if (leaving) leaving.hidden = !employee;
  say('');
  dialog()?.showModal();
}

export function showCustomPosition(): void {
  const custom = field('customPosition');
  if (!custom) return;
  const isOwn = field('position')?.value === ownPosition;
  // A disabled field is also left out of the form's own validation, so a hidden one can't hold up
  // the form.
  custom.disabled = !isOwn;
  custom.hidden = !isOwn;
}

function say(text: string, isError = false): void {
  showStatusLine($('#payrollEmployeeStatus'), text, isError);
}

export async function saveEmployee(): Promise<void> {
  const { employee } = desk;
  await once('#savePayrollEmployee', '正在保存…', async (isCurrent) => {
    const profile = readEmployee(employee);
    // Thrown before anything is sent; the runner below catches it and shows the text in the
    // dialog.
    if (!profile.name || profile.base_salary <= 0) throw new Error('请填写员工姓名和大于 0 的基础工资');
    // A no leaves the dialog open with everything that was typed.
    if (!(await isWageMeant(profile.base_salary))) return;
    const named: PayrollCreation = { request_id: creation };
    const saved = employee
      ? await payrollRequest<PayrollEmployee>(pathOf(employee), sending('PUT', profile))
      : await payrollRequest<PayrollEmployee>(payrollPaths.employees, sending('POST', { ...profile, ...named }));
    // The list learns of the stored employee even if the form was closed meanwhile.
    showSavedEmployee(saved);
    // Has to be asked before the dialog is closed, since its being open is part of what is
    // checked.
    const isWaitedFor = isCurrent();
    if (isWaitedFor) dialog()?.close();
    // Whoever has closed the form meanwhile goes on with what is stored all the same.
    if (employee ? desk.employee?.id !== employee.id : !isWaitedFor) return;
    // A changed employee keeps the settlement on the desk, whereas a new one gets a workspace
    // opened.
    if (employee) showChangedEmployee(employee, saved, isWaitedFor);
    else openEmployeeWorkspace(saved);
    showStatus('员工档案已保存。');
  });
}

/**
 * Reads the form for creating and changing alike. An empty age goes out as null, the other empty
 * texts as they are.
 */
function readEmployee(employee: PayrollEmployee | null): PayrollEmployeeInput {
  return {
    name: typed('name'),
    position: typed(field('position')?.value === ownPosition ? 'customPosition' : 'position'),
    gender: typed('gender'),
    document_id: typed('documentId'),
    age: typed('age') || null,
    phone: typed('phone'),
    hire_date: typed('hireDate'),
    base_salary: payrollNumber(typed('baseSalary')),
    // What a period of last year was paid by must not become the rule again.
    salary_config: employee && desk.showsStoredRules ? employee.salary_config : completePayrollRules(),
  };
}

const pathOf = ({ id }: PayrollEmployee): string => `${payrollPaths.employees}/${encodeURIComponent(id)}`;

/** What was typed for the settlement stays. */
function showChangedEmployee(before: PayrollEmployee, saved: PayrollEmployee, isWaitedFor: boolean): void {
  desk.employee = saved;
  showEmployee(saved);
  // Whoever didn't wait may have typed another wage meanwhile.
  const isFree = !desk.showsStoredRules && (isWaitedFor || readBaseAmount() === before.base_salary);
  // The settlement's wage follows only if nobody has touched it. When 300,000 becomes 330,000 and
  // the form was closed early, a field still at 300,000 is changed, but one where 400,000 was
  // typed stays. While a stored period's rules are shown, the field is left alone in either case.
  if (saved.base_salary !== before.base_salary && isFree) applyBaseAmount(saved.base_salary);
}

export async function deactivateEmployee(): Promise<void> {
  const { employee } = desk;
  if (!employee) return;
  const isConfirmed = await window.LumatraDialog?.confirm({
    icon: '停',
    title: `停用${employee.name}`,
    message: '停用这个员工档案吗？历史工资仍会保留。',
    confirmText: '确认停用',
    focusCancel: true,
  });
  // Anything but a clear yes stops here, also when there is no dialog to ask with.
  if (isConfirmed !== true) return;
  await once('#deactivatePayrollEmployee', '正在停用…', async (isCurrent) => {
    await payrollRequest(pathOf(employee), { method: 'DELETE' });
    void loadPayrollEmployees();
    // Whoever has closed the form or opened another meanwhile keeps the workspace that is on
    // screen.
    if (!isCurrent()) return;
    dialog()?.close();
    closeWorkspace();
  });
}

/** One request of the form at a time. How it fails is said in the dialog, where the user is, or to whoever has left it. */
async function once(key: string, doing: string, run: (isCurrent: () => boolean) => Promise<void>): Promise<void> {
  if (isBusy) return;
  const isCurrent = holdCurrent(
    () => openings,
    () => dialog()?.open,
  );
  const button = $<HTMLButtonElement>(key);
  isBusy = true;
  setWorking(button, true);
  say(doing);
  try {
    await run(isCurrent);
    if (isCurrent()) say('');
  } catch (error) {
    if (isCurrent()) say(errorMessage(error), true);
    else services.notice(unsavedText('员工档案', error), true);
  } finally {
    // Released after failures too, or no further request of the form could start.
    isBusy = false;
    setWorking(button, false);
  }
}
