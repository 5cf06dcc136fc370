import type { PermissionCode } from '../../../contract/database';
import { connectionErrorText, isConnectionFailure } from '../connection-errors';
import { isRecord } from '../json-record';
import { ApiError, errorCode, errorMessage } from './error';

/** Why a request isn't sent, or its reply not used. Each says what to do. */
export const refusals = {
  productScope: '商品数据库或账号已变化，请重新打开商品后再试。',
  postingScope: '收银数据库或账号已变化，请重新打开收银后再试。',
  postingResource: '收银请求与当前商品数据库不一致，请重新打开收银。',
  readOnlyBackup: '正在使用本机备份，只能查看。请恢复数据库连接后再修改。',
  catalogBody: '商品目录请求的内容无法读取，请重试。',
  catalogResource: '商品目录请求与当前商品数据库不一致，请刷新后重试。',
  inquiryStore: '查询门店与当前商品数据库不一致，请重新选择门店。',
  lanAuthorization: '当前商品数据库授权已变化，请重新连接。',
  connectionChanged: '商品数据库连接已变化，请重试。',
  signedOut: '登录已失效，请重新登录。',
  gateway: '商品数据库电脑暂时没有响应，请稍后重试。',
  offline: '离线模式只能查看数据',
  inDoubt: '没有收到答复，不知道是否已保存。请核对后再试。',
  unreadable: '服务器的回复无法读取，请重试。',
} as const;

const unreadable = 'UNREADABLE_REPLY';

/** Something came back, and nobody knows what. */
export const unreadableReply = (cause?: unknown): Error =>
  Object.assign(new Error(refusals.unreadable, { cause }), { code: unreadable });
export const isUnreadableReply = (error: unknown): boolean => errorCode(error) === unreadable;

/** For an answer that doesn't say itself why: a gateway's own word leaves in doubt what became of a change. */
export function refusedReplyText(status: number, mayHaveChanged = false): string {
  if (status !== 502 && status !== 503 && status !== 504) return `请求失败 (${status})`;
  return mayHaveChanged ? refusals.inDoubt : refusals.gateway;
}

/** Without an answer a change may have been made. `api` says so itself, but not to those who name a scope of their own. */
export function withDoubt(error: unknown): unknown {
  const isUnheard = isConnectionFailure(error) || errorMessage(error) === refusals.gateway;
  // Under a time-out's name it would be told as one.
  return isUnheard ? new Error(refusals.inDoubt, { cause: error }) : error;
}

/** Whether nobody knows what has become of a change. */
export const isInDoubt = (error: unknown): boolean => errorMessage(error) === refusals.inDoubt;

/** Why it failed, for those who say themselves what has become of it: their own sentence follows. */
export function reasonOf(error: unknown): string {
  return isInDoubt(error) ? '没有收到答复' : connectionErrorText(error).replace(/[。！!.]+$/, '');
}

interface GrantedDatabase {
  is_owner: boolean;
  network_permissions?: Readonly<Record<'lan' | 'remote', readonly PermissionCode[]>>;
  effective_permissions?: readonly PermissionCode[];
}

/** What an owner withheld from this device on the present way isn't even asked for. */
export function permissionRefusal(
  needed: PermissionCode | null | undefined,
  database: GrantedDatabase | null,
  mode: string | undefined,
): ApiError | null {
  if (!needed || !database?.network_permissions || database.is_owner) return null;
  if (mode !== 'lan' && mode !== 'remote') return null;
  const granted = database.effective_permissions ?? database.network_permissions[mode] ?? [];
  if (granted.includes(needed)) return null;
  const message =
    needed === 'view_products'
      ? '这台设备没有查看商品的权限，请联系店主开通。'
      : '这台设备没有查看销售记录的权限，请联系店主开通。';
  return new ApiError(403, { message, code: 'PERMISSION_REQUIRED' });
}

function resourceInBody(body: unknown): string {
  if (body === null || body === undefined) return '';
  let record: unknown;
  try {
    record = JSON.parse(String(body));
  } catch {
    throw new Error(refusals.catalogBody);
  }
  return isRecord(record) ? String(record.resource_id ?? '') : '';
}

/** The database that a store catalogue request names, in its query or its body; it must be the present one. */
export function namedCatalogResource(address: string, body: unknown, presentId: string): string {
  const inQuery = new URL(address, 'http://page').searchParams.get('resource_id') ?? '';
  const inBody = resourceInBody(body);
  const named = inQuery || inBody;
  if (!named || named !== presentId || (inBody && inBody !== named)) throw new Error(refusals.catalogResource);
  return named;
}
