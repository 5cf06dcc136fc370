import {
  type CashierChange,
  type CashierList,
  type CashierRecord,
  cashierPaths,
  shortestCashierPassword,
} from '../../../contract/cashier';
import { offlineVerifier } from '../../../contract/offline-cashiers';
import type { Id } from '../../../contract/values';
import { $ } from '../../core/dom';
import { ApiError, isOutdated } from '../../core/requests/error';
import { sealSecrets } from '../../core/sealed-secrets';
import { ChangeName, keepCopy, read, write } from '../requests';
import { bindFormDialog, type FormDialog } from './forms';
import { findCashier, loadList, presentList, showList } from './list';

const changes = new ChangeName();
let edited: CashierRecord | null = null;
/** What the form showed before anybody typed. */
let offered: Readonly<Record<string, string | boolean>> = {};
let dialog: FormDialog | null = null;

/** Without a cashier it asks for a new one. */
export function openCashierForm(cashier: CashierRecord | null): void {
  edited = cashier;
  const texts = cashier
    ? [`修改 ${cashier.name}`, `新密码，至少${shortestCashierPassword}位（不改就留空）`]
    : ['添加收银员', `密码，至少${shortestCashierPassword}位`];
  $('#cashierFormTitle')?.replaceChildren(texts[0] ?? '');
  $('#cashierPasswordCaption')?.replaceChildren(texts[1] ?? '');
  const disabled = $('#cashierDisabled');
  if (disabled) disabled.hidden = !cashier;
  dialog?.open({});
  offer();
}

/** Fills in what the shop knows, but for what was typed since `before` was offered. */
function offer(before: typeof offered = {}): void {
  const { number, name, note, disabled } = edited ?? { number: nextNumber(), name: '', note: '', disabled: false };
  offered = { number, name, note, disabled };
  for (const field of dialog?.form.querySelectorAll('input') ?? []) {
    const value = offered[field.name];
    const present = field.type === 'checkbox' ? field.checked : field.value.trim();
    if (present !== (before[field.name] ?? present)) continue;
    if (typeof value === 'boolean') field.checked = value;
    else if (value !== undefined) field.value = value;
  }
}

/** Another device was quicker: what it changed mustn't be undone unseen, and what was typed here needn't be typed again. */
async function takeNews(): Promise<string> {
  await loadList();
  if (!presentList()) return '收银员名单刚刚在其他设备修改过，请关闭后重新读取。';
  edited = findCashier(String(edited?.id)) ?? edited;
  offer(offered);
  return '收银员名单刚刚在其他设备修改过，已经重新读取。请核对后再按“保存”。';
}

const nextNumber = (): string =>
  String(Math.max(0, ...(presentList()?.items ?? []).map(({ number }) => Number(number))) + 1);

async function save({ form, value }: FormDialog): Promise<string> {
  const list = presentList();
  const cashier = edited;
  if (!list) throw new Error('账号或门店刚刚变化，请关闭后重新打开。');
  // As it was typed: a password may begin with a space.
  const password = form.querySelector<HTMLInputElement>('[name="password"]')?.value ?? '';
  if (!cashier && !password) {
    const message = `请给收银员设一个密码，至少${shortestCashierPassword}位。`;
    throw new ApiError(0, { message, field: 'password' });
  }
  const content = {
    resource_id: list.resource_id,
    expected_version: list.version,
    number: value('number'),
    name: value('name'),
    note: value('note'),
    disabled: form.querySelector<HTMLInputElement>('[name="disabled"]')?.checked === true,
  } satisfies Omit<CashierChange, 'operation_id'>;
  const [method, path] = cashier
    ? (['PUT', `${cashierPaths.cashiers}/${cashier.id}`] as const)
    : (['POST', cashierPaths.cashiers] as const);
  const operation_id = changes.for({ path, ...content, password });
  try {
    const secret = password ? await sealed(password, list.resource_id, operation_id) : {};
    const saved = await write<CashierList>(method, path, { ...content, operation_id, ...secret });
    keepCopy((copies) => copies.rememberCashiers(saved));
    showList(saved);
    changes.settle();
    const done = cashier ? `${content.name} 已保存。` : `${content.name} 已添加，现在就能在收银台用这个密码登录。`;
    const isOnlineOnly = password !== '' && !offlineVerifier.password.test(password);
    return isOnlineOnly ? `${done}断网时用不了这个密码：只用字母和数字就可以。` : done;
  } catch (error) {
    changes.settle(error);
    throw isOutdated(error) ? new Error(await takeNews()) : error;
  }
}

/** Others can listen in the shop's network. A key lasts a day, and the list may stand there for longer. */
async function sealed(password: string, ...sealedFor: [shop: Id, operation: Id]): Promise<object> {
  const { password_key } = await read<CashierList>(cashierPaths.cashiers);
  // An older store computer has none, and a page that came over plain http can't seal.
  if (!password_key || !window.isSecureContext) return { password };
  return { password_envelope: await sealSecrets({ password }, password_key, sealedFor) };
}

export function bindCashierForm(): void {
  dialog = bindFormDialog('cashierFormDialog', save);
}
