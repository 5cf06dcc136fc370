/*
 * Carries one press of the submit key through to an open till. enter builds the request from the
 * form, askToEnter gets an answer from the device or the server and checks it, startWork begins
 * attendance for an online entry, and finish closes the sign-in with the result. Refusals on the
 * way are thrown as errors and end in fail, which shows them and asks for the password again.
 * Since account or shop can change during any wait, isForSameTill is asked again after the long
 * ones.
 */
import {
  type CashierEntryRequest,
  type CashierEntryResult,
  checkoutPaths,
  entryRefusals,
} from '../../../contract/checkout';
import { $ } from '../../core/dom';
import { isRefusedAs } from '../../core/requests/error';
import { services } from '../../core/services';
import { isSameNumber } from '../cashier-number';
import type { CashierEntry } from '../services';
import { draw, tell } from './drawing';
import { type Asked, answersRequest, entryFailureText, openingCents } from './entry-rules';
import { sealPassword } from './password-envelope';
import { readCashiers } from './reading';
import { chosenId, isForSameTill, isOccupied, mayEnter, mayPress, resumedId, type SignIn } from './sign-in';
import { handInBeforeEntry, unknownHere, waitingForNetworkText } from './without-network';

export async function enter(signIn: SignIn): Promise<void> {
  if (!mayPress(signIn)) return;
  if (!isForSameTill(signIn)) {
    signIn.finish(null);
    services.notice('账号、门店或收银授权刚刚变化，请重新打开收银。', true);
    return;
  }
  const { password } = signIn.fields;
  // Read before the first wait, so startWork passes on the value from the time of the press.
  const generation = window.VarnoCashierAttendance?.generation();
  try {
    if (!password.value) throw new Error('请输入收银员密码。');
    // Leaves before the password is taken out of the field, because the held press calls enter
    // again and needs it there.
    if (signIn.isReading) return enterOnceRead(signIn);
    const asked = requestOf(signIn);
    const typed = password.value;
    // Emptied once the request could be built and before any waiting, so the password doesn't
    // stand in the field during the round trip.
    password.value = '';
    signIn.isSubmitting = true;
    tell(signIn, '正在验证密码…');
    const entry = await askToEnter(signIn, asked, typed);
    if (!entry) return signIn.finish(null);
    // An entry made on the device alone skips both. Otherwise they run side by side, and if either
    // rejects, finish isn't reached and fail reports it.
    if (!entry.local_offline) await Promise.all([startWork(signIn, entry, generation), signIn.waysToPay]);
    signIn.finish(entry);
  } catch (error) {
    if (signIn.isOpen) fail(signIn, error);
  }
}

/** A shift that has begun under another's name can only be closed again, and passwords may be the same. */
function enterOnceRead(signIn: SignIn): void {
  // fillChoice sets this again when a new list proposes somebody else. The held press therefore
  // goes through by itself only if the proposal hasn't changed and the sheet isn't open.
  signIn.hasNews = false;
  signIn.onceRead = () => {
    // Cleared before drawing, since draw shows the key as working for as long as this is set.
    signIn.onceRead = null;
    draw(signIn);
    const isChoosing = $('#cashierRosterPicker[open]') !== null;
    if (!signIn.hasNews && !isChoosing) void enter(signIn);
    else if (mayEnter(signIn) && !signIn.message.text) tell(signIn, '请核对收银员，再按一次。');
  };
  draw(signIn);
}

/**
 * isSubmitting has to fall before tell draws: until then the fieldset is disabled, and a disabled
 * password field can't take the focus given below.
 */
function fail(signIn: SignIn, error: unknown): void {
  const { password } = signIn.fields;
  signIn.isSubmitting = false;
  tell(signIn, entryFailureText(error) || '登录结果尚未确认，请核对后重试。', true);
  password.value = '';
  password.focus();
  if (isRefusedAs(error, entryRefusals.keyExpired)) void renewKey(signIn);
}

/** The dialog was open all night, or the server has started anew: nobody should have to know where to read again. */
async function renewKey(signIn: SignIn): Promise<void> {
  await readCashiers(signIn, { isRefresh: true });
  // Whoever has typed it meanwhile is being signed in.
  if (signIn.isOpen && signIn.context && !signIn.isSubmitting) tell(signIn, '已重新连接门店，请再输入一次密码。');
}

