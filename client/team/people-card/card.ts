/*
 * Fills a container with the summary of one record. `render` marks the container, lets `content`
 * choose among three shapes, and replaces what was there apart from the arrow. A device of the
 * older program gets a header only, a read-only one a header and at most one line about the
 * device, and any other record its login code, permissions and device lines as well. The wording
 * of jobs, states and rights comes from `./labels`.
 */
import type { DeviceMetadata, TeamPeopleList, TeamPersonRecord } from '../../../contract/people';
import { html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { displayInquiryUpdateDate } from '../../ui/dates/shown-date';
import { icon } from '../../ui/look/icons';
import type { EmployeeCard } from '../services';
import { isOriginalDevice } from './account-kind';
import { jobLabel, permissionRows, statusLabel } from './labels';

/** One person or device at a glance: who, what for, whether still there, what is open to her, and at which device. */

const betweenParts = ' · ';
/**
 * Missing and empty parts leave no separator behind: 'Moto G24', '', undefined and '已绑定设备' become
 * 'Moto G24 · 已绑定设备'.
 */
const joined = (...parts: (string | undefined)[]): string => parts.filter(Boolean).join(betweenParts);
/** Made by a program: it tells nobody which device stands before him. */
const madeUpIdentifier = /^[0-9a-f-]{24,}$/i;

/** The first letter of the name stands behind the picture, and stays when there is none. */
function portrait(person: TeamPersonRecord): Markup {
  if (person.object_type === 'cashier_device') {
    return html`<span class="employee-card-device-avatar" aria-hidden="true">${rawHtml(icon('till'))}</span>`;
  }
  const name = person.display_name.trim();
  return html`<span class="employee-card-avatar" data-job="${person.job_key}">
    <span aria-hidden="true">${[...name][0] ?? '员'}</span>
    ${person.avatar_url && html`<img src="${person.avatar_url}" alt="${name || '员工'}的头像">`}
  </span>`;
}

const holderOf = ({ display_name }: TeamPersonRecord): Markup =>
  html`<span class="employee-card-holder"><span class="visually-hidden">持有人</span> ${display_name || '未填写姓名'}</span>`;

/**
 * `holder` and `source` are left out where they don't apply, and then add nothing to the title.
 */
function title(person: TeamPersonRecord, list: Partial<TeamPeopleList>, more: { holder?: Markup; source?: string }) {
  const job = joined(jobLabel(person, list), person.staff_number);
  return html`<span class="employee-card-title">${more.holder}<b>${person.device_name || '未填写设备名称'}</b>
    <span class="employee-card-job">${job}</span>
    <span class="employee-card-status" data-status="${person.status}">${statusLabel(person)}</span>
    ${more.source && html`<span class="employee-card-source">${more.source}</span>`}</span>`;
}

/** What the person signs in with. */
const codeOf = ({ login_account }: TeamPersonRecord, readOnly: boolean): Markup =>
  html`<span class="employee-card-code">登录编码：${login_account || (readOnly ? '待核对' : '未分配')}</span>`;

function permissions(person: TeamPersonRecord, list: Partial<TeamPeopleList>, readOnly: boolean): Markup {
  const rows = permissionRows(person, list, readOnly).map(
    ({ key, label, text, isEmpty }) =>
      html`<span class="employee-card-permission-row ${isEmpty && 'is-empty'}">
        <span class="employee-card-${key}">${label}</span> <span>${text}</span></span>`,
  );
  return html`<span class="employee-card-permissions">${rows}</span>`;
}

/**
 * The tuple type promises at least one line, which `deviceMarkup` needs as its main one; the rest
 * are small print.
 */
function deviceLines(device: DeviceMetadata | undefined, mode: string, readOnly: boolean): [string, ...string[]] {
  // No device data is not the same as no device: this asks for a look, while 'not_bound' below is
  // a definite answer.
  if (!device) return [readOnly ? '设备待核对' : '点击展开核对设备'];
  if (device.binding_state === 'not_bound') return ['还没有绑定设备'];
  // Every state other than 'not_bound' and 'disabled' reads as bound.
  const binding = device.binding_state === 'disabled' ? '设备已停用' : '已绑定设备';
  // 'SN-2024-17' is shown as it is; a UUID matches the pattern and is reported as not obtained.
  const identifier = madeUpIdentifier.test(device.device_id) ? '' : device.device_id;
  const lines: [string, ...string[]] = [
    joined(device.device_label, device.device_type, device.client_name || '柏砚', binding),
    `设备编号：${identifier || '未取得'}`,
  ];
  const seen = device.last_lan_seen_at;
  // Told only in 'lan' mode, so a card drawn without a mode leaves the line out.
  if (mode === 'lan' && seen) lines.push(`店内最近连接：${localTime(seen)}`);
  return lines;
}

/**
 * Text that is no date, such as 'soon', is caught here and never reaches the formatter.
 */
const localTime = (instant: string): string =>
  Number.isNaN(Date.parse(instant)) ? '待核对' : displayInquiryUpdateDate(instant);

function deviceMarkup([first, ...others]: [string, ...string[]]): Markup {
  return html`<span class="employee-card-device"><span>${first}</span>${others.map((line) => html`<small>${line}</small>`)}</span>`;
}

function content(
  person: TeamPersonRecord,
  list: Partial<TeamPeopleList>,
  mode: string,
  readOnly: boolean,
): readonly (Markup | false)[] {
  const header = (...parts: (Markup | false)[]) =>
    html`<span class="employee-card-header">${portrait(person)}<span class="employee-card-who">${parts}</span></span>`;
  // Asked before `read_only_device`, so a record that is both gets the header alone.
  if (isOriginalDevice(person)) return [header(title(person, list, { source: '原收银系统' }))];
  const device = person.device_metadata;
  if (person.read_only_device) {
    const line = joined(device?.device_label, device?.device_type, device?.device_model);
    // Without any device data the joined line is empty, and `false` takes the place of the markup
    // so that no empty box is drawn.
    return [header(title(person, list, { source: '仅供查看' }), line !== '' && deviceMarkup([line]))];
  }
  const holder = person.object_type === 'cashier_device' ? undefined : holderOf(person);
  return [
    header(title(person, list, { holder }), codeOf(person, readOnly)),
    permissions(person, list, readOnly),
    deviceMarkup(deviceLines(device, mode, readOnly)),
  ];
}

/**
 * The list, mode and options may be left out: job names then come from the built-in ones, and no
 * feature row appears because there is no catalog.
 */
export const render: EmployeeCard['render'] = (container, person, list = {}, mode = '', { readOnly = false } = {}) => {
  container.classList.add('employee-card-summary');
  // Toggled by the record rather than just added, so a container that is reused for another record
  // loses the class again.
  container.classList.toggle('employee-card-original', isOriginalDevice(person));
  container.dataset.accountType = person.object_type === 'cashier_device' ? 'device' : 'person';
  // The apps have put their arrow there, and turn it.
  const chevron = container.querySelector(':scope > .varno-expand-chevron');
  setHtml(container, html`${content(person, list, mode, readOnly)}`);
  // The very same element goes back in, at the end, so whatever state and listeners the apps gave
  // it are kept.
  if (chevron) container.append(chevron);
  // Looked up after each drawing, because the image is a new element every time; without an
  // `avatar_url` there is none.
  const image = container.querySelector('img');
  image?.addEventListener('error', () => image.remove(), { once: true });
};
