/*
 * Builds the markup for the grants and the audit list of a database access answer, and counts the
 * accounts behind the grants. Nothing here touches the page's tree: the caller puts the returned
 * markup in place, and the buttons carry the grant's id in data attributes instead of handlers.
 * grantRows tells the permission matrix its scope and grants before any row is built; each row is
 * then drawn by the matrix, or as a plain article where the page has no matrix.
 */
import { csrfCookie } from '../../../contract/core';
import type { AuditEvent, AuditEventType, DatabaseAccessData, DeviceGrantRecord } from '../../../contract/database';
import { html, type Markup, rawHtml } from '../../core/dom';
import { databaseGrantDisplayStatus, isLiveGrant } from '../../core/rights/grant-status';
import { cookieValue } from '../../core/sessions/cookie-value';
import { preciseTime } from '../../ui/dates/time-format';
import { databaseAccessStatusLabel, databaseScopeEditor, databaseScopeSummary } from '../chosen/rights';
import { accountId } from '../page-facts';

/** Other people's devices in the owner's databases. */

const isPending = (status: string): boolean => status === 'pending' || status === 'pending_owner_review';

/**
 * Refusing a request uses the same attribute as revoking a grant; only the text differs. Whatever
 * listens for it can tell the two apart by the grant, not by the button.
 */
function revokeButton(grant: DeviceGrantRecord, isAllowed: boolean, text = '撤销授权'): Markup {
  return html`<button class="key secondary" type="button" data-database-grant-revoke="${grant.id}"
    ${!isAllowed && rawHtml('disabled')}>${text}</button>`;
}

/** Somebody entered a code without rights: the owner sees who it is and decides. */
function requestControls(grant: DeviceGrantRecord, isAllowed: boolean): Markup {
  // Nothing was granted yet, so the ticks begin as on the form for a new code.
  const matrix = window.VarnoDevicePermissionMatrix;
  // Without the matrix both role and rights are undefined, and databaseScopeEditor below supplies
  // the choice of rights instead.
  const role = matrix?.roleField(grant.staff_role, grant.staff_role, !isAllowed);
  const rights = matrix?.markup(undefined, { compact: true, disabled: !isAllowed });
  return html`<div data-database-grant-request="${grant.id}">${role}${rights ?? databaseScopeEditor(grant)}</div>
    <div class="database-access-actions">${revokeButton(grant, isAllowed, '拒绝')}
      <button class="key main" type="button" data-database-grant-approve="${grant.id}"
        ${!isAllowed && rawHtml('disabled')}>批准</button></div>`;
}

/**
 * Whether there is a button and whether it can be pressed are two questions. With
 * can_revoke_grants true but authorization_allowed not true, the revoke button is still shown,
 * disabled, and the scope editor is left out.
 */
function olderControls(grant: DeviceGrantRecord, access: Partial<DatabaseAccessData>): Markup | null {
  if (databaseGrantDisplayStatus(grant) !== 'active' || !access.can_revoke_grants) return null;
  const isAllowed = access.authorization_allowed === true;
  return html`${isAllowed && databaseScopeEditor(grant)}
    <div class="database-access-actions">${revokeButton(grant, isAllowed)}</div>`;
}

/**
 * The access answer is partial, so its flags are compared with true: a field that is missing
 * counts as a refusal.
 */
