/*
 * Builds the markup for one device grant, as a plain article when it can't be edited and otherwise
 * as a foldable card with role, rights and action buttons. What the user has begun on a card comes
 * from the kept card state and is laid over the grant's own values, so a redraw doesn't lose it.
 * The same state decides which buttons are locked while a save or an unconfirmed operation stands.
 * The data attributes written here are how the page's other code finds a card and its parts again.
 */
import type { DeviceGrantRecord } from '../../../contract/database';
import { teamPaths } from '../../../contract/team';
import { html, type Markup, rawHtml } from '../../core/dom';
import { grantedRightsText, networks } from '../../core/rights/device-permissions';
import { icon } from '../../ui/look/icons';
import type { GrantCardOptions } from '../services';
import { type CardState, cardGeneration, cardState, deleteActionText, stateActionText } from './grant-edits';
import { editor } from './grant-matrix';
import { roleField, roleName } from './shop-role';

/** One device of another account, as the owner of the database sees it. Every text on it was chosen by somebody else. */

const deviceIdPattern = /^[0-9a-f]{64}$/i;
const disabled = (isDisabled: boolean) => isDisabled && rawHtml('disabled');

/**
 * A status without an entry gets the plain tone and the close sign in profile.
 */
const statusIcons: Partial<Record<string, [tone: string, sign: Markup]>> = {
  active: ['ok', rawHtml(icon('check'))],
  pending: ['wait', rawHtml(icon('history'))],
  pending_owner_review: ['wait', rawHtml(icon('history'))],
  suspended: ['wait', rawHtml(icon('lock'))],
};

function profile(grant: DeviceGrantRecord, { status, statusLabel, lastUsed }: GrantCardOptions): Markup {
  // A name of spaces alone becomes empty here, so the substitutes for the letter and the name
  // below apply.
  const name = String(grant.display_name ?? '').trim();
  const role = roleName(grant.staff_role);
  const [tone, sign] = statusIcons[status] ?? ['plain', rawHtml(icon('close'))];
  const image =
    grant.avatar_url &&
    html`<img class="database-grant-avatar-image" src="${teamPaths.avatars}${encodeURIComponent(grant.avatar_url)}" alt="">`;
  // Spreading the name takes its first whole code point: a name that starts with an emoji shows
  // that emoji, where name[0] would give half of a surrogate pair. The last-used span carries the
  // grant's id so that its text can be replaced later without drawing the card again.
  return html`<div class="database-grant-profile">
    <span class="avatar" aria-hidden="true">${[...name][0] ?? '用'}${image}</span>
    <div>
      <p class="database-grant-name"><b>${name || '用户'}</b>
        <span class="state ${tone} ${status}">${sign}${statusLabel}</span>
        ${role && html`<span class="state plain">${role}</span>`}</p>
      <p class="note">用户编号：${grant.user_number || '—'} ·
        <span data-device-grant-last-used="${grant.id}">${lastUsed ? `最近使用 ${lastUsed}` : '尚未使用'}</span></p>
    </div>
  </div>`;
}

function rightsSummary(grant: DeviceGrantRecord): Markup {
  const lines = networks.map(
    ({ key, label }) =>
      html`<div><dt>${label}</dt><dd>${grantedRightsText(grant, key, '未开放', '远程服务未开通')}</dd></div>`,
  );
  return html`<dl class="database-grant-rights">${lines}</dl>`;
}

function deviceLine(grant: DeviceGrantRecord): Markup {
  const name = grant.device_name || '设备';
  // Trimmed before it is cut to 120 characters, so leading spaces don't use up the length, and a
  // model of spaces alone falls back to the text for an unknown one.
  const model =
    String(grant.device_model ?? '')
      .trim()
      .slice(0, 120) || '型号未知';
  // Only 64 hexadecimal digits are shown as an id. Anything else is treated as not registered and
  // appears neither in the text nor in the title.
  const id = deviceIdPattern.test(grant.device_id) ? grant.device_id : '';
  return html`<p class="database-grant-device">${rawHtml(icon('phone', 'small'))}
    <span><span class="two-lines" title="${name} · ${model}"><b>${name}</b> · ${model}</span>
      <small class="one-line" title="${id}">设备编号：${id || '未登记'}</small></span></p>`;
}

