/*
 * Reads who may sign in from the shop, or from what this device holds when the line is dead, and
 * writes it into the shared SignIn object. Control runs from readCashiers through readContext to
 * takeContext, which checks and stores an answer; an error goes to showFailure, which may still
 * fall back on the device. A reading owns the AbortController in signIn.reading, and after a wait
 * the code asks isCurrent before it changes the dialog. One timer, signIn.retryTimer, starts the
 * next reading after a failure that may pass or while a shift waits.
 */
import { checkoutPaths } from '../../../contract/checkout';
import { isConnectionFailure, isTimeOut } from '../../core/connection-errors';
import { withinAnswerLimit } from '../../core/requests/answer-limit';
import { errorStatus } from '../../core/requests/error';
import { isShopSilent } from '../session/queue-limit';
import { draw, hasNoCashiers, leadToPassword, tell } from './drawing';
import { entryFailureText, rosterOf } from './entry-rules';
import { forgetRoster, keepRoster } from './kept-roster';
import { readOpeningCash, settleCashMode } from './opening-cash';
import { fillChoice } from './picker';
import { type EntryContext, isForSameTill, lockedCash, type SignIn } from './sign-in';
import {
  deviceKey,
  handInOwnShifts,
  isOwnContextOf,
  isWithoutNetwork,
  ownContext,
  unknownHere,
  waitingForNetworkText,
} from './without-network';

/** Reads who may sign in. The newest reading counts; it ends with the dialog. */

const longestMs = 15_000;
/**
 * Counted from the end of a reading: after a time-out at 15 seconds the next request starts about
 * 35 seconds after the first.
 */
const retryMs = 20_000;
/** The server has decided: what this device knows doesn't change that. */
const refusals = [400, 401, 403, 409, 422];
/**
 * These two also make the device drop the names it has kept; 400, 409 and 422 leave them.
 */
const revoked = [401, 403];

const ownContextText = '连接暂时中断，已使用本机验证资料。输入原密码即可继续收银。';
const tooLateText = '读取收银员超过15秒没有回应，请检查网络后重试。';
const networkText = '收银员登录需要网络。请检查网络，或先连手机热点，再重新读取。';

export async function readCashiers(signIn: SignIn, { isRefresh = false } = {}): Promise<void> {
  // A reading clears the context, so none may start while a sign-in is being submitted.
  if (signIn.isSubmitting || !signIn.isOpen) return;
  window.clearTimeout(signIn.retryTimer);
  signIn.reading?.abort();
  const reading = new AbortController();
  // The roster stays, so names shown earlier remain visible while isRosterRead says that they
  // aren't confirmed.
  Object.assign(signIn, { reading, isReading: true, context: null, isRosterRead: false, cashNote: '' });
  const isCurrent = (): boolean => {
    if (!signIn.isOpen || signIn.reading !== reading) return false;
    // Asking can end the sign-in: when the till has changed hands, finish is called, and isOpen
    // must be read again afterwards.
    if (!isForSameTill(signIn)) signIn.finish(null);
    return signIn.isOpen;
  };
  tell(signIn, loadingText(signIn));
  try {
    await readContext(signIn, { isRefresh, reading, isCurrent });
  } catch (error) {
    if (isCurrent()) await showFailure(signIn, error, isCurrent);
  }
  if (isCurrent() && signIn.waitingShift) readAgainLater(signIn, () => signIn.waitingShift !== '');
  if (isCurrent()) await readOpeningCash(signIn, isCurrent);
  // Runs after a failed reading too, so the context may be null here.
  if (isCurrent()) signIn.onceRead?.();
}

function loadingText({ roster, mode }: SignIn): string {
  if (isWithoutNetwork()) return '现在没有网络，正在尝试连接门店…';
  if (roster.length) return '正在核实收银员状态…';
  return mode === 'list' ? '正在读取收银员名单…' : '正在连接门店…';
}

interface Reading {
  isRefresh: boolean;
  reading: AbortController;
  isCurrent: () => boolean;
}

async function readContext(signIn: SignIn, { isRefresh, reading, isCurrent }: Reading): Promise<void> {
  // A shop that was silent a moment ago is passed over in an ordinary reading, but a refresh still
  // tries it. If the own context isn't enough, the request goes out all the same.
  const isDead = isWithoutNetwork() || (isShopSilent() && !isRefresh);
  if (isDead && (await useOwnContext(signIn, isCurrent))) return;
  const withList = signIn.mode === 'list';
  if (withList && !isRefresh && !signIn.roster.length) await showOwnRoster(signIn, isCurrent);
  const key = await deviceKey(signIn);
  if (!isCurrent()) return;
  const ask = async (signal: AbortSignal): Promise<EntryContext> => {
    // Shifts are handed in before the question and share its 15 seconds.
    await handInOwnShifts(signIn, signal);
    return requestContext(signIn, { withList, isRefresh, key, signal });
  };
  const context = await withinAnswerLimit(ask, longestMs, { signal: reading.signal, tooLate: tooLateText });
  if (!isCurrent()) return;
  if (context.offline_grant_envelope) {
    // A grant that can't be stored doesn't stop the sign-in through the shop.
    await window.VarnoCashierOffline?.remember(signIn.expected, context).catch(() => {});
    if (!isCurrent()) return;
  }
  takeContext(signIn, context, withList);
}

function requestContext(
  { api, expected }: SignIn,
  { withList, isRefresh, key, signal }: { withList: boolean; isRefresh: boolean; key: string; signal: AbortSignal },
): Promise<EntryContext> {
  const query = new URLSearchParams({
    resource_id: expected.resource_id,
    include_items: String(withList),
    refresh: String(isRefresh),
    ...(key ? { offline_key: key } : {}),
  });
  return api(`${checkoutPaths.roster}?${query}`, {
    signal,
    cache: 'no-store',
    preserveDatabaseSessionOnForbidden: true,
  });
}

