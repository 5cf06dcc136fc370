/*
 * Fills an opened row with one person's details and, where the reply allows it, with editors for
 * profile, permissions, status and reset code. The editors are built from one reading of the
 * person, and the three that change her reopen the whole list afterwards, so the next change
 * starts from fresh data. The reset code changes nothing shown here and is told in the status line
 * instead.
 */
import type { ActivationState, FeaturePermission, ProfileField } from '../../../../contract/people';
import { type StaffPermissionsChange, type StaffPersonDetail, staffPaths } from '../../../../contract/staff-page';
import { connectionErrorText, isAbortError } from '../../../core/connection-errors';
import { html, setHtml } from '../../../core/dom';
import { randomUuid } from '../../../core/values/random-uuid';
import { createTeamButton } from '../../../team/fields/button';
import { confirmDismissal } from '../../../team/fields/dismissal';
import { createProfileField, createTeamCheck, createTeamField } from '../../../team/fields/field';
import { nameLength } from '../../../team/fields/field-rules';
import { failed } from '../message';
import { staffRequest } from '../session';
import type { TeamPlace } from './place';

/** One of the store's people: what is known of her, and what may be changed. */

/** The first code comes from the owner's page alone. */
const activationStates: Readonly<Record<ActivationState, string>> = {
  not_activated: '未激活，授权码由店主生成',
  issued: '已发授权码',
  claiming: '正在激活',
  activated: '已激活',
  expired: '授权码已过期，新的授权码由店主生成',
  revoked: '授权码已撤销，新的授权码由店主生成',
};

/**
 * Values may be missing; fillPerson writes a general word for those. The server's own labels win
 * over the ones given here.
 */
function facts(detail: StaffPersonDetail): readonly (readonly [label: string, value: string | undefined])[] {
  const { fields, activation, field_labels: labels } = detail;
  return [
    ['登录账号', detail.login_account],
    [labels.identity_document ?? '证件号码', fields.identity_document],
    ['性别', fields.gender],
    ['联系方式', fields.contact],
    [labels.birth_date ?? '出生日期', fields.birth_date],
    [labels.start_date ?? '入职日期', fields.start_date],
    ['激活状态', activationStates[activation.state]],
    ['绑定设备', activation.device_name || activation.device_id],
  ];
}

const heading = (text: string): HTMLElement => {
  const element = document.createElement('h3');
  element.textContent = text;
  return element;
};

function profileEditor(id: string, detail: StaffPersonDetail, place: TeamPlace): Element[] {
  const name = createTeamField('display_name', '姓名', { value: detail.display_name, maxLength: nameLength });
  // A field can be edited only when its access says write: true; a missing entry counts as no.
  const editable = Object.entries(detail.field_labels).filter(
    ([key]) => detail.access[key as ProfileField]?.write === true,
  );
  const fields = editable.map(([key, label]) =>
    createProfileField(key as ProfileField, label, detail.fields[key as ProfileField]),
  );
  const save = async () => {
    // An empty string from check() means the field is right. The search stops at the first wrong
    // one, the name being asked first, and nothing is sent.
    const wrong = [name, ...fields].find((field) => field.check() !== '');
    if (wrong) {
      wrong.control.focus();
      return;
    }
    // The revision is the one that came with these values, so it tells which state the edit was
    // based on. The job goes back as it was read, because this editor has no field for it.
    await staffRequest(staffPaths.teamSave, {
      operator_id: id,
      expected_revision: detail.revision,
      display_name: name.control.value,
      fields: Object.fromEntries(fields.map(({ control }) => [control.name, control.value])),
      job_key: detail.job_key,
    });
    await place.reopen();
  };
  const key = createTeamButton('保存资料', save, place);
  return [heading('编辑资料'), name.element, ...fields.map(({ element }) => element), key];
}

function permissionsEditor(id: string, detail: StaffPersonDetail, place: TeamPlace): Element[] {
  const ticks = detail.feature_permission_catalog.map(({ permission_code, label }) =>
    createTeamCheck('permission', label, {
      value: permission_code,
      checked: detail.permissions.includes(permission_code),
      disabled: permission_code === 'team' && detail.can_edit_team_permission !== true,
    }),
  );
  const save = async () => {
    // The complete set is sent, not the difference. A locked tick counts as well: with team held
    // and locked, ticking one more sends both, and leaving team out would take it away.
    const ticked = ticks.filter(({ control }) => control.checked);
    const change: StaffPermissionsChange = {
      operator_id: id,
      permissions: ticked.map(({ control }) => control.value as FeaturePermission),
    };
    await staffRequest(staffPaths.teamPermissions, change);
    await place.reopen();
  };
  const key = createTeamButton('保存功能权限', save, place);
  return [heading('功能权限'), ...ticks.map(({ element }) => element), key];
}

function statusKey(id: string, detail: StaffPersonDetail, place: TeamPlace): Element {
  const isActive = detail.status === 'active';
  const change = async () => {
    // Disabling asks first and ends here on a no; enabling again goes straight through.
    if (isActive && !(await confirmDismissal(detail.display_name, place.isLive))) return;
    await staffRequest(staffPaths.teamStatus, { operator_id: id, status: isActive ? 'disabled' : 'active' });
    await place.reopen();
  };
  return createTeamButton(isActive ? '停用此人员' : '重新启用', change, place, isActive ? 'danger' : 'plain');
}

/** Until the code has arrived, the same request is sent again: it gets the same code. */
function resetCodeKey(id: string, place: TeamPlace): Element {
  // Belongs to this one button, so a list drawn anew starts with a new request.
  let request_id = '';
  const issue = async () => {
    request_id ||= randomUuid();
    const { code } = await staffRequest<{ code: string }>(staffPaths.teamResetCode, { operator_id: id, request_id });
    // Reached only once the code is there. A failed request skips this line and keeps its id for
    // the next press; after a success the next press asks for a new code.
    request_id = '';
    if (place.isLive()) place.tell(`重置码：${code}（60分钟内仅可使用一次）`);
  };
  return createTeamButton('生成密码重置码', issue, place);
}

export async function fillPerson(body: Element, id: string, place: TeamPlace): Promise<void> {
  try {
    setHtml(body, html`<p class="note">正在读取…</p>`);
    const detail = await staffRequest<StaffPersonDetail>(staffPaths.teamPerson, { operator_id: id });
    // The list may have been replaced during the reading, and this row with it.
    if (!place.isLive()) return;
    setHtml(body, html`${facts(detail).map(([label, value]) => html`<p>${label}：${value || '未填写'}</p>`)}`);
    if (detail.can_edit) {
      // Appended after the facts, since setting the body's markup later would wipe out the editors
      // and their handlers.
      body.append(...profileEditor(id, detail, place), ...permissionsEditor(id, detail, place));
      body.append(statusKey(id, detail, place));
      // A reset code is offered only to somebody whose account is already activated.
      if (detail.can_reset && detail.activation.state === 'activated') body.append(resetCodeKey(id, place));
    }
  } catch (error) {
    // Covers the reading of the person; what a button's action throws later doesn't come through
    // here.
    if (!place.isLive() || isAbortError(error)) return;
    setHtml(body, html`<p class="note">${connectionErrorText(error) || failed}</p>`);
  }
}