function requestOf(signIn: SignIn): Asked {
  const { expected, fields, mode } = signIn;
  const opening_cash_cents = openingCents(fields.cash.value);
  const request = { resource_id: expected.resource_id, opening_cash_cents };
  if (mode === 'number') return { ...request, cashier_number: typedNumber(signIn) };
  // A shift to be resumed decides the cashier, whatever the list has selected.
  const cashier_id = resumedId(signIn) ?? chosenId(signIn);
  if (cashier_id === null) throw new Error('请先选择收银员。');
  return { ...request, cashier_id };
}

function typedNumber(signIn: SignIn): string {
  const number = signIn.fields.number.value.trim();
  // Checked after trimming: " 007 " goes on as "007". The zeros are sent as typed, while the
  // comparisons below treat 007 and 7 as the same number.
  if (!/^\d{1,16}$/.test(number)) throw new Error('请输入收银员编号，1到16位数字。');
  const cashier = signIn.roster.find((known) => isSameNumber(known.number, number));
  const unknown = unknownHere(signIn).filter((other) => isSameNumber(other.number, number));
  // Known from unknownHere but not on the list: the message names who is waiting for the network,
  // and nothing is sent.
  if (!cashier && unknown.length) throw new Error(waitingForNetworkText(unknown));
  const resumed = resumedId(signIn);
  // With a shift to resume, a number missing from the list is refused too, since undefined never
  // equals the id. Without one, it is passed on for the answer to decide.
  if (resumed !== null && cashier?.id !== resumed) throw new Error('请用本班收银员的编号继续收银。');
  if (cashier && resumed === null && isOccupied(signIn, cashier)) throw new Error('这位收银员已开班，请选其他人。');
  return number;
}

/** Null when the till belongs to others by now. */
async function askToEnter(signIn: SignIn, asked: Asked, password: string): Promise<CashierEntry | null> {
  const { context, expected, operationId } = signIn;
  const { cashier_id, cashier_number, opening_cash_cents, resource_id } = asked;
  const cashier = cashier_number === undefined ? { cashier_id } : { cashier_number };
  const request = { resource_id, opening_cash_cents, operation_id: operationId, ...cashier };
  let entry: CashierEntry | undefined;
  // Where the offline part isn't present this yields undefined, which the check of the answer
  // turns into an error.
  if (context?.offline_local) entry = await window.VarnoCashierOffline?.enter(expected, request, password);
  else {
    // The seal covers the same operation, cashier and amount as the request. Cashier 7 is named as
    // 7, the typed number 7 as "number:7", so an id and a number can't be mistaken for each other.
    const reference = cashier_number === undefined ? cashier_id : `number:${cashier_number}`;
    const { resource_id: resource, actor_id, device_id, password_key } = context ?? {};
    const sealedFor = [resource, actor_id, device_id, operationId, reference, opening_cash_cents];
    const password_envelope = await sealPassword(password, password_key, sealedFor);
    // Sealing took time. If the till has changed hands meanwhile, nothing has been sent yet and
    // nothing will be.
    if (!isForSameTill(signIn)) return null;
    // Awaited before sending: if it rejects, the entry isn't requested.
    await handInBeforeEntry(signIn);
    entry = await send(signIn, { ...request, password_envelope } as CashierEntryRequest);
  }
  if (!isForSameTill(signIn)) return null;
  if (!entry || !answersRequest(entry, asked, expected)) {
    throw new Error('登录结果与填写的收银员或底金不一致，请核对后重试。');
  }
  return entry;
}

const send = ({ api }: SignIn, request: CashierEntryRequest): Promise<CashierEntryResult> =>
  api(checkoutPaths.entry, {
    method: 'POST',
    json: request,
    preserveDatabaseSessionOnForbidden: true,
  });

async function startWork(signIn: SignIn, entry: CashierEntry, generation: number | undefined): Promise<void> {
  const { api, scope, expected } = signIn;
  // A failure to note the entry for offline use is swallowed, so it can't undo a sign-in that the
  // server has granted.
  if (!window.NativeIdentity) await window.VarnoCashierOffline?.recordOnline(expected, entry).catch(() => {});
  const session = { api, scope, expectedScope: expected, ...(generation === undefined ? {} : { generation }) };
  window.VarnoCashierAttendance?.start(entry, session);
}
