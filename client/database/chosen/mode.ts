import type { AccessScopes, DatabaseAccessSession, DatabaseResource } from '../../../contract/database';
import { sessionServes } from '../../core/sessions/access-session';
import { isSameId } from '../../core/values/same-id';
import type { ConnectionModeDecision, ConnectionModeInputs, PreferredResourceInputs } from '../services';

/** Owned, or granted by its owner and in force. */
export function isActiveResource(resource: DatabaseResource | null | undefined): resource is DatabaseResource {
  return Boolean(resource && (resource.is_owner || resource.access_status === 'active'));
}

/** People who don't own the database are judged by what the owner granted them. */
function scopesOf(resource: DatabaseResource): Partial<AccessScopes> {
  return (resource.is_owner ? resource.effective_access_scopes : resource.granted_access_scopes) ?? {};
}

const notAuthorised: ConnectionModeDecision = {
  mode: 'unavailable',
  label: '尚未授权',
  reason: '请先获得店主授权',
};

function whyNoWay(mayUseLan: boolean, scopes: Partial<AccessScopes>, isOwner: boolean): ConnectionModeDecision {
  const label = mayUseLan ? '等待店内网络' : '没有可用线路';
  if (scopes.owner_remote) {
    return { mode: 'unavailable', label, reason: '这个账号未开通外网远程，请联系店主，或连接店内网络后重试' };
  }
  if (isOwner || scopes.lan_read) {
    return {
      mode: 'unavailable',
      label,
      reason: '暂时无法连接商品数据库电脑，请确认电脑柏砚已启动后重试；也可使用本机备份',
    };
  }
  return { mode: 'unavailable', label, reason: '这个账号没有读取此数据库的权限，请联系店主开通' };
}

/**
 * Straight over the store's network where the host was found, else through the server where that is allowed. A way that
 * only the store's network could offer counts as unavailable: nothing can be read on it.
 */
export function chooseConnectionMode(inputs: ConnectionModeInputs = {}): ConnectionModeDecision {
  const { resource, localResourceId = '', localStoreAccess = false, lanBaseUrl = '', online = true } = inputs;
  if (!isActiveResource(resource)) return { ...notAuthorised };
  const isOwner = Boolean(resource.is_owner);
  const scopes = scopesOf(resource);
  const mayUseLan = isOwner || Boolean(scopes.lan_access);
  const hostFound = localStoreAccess && String(localResourceId ?? '') !== '' && isSameId(localResourceId, resource.id);

  // A host on the same network can be reached without the internet, so this comes before the question of being online.
  if (hostFound && mayUseLan) {
    return { mode: 'lan', label: '局域网内', reason: '已在店内网络直接连接数据库电脑', base_url: lanBaseUrl };
  }
  if (!online) return { mode: 'unavailable', label: '网络已断开', reason: '请检查手机网络后重试' };
  if (!isOwner && scopes.remote_read && resource.developer_remote_allowed !== false) {
    return { mode: 'remote', label: '外网远程', reason: '店主已开通外网远程，正通过互联网连接' };
  }
  if (isOwner && scopes.owner_remote) {
    return { mode: 'remote', label: '外网远程', reason: '不在店内网络，正通过互联网连接本店数据库' };
  }
  return whyNoWay(mayUseLan, scopes, isOwner);
}

export function isSessionReusable(
  session: Partial<DatabaseAccessSession> | null | undefined,
  resourceId: unknown,
  mode: string,
  now = Date.now(),
): boolean {
  const hasToken = typeof session?.access_token === 'string' && session.access_token.trim() !== '';
  return hasToken && sessionServes(session, { resourceId: String(resourceId ?? ''), remote: mode === 'remote' }, now);
}

/** The database found on this network goes before the one chosen last. */
export function selectPreferredResource(inputs: PreferredResourceInputs = {}): DatabaseResource | null {
  const { resources, savedResourceId = '', localResourceId = '', localStoreAccess = false } = inputs;
  const usable = (resources ?? []).filter(isActiveResource);
  const byId = (id: unknown) => usable.find((resource) => isSameId(resource.id, id));
  const local = localStoreAccess && String(localResourceId ?? '') !== '' ? byId(localResourceId) : undefined;
  return local ?? byId(savedResourceId) ?? usable[0] ?? null;
}
