/*
 * Requests a pairing code for another account and shows it, with the two detours a request can
 * take. If the server wants a fresh sign-in, the request is stored and the sign-in page opens;
 * readPairingRequest later rebuilds it from storage. If another host exists, the user is asked and
 * the request is sent once more with replace_existing_host. Both detours are open only to requests
 * that name no database. An answer for an account or database that is no longer the present one is
 * dropped silently.
 */
import {
  type DeviceGrantPermissions,
  databasePaths,
  freshSignInRequired,
  type ShopRole,
  shopRoles,
} from '../../../contract/database';
import type { Id } from '../../../contract/values';
import { holdCurrent } from '../../core/current';
import { $, html, setHtml } from '../../core/dom';
import { isRecord } from '../../core/json-record';
import { ApiError, errorStatus, isRefusedAs } from '../../core/requests/error';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { forgetInterruptedPairing, keepInterruptedPairing } from '../../core/sign-in/interrupted-pairing';
import { state } from '../../core/state';
import { setWorking } from '../../ui/working-button';
import { accountId, canonicalId } from '../page-facts';
import { changeAccess } from './request';

/** An owner lets another account use a database from one device, with a code that only this account can enter. */

interface PairingRequest extends DeviceGrantPermissions {
  expected_user_number: string;
  expires_minutes: 10;
  staff_role?: ShopRole;
  replace_existing_host?: true;
}

interface PairingReply {
  /** Eight digits. */
  pairing_code: string;
}

/**
 * An empty or absent resourceId leaves the choice of database to the server. reauthAttempted marks
 * a request resumed after a sign-in, so that a second refusal is shown instead of leading to the
 * sign-in page again.
 */
interface PairingOptions {
  resourceId?: Id;
  reauthAttempted?: boolean;
}

export const pairingRefused = '当前账号不能授权其他账号，请使用店主账号操作。';
/** Nobody grants rights that he hasn't seen. */
export const rightsNotShown = '设备权限还没有显示出来，请稍候再试。';

export const pairingForm = (): HTMLFormElement | null => $<HTMLFormElement>('#databaseAccessPairingForm');
const resultBox = (): HTMLElement | null => $('#databaseAccessPairingResult');

export function hidePairingResult(): void {
  resultBox()?.classList.add('hidden');
}

/** For whom, and on which database, a code or a change of rights is meant. */
export function databasePairingScope(): string {
  // Account '1' with database '7' gives '1|7'. A change on either side gives another string, which
  // is how a late answer is recognised.
  return `${accountId()}|${pairingForm()?.dataset.authorizationResource ?? ''}`;
}

/** A request that waited in this tab's storage while its sender signed in again. */
export function readPairingRequest(value: unknown): PairingRequest {
  if (!isRecord(value) || typeof value.expected_user_number !== 'string') {
    throw new Error('保存的授权申请无法读取，请重新填写。');
  }
  // Only a literal true grants a right; a missing value, 1 or 'true' reads as false.
  const has = (right: string) => value[right] === true;
  // A role that is not in shopRoles is left out of the request instead of being passed on.
  const staff_role = shopRoles.find((role) => role === value.staff_role);
  // Built field by field, so nothing else from storage reaches the server. replace_existing_host
  // is not carried over either: the question about the other host is put again.
  return {
    expected_user_number: value.expected_user_number,
    expires_minutes: 10,
    permission_policy: 'product_reports_v1',
    lan_read: has('lan_read'),
    lan_write: has('lan_write'),
    lan_reports: has('lan_reports'),
    remote_read: has('remote_read'),
    remote_write: has('remote_write'),
    remote_reports: has('remote_reports'),
    ...(staff_role && { staff_role }),
  };
}

/**
 * A counter, not a flag, because a confirmed replacement calls generateDatabasePairing from within
 * itself: it stands at 2 during the inner request and returns to 0 when both have ended.
 */
let underWay = 0;
export const isPairingUnderWay = (): boolean => underWay > 0;

function showDatabasePairingResult(reply: PairingReply, request: PairingRequest): void {
  const code = String(reply.pairing_code);
  const box = resultBox();
  // The code 12345678 is shown as 1234 and 5678, while the label spells out '1 2 3 4 5 6 7 8' so
  // that a screen reader says single digits.
  setHtml(
    box,
    html`<small>授权码，仅 ${request.expected_user_number} 可以领取</small>
      <output class="pairing-code" aria-label="${[...code].join(' ')}"><span>${code.slice(0, 4)}</span><span>${code.slice(4)}</span></output>
      <p>请对方登录后打开“设置 · 数据库”，10 分钟内输入。</p>`,
  );
  box?.classList.remove('hidden');
  services.notice('授权码已生成');
}

/**
 * Both are required, as a 403 for another reason must not send the user to sign in.
 */
const needsFreshSignIn = (error: unknown): boolean =>
  errorStatus(error) === 403 && isRefusedAs(error, freshSignInRequired);
const hasOtherHost = (error: unknown): boolean => error instanceof ApiError && error.code === 'DATABASE_HOST_EXISTS';

function requestCode(request: PairingRequest, resourceId: Id): Promise<PairingReply> {
  // A request that waited for a new sign-in comes here without having passed the form.
  if (state.databaseAccess?.authorization_allowed !== true) throw new Error(pairingRefused);
  const query = resourceId ? `?resource_id=${encodeURIComponent(resourceId)}` : '';
  return changeAccess<PairingReply>('POST', databasePaths.pairingCodes + query, request);
}

function signInAgain(request: PairingRequest): void {
  // Stored before the sign-in page opens, together with the id of the person who signed in, which
  // may differ from the account being worked in.
  keepInterruptedPairing(request, canonicalId());
  services.notice('为保护商品数据库，请重新登录，登录后会继续生成授权码', false, { tone: 'info' });
  services.openSignInPage({ reauth: true });
}

function confirmReplacement(): Promise<boolean> {
  return services.showVarnoConfirm({
    icon: '主',
    title: '更换数据库主机？',
    message: '您的账号已经有一台数据库主机。继续后将以新的主机为准，原主机的授权码随即失效。',
    confirmText: '更换主机',
    cancelText: '取消',
  });
}

/** Null when no code was issued; the user knows why. */
export async function generateDatabasePairing(
  request: PairingRequest,
  button: HTMLButtonElement | null,
  options: PairingOptions = {},
): Promise<PairingReply | null> {
  const { resourceId = '', reauthAttempted = false } = options;
  // Taken before the first await, and asked again after the request and after the dialog, because
  // the account or the chosen database can change during either.
  const isCurrent = holdCurrent(databasePairingScope);
  underWay += 1;
  setWorking(button, true);
  try {
    const reply = await requestCode(request, resourceId);
    if (!isCurrent()) return null;
    forgetInterruptedPairing();
    showDatabasePairingResult(reply, request);
    return reply;
  } catch (error) {
    if (!isCurrent()) return null;
    if (!resourceId && !reauthAttempted && needsFreshSignIn(error)) {
      signInAgain(request);
      return null;
    }
    if (!resourceId && hasOtherHost(error) && !request.replace_existing_host) {
      if (!(await confirmReplacement()) || !isCurrent()) return null;
      // The added flag keeps the condition above from holding again, so the question is asked at
      // most once per request.
      return await generateDatabasePairing({ ...request, replace_existing_host: true }, button, options);
    }
    forgetInterruptedPairing();
    showFailure(error);
    return null;
  } finally {
    underWay -= 1;
    // The inner call leaves the button working, because the outer one is still counted; the last
    // to finish releases it.
    setWorking(button, underWay > 0);
  }
}