function grantRow(grant: DeviceGrantRecord, access: Partial<DatabaseAccessData>): Markup {
  const status = databaseGrantDisplayStatus(grant);
  const statusLabel = databaseAccessStatusLabel(status);
  const lastUsed = grant.last_used_at ? preciseTime(grant.last_used_at, '') : '';
  const isLive = isLiveGrant(grant);
  const isAllowed = access.authorization_allowed === true;
  // Null for anything that isn't pending, which lets the ?? further down fall through to the older
  // controls.
  const controls = isPending(status) ? requestControls(grant, isAllowed) : null;
  const matrix = window.VarnoDevicePermissionMatrix;
  if (matrix) {
    // Editing, changing the state and deleting each need a live grant, a yes for the whole answer
    // and a yes on the grant itself. Plain revoking is left for answers with grant cards that
    // don't support grant states. A pending request keeps its own controls in either case; the
    // older ones appear only without grant cards.
    return matrix.grantCard(grant, {
      status,
      statusLabel,
      lastUsed,
      canEdit: access.grants_per_resource === true && isLive && isAllowed && grant.can_edit === true,
      canChangeState: isLive && access.can_change_grant_state === true && grant.can_change_state === true,
      canDelete: isLive && access.can_delete_grants === true && grant.can_delete === true,
      canRevoke:
        access.grant_cards === true &&
        status === 'active' &&
        access.can_revoke_grants === true &&
        access.grant_state_supported !== true,
      compatibilityControls: controls ?? (access.grant_cards === true ? null : olderControls(grant, access)),
    });
  }
  return html`<article class="database-access-item ${status}">
    <p><b>${grant.display_name || '用户'}</b> <span class="state plain">${statusLabel}</span></p>
    <p class="note">用户编号：${grant.user_number || '—'} · ${grant.device_name || '设备'}</p>
    <p>${databaseScopeSummary(grant)}</p>
    ${lastUsed && html`<p class="note">最近使用 ${lastUsed}</p>`}
    ${controls ?? olderControls(grant, access)}
  </article>`;
}

export function grantRows(shown: readonly DeviceGrantRecord[], access: Partial<DatabaseAccessData>): Markup {
  const scope = JSON.stringify([accountId(), cookieValue(csrfCookie)]);
  // The matrix gets all grants of the answer, not just the shown ones, so a grant of another
  // database isn't missing from what it knows. The scope changes with the account and with the
  // CSRF cookie.
  window.VarnoDevicePermissionMatrix?.setGrantScope(scope, access.grants ?? []);
  if (!shown.length) {
    // Nobody can be let into a database that isn't there.
    const way = html`<button class="key" type="button" data-open-database-page>去连接商品数据库</button>`;
    return html`<p class="database-access-none">尚无授权记录</p>${!access.authorization_available && way}`;
  }
  return html`${shown.map((grant) => grantRow(grant, access))}`;
}

/** People, not devices: somebody with a phone and a tablet counts once. */
export function managedUsers(grants: readonly DeviceGrantRecord[]): number {
  // The first key that isn't empty counts. Two live grants with user_id 5 and a third with neither
  // user_id nor user_number give the set of 5 and the third grant's own id, so 2.
  return new Set(grants.filter(isLiveGrant).map(({ user_id, user_number, id }) => user_id || user_number || id)).size;
}

/**
 * The Record type makes the compiler ask for a label as soon as AuditEventType gains a member.
 */
const auditLabels: Record<AuditEventType, string> = {
  pairing_code_created: '生成授权码',
  pairing_activated: '设备已配对',
  pairing_revoked_by_user: '对方断开连接',
  pairing_requested: '申请使用',
  grant_approved: '批准授权',
  grant_rejected: '拒绝授权',
  grant_revoked: '撤销授权',
  grant_deleted: '删除授权',
  grant_suspended: '停用设备',
  grant_resumed: '启用设备',
  access_session_created: '开始使用',
  access_allowed: '允许访问',
  access_denied: '拒绝访问',
};

function auditRow({ type, message, actor_name, device_name, created_at, allowed }: AuditEvent): Markup {
  // The type arrives at run time and may be one this table doesn't have; then the event's own
  // message is shown. Object.hasOwn also keeps inherited names such as toString from passing as
  // labels.
  const what = Object.hasOwn(auditLabels, type) ? auditLabels[type] : message;
  // Empty parts drop out before joining, so a revocation without actor or device reads 撤销授权 · 系统,
  // with no separator left hanging.
  const who = [what, actor_name || '系统', device_name].filter(Boolean).join(' · ');
  return html`<li class="${!allowed && 'is-refused'}"><span class="two-lines" title="${who}">${who}</span>
    <time>${preciseTime(created_at, '')}</time></li>`;
}

export function auditRows(events: readonly AuditEvent[] | undefined): Markup {
  if (!events?.length) return html`<li class="database-access-none">还没有授权记录</li>`;
  return html`${events.map(auditRow)}`;
}
