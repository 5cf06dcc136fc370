import { type PayrollEmployee, payrollPaths } from '../../../contract/payroll';
import { peoplePaths, type StaffWorkspaceReply } from '../../../contract/people';
import { $, html, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { untilShopFound } from '../../core/sessions/finding-shop';
import { state } from '../../core/state';
import { blank } from '../../ui/look/blank';
import { showUnread } from '../../ui/look/unread';
import { money } from '../../ui/numbers/amounts';
import { payrollRequest } from '../request';
import { basisLabels } from '../settlement/tables';
import { noPosition } from '../slip/slip';
import { desk } from './desk';

let reads = 0;

/** An answer that a newer one has overtaken is dropped. A list that is right already stays when it can't be read. */
export async function loadPayrollEmployees({ isShown = false } = {}): Promise<void> {
  reads += 1;
  const read = reads;
  const list = $('#payrollEmployees');
  list?.setAttribute('aria-busy', 'true');
  try {
    const { items = [] } = await payrollRequest<{ items?: PayrollEmployee[] }>(payrollPaths.employees);
    if (read !== reads) return;
    showEmployees(items);
  } catch (error) {
    if (read === reads && !isShown) showUnread(list, '没有读到员工档案', error, loadPayrollEmployees);
  } finally {
    if (read === reads) list?.removeAttribute('aria-busy');
  }
}

function showEmployees(employees: readonly PayrollEmployee[]): void {
  desk.employees = employees;
  setHtml(
    $('#payrollEmployees'),
    employees.length ? html`${employees.map(card)}` : blank('blank', '还没有员工档案', '新增员工后即可开始工资结算。'),
  );
}

/** At once: whoever opens her before the list has been read again must settle by what is stored. */
export function showSavedEmployee(saved: PayrollEmployee): void {
  const { employees } = desk;
  const isListed = employees.some(({ id }) => id === saved.id);
  const isShown = employees.length > 0;
  // As long as nobody is on it, it may never have been read.
  if (isShown)
    showEmployees(isListed ? employees.map((one) => (one.id === saved.id ? saved : one)) : [...employees, saved]);
  void loadPayrollEmployees({ isShown });
}

const card = ({ id, name, position, base_salary, salary_config }: PayrollEmployee) => html`
  <article class="payroll-person card" data-payroll-employee="${id}">
    <span class="avatar" aria-hidden="true">${[...name][0]}</span>
    <div class="payroll-person-name"><h2 class="one-line">${name}</h2><p class="one-line">${position || noPosition}</p></div>
    <p class="payroll-person-wage"><b>${money(base_salary)}</b><small>${basisLabels[salary_config?.payBasis ?? 'monthly']}</small></p>
    <div class="payroll-person-keys">
      <button class="key" type="button" data-payroll-history>历史工资</button>
      <button class="key" type="button">开始工资结算</button>
    </div>
  </article>`;

/** Offers the names of the shop's people who have no wage here yet, so that everybody is called the same everywhere. */
export async function offerTeamNames(): Promise<void> {
  await untilShopFound();
  const shop = services.selectedDatabaseResource(state.databaseAccess);
  if (!shop?.is_owner) return;
  const path = peoplePaths.workspaces + encodeURIComponent(shop.id);
  const { initial_people } = await services.teamPeopleApi<StaffWorkspaceReply>(path);
  const paid = new Set(desk.employees.map(({ name }) => name));
  const people = (initial_people?.data.items ?? []).filter(
    ({ object_type, status, display_name }) =>
      object_type !== 'cashier_device' && status === 'active' && !paid.has(display_name),
  );
  setHtml(
    $('#payrollTeamNames'),
    html`${people.map(({ display_name }) => html`<option value="${display_name}"></option>`)}`,
  );
}