function takeContext(signIn: SignIn, context: EntryContext, withList: boolean): void {
  const { expected } = signIn;
  const isOurs =
    context.resource_id === expected.resource_id &&
    context.actor_id === expected.account_key &&
    context.device_id === expected.device_id;
  // Thrown before anything in signIn changes. Only a context marked offline_local may come without
  // a password key.
  if (!isOurs || !(context.password_key || context.offline_local) || !Array.isArray(context.items)) {
    throw new Error('收银员资料与当前账号、店铺或设备不一致，请重新连接。');
  }
  const takesNumbers = context.supports_cashier_number === true;
  // In number mode, with numbers supported and no list required, the names in the answer are left
  // aside and the earlier roster stays. A missing items_included counts as true.
  if (context.items_included !== false && (withList || !takesNumbers || context.list_required)) {
    signIn.roster = rosterOf(context.items);
    signIn.isRosterRead = true;
    // Without a network some may be missing, who are told why.
    if (!context.offline_local) keepRoster(expected, signIn.roster);
  }
  Object.assign(signIn, { context, isReading: false });
  const mustChoose = !takesNumbers && signIn.mode === 'number';
  if (mustChoose) signIn.mode = 'list';
  if (mustChoose || isOfAnotherDay(context.current_shift?.opened_at)) signIn.hasNews = true;
  fillChoice(signIn);
  settleCashMode(signIn);
  tell(signIn, contextText(signIn, context));
  leadToPassword(signIn);
}

/**
 * The first match wins, so an own context hides the notes on the database and the open shift.
 */
function contextText(signIn: SignIn, { offline_local, database_offline, current_shift }: EntryContext): string {
  if (offline_local) {
    return (signIn.roster.length ? ownContextText : networkText) + waitingForNetworkText(unknownHere(signIn));
  }
  if (database_offline) return '数据库电脑暂时离线，正在使用已核对的收银员资料。输入原密码即可开班。';
  if (lockedCash(signIn) !== null) return resumingText(current_shift?.opened_at);
  if (signIn.mode === 'number') return '输入自己的收银员编号和原密码即可。';
  if (signIn.roster.length || hasNoCashiers(signIn)) return '';
  return '暂无可用名单，可输入编号或重新读取。';
}

/**
 * A missing or unreadable time gives false. Days are the device's local ones: a shift opened at
 * 23:50 is of another day at 00:05.
 */
function isOfAnotherDay(openedAt: string | undefined): openedAt is string {
  const opened = new Date(openedAt ?? Number.NaN);
  return !Number.isNaN(opened.getTime()) && opened.toDateString() !== new Date().toDateString();
}

/** A shift that was forgotten yesterday must not swallow today's sales unseen. */
function resumingText(openedAt: string | undefined): string {
  if (!isOfAnotherDay(openedAt)) return '本班还没有交班，输入本班收银员的密码即可继续。';
  const opened = new Date(openedAt);
  const day = `${opened.getMonth() + 1}月${opened.getDate()}日`;
  return `${day}开的班还没有交班。请登录后先在收银设置的“班次与交班”里交班，再开今天的班。`;
}

/** Answers whether this device's own knowledge is enough to sign in. */
async function useOwnContext(signIn: SignIn, isCurrent: () => boolean): Promise<boolean> {
  const context = await ownContext(signIn);
  if (!context || !isCurrent()) return false;
  try {
    // Passing true takes the device's names in number mode as well. If the context doesn't fit,
    // the caller goes on as if there were none.
    takeContext(signIn, context, true);
    return true;
  } catch {
    return false;
  }
}

async function showOwnRoster(signIn: SignIn, isCurrent: () => boolean): Promise<void> {
  const context = await ownContext(signIn);
  if (!isCurrent() || !isOwnContextOf(context, signIn) || !context.items?.length) return;
  try {
    signIn.roster = rosterOf(context.items);
  } catch {
    return;
  }
  fillChoice(signIn);
  draw(signIn);
}

async function showFailure(signIn: SignIn, error: unknown, isCurrent: () => boolean): Promise<void> {
  const status = errorStatus(error);
  // A 403 wipes the names and never tries the own context, a 409 only skips it, and a 500 tries it
  // before any failure is shown.
  if (revoked.includes(status)) {
    forgetRoster(signIn.expected);
    signIn.roster = [];
    await window.VarnoCashierOffline?.invalidate(signIn.expected).catch(() => {});
  } else if (!refusals.includes(status) && (await useOwnContext(signIn, isCurrent))) return;
  if (!isCurrent()) return;
  Object.assign(signIn, { context: null, isReading: false, isRosterRead: false });
  fillChoice(signIn);
  // A time-out keeps its own text about the 15 seconds instead of the general advice on the
  // network.
  const isUnreachable = isWithoutNetwork() || (isConnectionFailure(error) && !isTimeOut(error));
  tell(signIn, isUnreachable ? networkText : entryFailureText(error) || '收银员名单没有读取成功，请重试。', true);
  // Whoever waits in front of the till needn't know that he must ask again.
  if (!refusals.includes(status)) readAgainLater(signIn, () => signIn.context === null);
}

function readAgainLater(signIn: SignIn, isNeeded: () => boolean): void {
  // There is one timer at most. The need is checked when it fires, so a context that came
  // meanwhile stops the repetition.
  window.clearTimeout(signIn.retryTimer);
  signIn.retryTimer = window.setTimeout(() => {
    if (isNeeded()) void readCashiers(signIn, { isRefresh: true });
  }, retryMs);
}
