import type { ScopedIdentity } from '../../core/identity';

const isName = (value: unknown): boolean => typeof value === 'string' && value.trim() !== '' && value.length <= 256;

/** Under which this device keeps what it knows of the till's cashiers; a refusal where it may not know any. */
export function offlineScopeKey(scope: ScopedIdentity): string {
  if (window.NativeIdentity) throw new Error('当前原生设备暂不支持本地收银员验证，请连接数据库电脑');
  const { lease_valid, permissions, account_key, resource_id, device_id } = scope;
  const isAuthorized = lease_valid && Array.isArray(permissions) && permissions.includes('checkout_sale');
  if (!isAuthorized || ![account_key, resource_id, device_id].every(isName))
    throw new Error('这台设备没有当前店铺的收银授权，请联网重新连接');
  // Pages over plain http have no cryptography.
  const { subtle } = crypto as { subtle?: SubtleCrypto };
  if (!subtle || !('indexedDB' in window)) throw new Error('当前浏览器不支持安全离线收银');
  return JSON.stringify([resource_id, account_key, device_id]);
}
