/*
 * Renders the rights of a database or device grant as a one-line summary, a read-only list or a
 * form with checkboxes. Where window.VarnoDevicePermissionMatrix is present it can take over the
 * rendering; otherwise the four scopes below are used. Summary and list show what was granted and
 * use the request only to explain a missing remote right, while the form starts from the request.
 */
import type { AccessScopes, DatabaseResource, DeviceGrantRecord } from '../../../contract/database';
import { html, type Markup, rawHtml } from '../../core/dom';

/** Rights as four words, for one's own database and for grants from before the rights were chosen network by network. */

const statuses: Partial<Record<string, string>> = {
  owner: '店主',
  active: '已授权',
  pending: '待店主批准',
  pending_owner_review: '待店主批准',
  rejected: '已拒绝',
  revoked: '已撤销',
  expired: '已过期',
  suspended: '已停用',
};

/**
 * A status without a label is shown as it came.
 */
export const databaseAccessStatusLabel = (status: string): string => statuses[status] ?? status;

/**
 * The order here is the order of rows and checkboxes, and the list recognises rights from outside
 * by the "remote" prefix of the key.
 */
const scopes = [
  { key: 'lan_read', label: '在店里查看' },
  { key: 'lan_write', label: '在店里修改' },
  { key: 'remote_read', label: '离店时查看' },
  { key: 'remote_write', label: '离店时修改' },
] as const;

type RightsRecord = Pick<
  DatabaseResource | DeviceGrantRecord,
  | 'is_owner'
  | 'permissions'
  | 'network_permissions'
  | 'granted_access_scopes'
  | 'requested_access_scopes'
  | 'developer_remote_allowed'
>;

const granted = (record: RightsRecord): Partial<AccessScopes> => record.granted_access_scopes ?? {};
const askedFor = (record: RightsRecord): Partial<AccessScopes> => record.requested_access_scopes ?? granted(record);

/** The owner asked for rights from outside, but the account has no remote service. */
function lacksRemoteService(record: RightsRecord): boolean {
  // An absent developer_remote_allowed counts as no remote service, just like false.
  return askedFor(record).remote_read === true && !record.developer_remote_allowed;
}

/**
 * Writing includes reading, so a write right alone already gives the fuller text.
 */
function extent(read: unknown, write: unknown): string {
  if (write) return '可查看和修改';
  return read ? '只能查看' : '未开放';
}

export function databaseScopeSummary(grant: DeviceGrantRecord): string {
  const matrix = window.VarnoDevicePermissionMatrix;
  // The matrix is used only for grants that carry network_permissions; older ones go on to the
  // four scopes.
  if (grant.network_permissions && matrix) return matrix.summary(grant);
  const { lan_read, lan_write, remote_read, remote_write } = granted(grant);
  // A granted remote right wins over the missing service. With lan_read granted, remote_read
  // merely requested and no service, the text is "权限：在店里只能查看；离店时账号未启用远程服务".
  const isOff = !remote_read && !remote_write && lacksRemoteService(grant);
  const remote = isOff ? '账号未启用远程服务' : extent(remote_read, remote_write);
  return `权限：在店里${extent(lan_read, lan_write)}；离店时${remote}`;
}

export function databasePermissionGrid(record: DatabaseResource | DeviceGrantRecord): Markup {
  const matrix = window.VarnoDevicePermissionMatrix;
  if (record.network_permissions && matrix) return matrix.grid(record);
  const given = granted(record);
  // Owners get the plain denial, never the one about the remote service.
  const remoteIsOff = !record.is_owner && lacksRemoteService(record);
  const rows = scopes.map(({ key, label }) => {
    const denial = remoteIsOff && key.startsWith('remote') ? '远程服务未开通' : '未允许';
    return html`<li class="${given[key] ? 'allowed' : 'denied'}">
      <span>${label}</span><b>${given[key] ? '允许' : denial}</b></li>`;
  });
  return html`<ul class="permission-grid">${rows}</ul>`;
}

export function databaseScopeEditor(grant: DeviceGrantRecord): Markup {
  const matrix = window.VarnoDevicePermissionMatrix;
  // Unlike summary and list, the form goes to the matrix even for a grant without
  // network_permissions.
  if (matrix) return matrix.editor(grant);
  // There is no fallback to the granted scopes: without a request all boxes start empty.
  const asked: Partial<AccessScopes> = grant.requested_access_scopes ?? {};
  const ticks = scopes.map(
    ({ key, label }) => html`<label><input type="checkbox" data-database-scope="${key}"
      ${asked[key] && rawHtml('checked')}> ${label}</label>`,
  );
  return html`<div class="database-scope-editor" data-database-scope-editor="${grant.id}">${ticks}</div>`;
}
