import { type CashierPasswordEnvelope, type CashierPasswordKey, entryRefusals } from '../../../contract/checkout';
import { ApiError } from '../../core/requests/error';
import { sealSecrets } from '../../core/sealed-secrets';

/** The password travels sealed: only the server can open it, and only for the request it was sealed for. */

const keyExpired = { code: entryRefusals.keyExpired.code, message: '密码验证连接已过期，请重新读取后再试。' };

export async function sealPassword(
  password: string,
  key: CashierPasswordKey | undefined,
  sealedFor: readonly (string | number | undefined)[],
): Promise<CashierPasswordEnvelope> {
  // Absent on pages that came over plain http from another computer.
  if (!window.crypto.subtle) throw new Error('这个页面不能加密密码，请用 https 地址或柏砚应用打开后再登录收银。');
  if (!key || key.expires_at * 1000 <= Date.now()) throw new ApiError(0, keyExpired);
  return sealSecrets({ password }, key, sealedFor);
}
