import type { TeamPersonRecord } from '../../../contract/people';
import { html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { foldedName } from '../../core/values/folded-name';
import { icon } from '../../ui/look/icons';
import type { EmployeeCard, RosterCopies, SavedPerson, TeamBackup } from '../services';

/** The people that the phone remembers, to be found and read until the store has answered. */

interface Row {
  readonly element: HTMLElement;
  readonly person: Partial<TeamPersonRecord>;
  /** Of the shop's older program, without a number of her own yet. */
  readonly isPending: boolean;
}

const identityOf = ({ publicid, id }: SavedPerson): string => String(publicid || id);

/** What isn't kept is nobody's: no right, no picture, no card reader. */
const wholePerson = ({ device_metadata: device, ...person }: SavedPerson): TeamPersonRecord => ({
  object_type: 'person',
  kind: '',
  role: '',
  avatar_url: null,
  can_edit: false,
  source_device_id: null,
  payment_terminal: null,
  ...person,
  ...(device && { device_metadata: { ...device, device_id: '', last_lan_seen_at: null } }),
});

export function showSavedPeople(
  container: HTMLElement,
  copy: RosterCopies['people'],
  { render }: EmployeeCard,
  note: string,
): void {
  const people = copy.items.map(wholePerson);
  const view = document.createElement('section');
  view.className = 'team-people-copy';
  view.dataset.teamBackupView = '';
  setHtml(view, viewMarkup(copy, note));
  const rows = [...personRows(people, { ...copy, items: people }, render), ...pendingRows(copy)];
  view.querySelector('.team-people-list')?.append(...rows.map(({ element }) => element));
  bindFilters(view, rows);
  container.replaceChildren(view);
  container.hidden = false;
  offerRoles(container, copy);
}

function viewMarkup({ items, job_options }: RosterCopies['people'], note: string): Markup {
  const option = ([value, label]: readonly [string, string]) => html`<option value="${value}">${label}</option>`;
  const jobs: [string, string][] = [['', '全部岗位'], ...Object.entries(job_options)];
  if (items.some(({ object_type }) => object_type === 'cashier_device')) jobs.push(['cashier_device', '收银台']);
  const statuses = [
    ['', '全部状态'],
    ['active', '在职'],
    ['disabled', '已停用'],
    ['deleted', '已离职'],
  ] as const;
  return html`<p class="team-people-notice" role="status">${note}</p>
    <form class="team-people-filters" novalidate><fieldset>
      <label class="field team-field" data-field="search"><span class="cap">查找人员或设备</span>
        <input class="box" type="search" name="filter_search" placeholder="姓名、设备或编号" autocomplete="off"></label>
      <label class="field team-field" data-field="job"><span class="cap">岗位</span>
        <select class="box" name="filter_job" aria-label="岗位">${jobs.map(option)}</select></label>
      <label class="field team-field" data-field="status"><span class="cap">状态</span>
        <select class="box" name="filter_status" aria-label="状态">${statuses.map(option)}</select></label>
      <button class="key">${rawHtml(icon('search', 'small'))}查找</button>
    </fieldset></form>
    <div class="team-people-list"></div>
    <p class="note" role="status" data-nobody-found hidden></p>`;
}

/** Each person once, whatever was kept twice. */
function personRows(
  people: readonly TeamPersonRecord[],
  catalogue: Parameters<EmployeeCard['render']>[2],
  render: EmployeeCard['render'],
): Row[] {
  const byIdentity = new Map([...people].reverse().map((person) => [identityOf(person), person]));
  const shown = people.filter((person) => byIdentity.get(identityOf(person)) === person);
  return shown.map((person) => {
    const element = document.createElement('div');
    element.className = 'team-person-card';
    element.dataset.readOnly = '';
    const summary = document.createElement('div');
    summary.className = 'team-person-summary';
    element.append(summary);
    render(summary, person, catalogue, '', { readOnly: true });
    return { element, person, isPending: false };
  });
}

function pendingRows({ items, legacy_pending }: RosterCopies['people']): Row[] {
  const shown = new Set(items.map(identityOf));
  const pending = legacy_pending.filter(({ operator_id }) => !operator_id || !shown.has(String(operator_id)));
  return pending.map(({ display_name, legacy_name, number }) => {
    const name = display_name || legacy_name || '待核对姓名';
    const element = document.createElement('p');
    element.className = 'team-person-legacy';
    setHtml(element, html`<b>${name}</b> <span>原系统人员，还没有店内编号</span>`);
    return { element, person: { display_name: name, staff_number: number }, isPending: true };
  });
}

/** A pending entry of the older program is strict: it has neither job nor status that one could look for. */
export const matchesPerson: TeamBackup['matchesPerson'] = (person, search, job, status, isStrict = false) => {
  const own = {
    job: person.object_type === 'cashier_device' ? 'cashier_device' : person.job_key,
    status: person.status === 'departed' ? 'deleted' : person.status,
  };
  const passes = (wanted: string, value: string | undefined): boolean =>
    wanted === '' || (!isStrict && wanted === value);
  const names = [
    person.display_name,
    person.username,
    person.staff_number,
    person.user_number,
    person.device_name,
    person.login_account,
  ];
  const wanted = foldedName(search);
  const isFound = names.some((name) => foldedName(name ?? '').includes(wanted));
  return passes(job, own.job) && passes(status, own.status) && isFound;
};

function bindFilters(view: HTMLElement, rows: readonly Row[]): void {
  const form = view.querySelector('form');
  const typedIn = (name: string): string =>
    form?.querySelector<HTMLInputElement | HTMLSelectElement>(`[name="${name}"]`)?.value ?? '';
  const nobody = view.querySelector<HTMLElement>('[data-nobody-found]');
  const filter = (): void => {
    const search = typedIn('filter_search').trim().toLocaleLowerCase();
    const [job, status] = [typedIn('filter_job'), typedIn('filter_status')];
    for (const { element, person, isPending } of rows) {
      element.hidden = !matchesPerson(person, search, job, status, isPending);
    }
    if (!nobody) return;
    nobody.hidden = rows.some(({ element }) => !element.hidden);
    nobody.textContent = rows.length ? '本机备份中没有匹配的人员或设备。' : '备份中暂无人员。';
  };
  form?.addEventListener('input', filter);
  form?.addEventListener('submit', (event) => {
    event.preventDefault();
    filter();
  });
  filter();
}

/** What a new device is for can be chosen before the store has answered. */
function offerRoles(container: HTMLElement, { job_details }: RosterCopies['people']): void {
  const body = container.closest('[data-device-workspace-split]')?.querySelector('#storeDeviceAddBody');
  const roles = Object.entries(job_details);
  if (!body || roles.length === 0 || body.querySelector('.team-people-create')) return;
  body.querySelector('[data-team-backup-options]')?.remove();
  const block = document.createElement('div');
  block.dataset.teamBackupOptions = '';
  const buttons = roles.map(([role, { label, spanish }]) => {
    const text = [label, spanish].filter(Boolean).join(' ');
    return html`<button class="team-job-option toggle" type="button" data-device-role="${role}" data-initial="${[...label][0]}">${text}</button>`;
  });
  setHtml(block, html`<p class="note">本机备份 · 选择设备用途</p>${buttons}`);
  const [first] = body.children;
  // The text that the body waits with says nothing more.
  if (body.childElementCount === 1 && first instanceof HTMLParagraphElement) first.replaceWith(block);
  else body.append(block);
}