const revokeButton = (grant: DeviceGrantRecord, isSaving = false): Markup =>
  html`<button class="key secondary" type="button" data-database-grant-revoke="${grant.id}" ${disabled(isSaving)}
    >撤销授权</button>`;

/**
 * Marked with data-device-grant-readonly instead of data-device-grant-edit, so the listeners and
 * lookups that search for editable cards pass it by.
 */
function readOnlyCard(grant: DeviceGrantRecord, options: GrantCardOptions): Markup {
  return html`<article class="database-access-item database-access-grant-item ${options.status}"
    data-device-grant-readonly="${grant.id}" data-database-resource-id="${grant.resource_id}">
    <div class="database-grant-head">${profile(grant, options)}${rightsSummary(grant)}</div>
    ${deviceLine(grant)}${options.compatibilityControls}
    ${options.canRevoke && html`<div class="database-access-actions">${revokeButton(grant)}</div>`}
  </article>`;
}

function actions(grant: DeviceGrantRecord, options: GrantCardOptions, state: CardState | undefined): Markup {
  // A card nobody has touched has no state yet, which counts as having no intent and no save under
  // way.
  const { stateIntent = null, deleteIntent = null } = state ?? {};
  const isSaving = Boolean(state?.pending);
  // A kept intent outweighs the status. If switching off was begun and a new reading already says
  // suspended, enabled is still false, so the button goes on offering to repeat the switching off
  // instead of turning into one that enables.
  const enabling = stateIntent?.enabled ?? options.status === 'suspended';
  // Each kept intent locks the other operation and the save button, but leaves its own button open
  // for the retry. A running save locks them all.
  return html`<div class="database-access-actions">
    ${
      options.canDelete &&
      html`<button class="key secondary database-grant-delete-action" type="button"
        data-database-grant-delete="${grant.id}" ${disabled(isSaving || stateIntent !== null)}
        >${deleteActionText(deleteIntent)}</button>`
    }
    ${
      options.canChangeState &&
      html`<button class="key secondary" type="button" data-database-grant-state="${grant.id}"
        data-database-grant-enabled="${enabling}" ${disabled(isSaving || deleteIntent !== null)}
        >${stateActionText(enabling, stateIntent)}</button>`
    }
    ${options.canRevoke && revokeButton(grant, isSaving)}
    <button class="key main" type="button" data-database-grant-save="${grant.id}"
      ${disabled(isSaving || stateIntent !== null || deleteIntent !== null)}>保存权限</button>
  </div>`;
}

export function grantCard(grant: DeviceGrantRecord, options: GrantCardOptions): Markup {
  if (!options.canEdit) return readOnlyCard(grant, options);
  const state = cardState(grant);
  // Role and ticks are locked for the same three reasons that lock the save button, so nothing can
  // be changed that couldn't be saved.
  const isLocked = Boolean(state?.pending || state?.stateIntent || state?.deleteIntent);
  // The generation ties the card to the present scope; once that moves on, the card no longer
  // counts as current and its changes aren't recorded. Kept ticks are passed to the editor only
  // when the state is dirty, otherwise the grant's own rights are shown. The role works likewise:
  // without a kept one, roleField selects the present role.
  return html`<details class="database-access-item database-access-grant-item ${options.status}"
    data-device-grant-edit="${grant.id}" data-database-resource-id="${grant.resource_id}"
    data-device-grant-generation="${cardGeneration()}" ${state?.opened && rawHtml('open')}>
    <summary>
      <div class="database-grant-head">${profile(grant, options)}${rightsSummary(grant)}</div>
      <span class="fold-toggle" aria-hidden="true"><span>修改</span><span>收起</span>${rawHtml(icon('down', 'small'))}</span>
    </summary>
    <div class="database-grant-body">
      ${deviceLine(grant)}
      ${
        options.status === 'suspended' &&
        html`<p class="database-grant-paused">此设备已停用；离线设备需联网后同步。启用后按下方权限恢复访问。</p>`
      }
      ${roleField(grant.staff_role, state?.role, isLocked)}
      ${editor(grant, state?.dirty ? state.selected : undefined, isLocked)}
      ${actions(grant, options, state)}
    </div>
  </details>`;
}
