import { type CashierList, type CashierRecord, cashierPaths } from '../../../contract/cashier';
import { $ } from '../../core/dom';
import { bindFormDialog, type FormDialog } from './forms';
import { presentList, showList } from './list';
import { ChangeName, write } from './requests';

const changes = new ChangeName();
let edited: CashierRecord | null = null;
let dialog: FormDialog | null = null;

/** Without a cashier it asks for a new one. */
export function openCashierForm(cashier: CashierRecord | null): void {
  edited = cashier;
  const texts = cashier ? [`修改 ${cashier.name}`, '新密码（不改就留空）'] : ['添加收银员', '密码，至少4位'];
  $('#cashierFormTitle')?.replaceChildren(texts[0] ?? '');
  $('#cashierPasswordCaption')?.replaceChildren(texts[1] ?? '');
  const disabled = $('#cashierDisabled');
  if (disabled) disabled.hidden = !cashier;
  dialog?.open({ number: cashier?.number ?? nextNumber(), name: cashier?.name ?? '', note: cashier?.note ?? '' });
  const tick = disabled?.querySelector('input');
  if (tick) tick.checked = cashier?.disabled === true;
}

const nextNumber = (): string =>
  String(Math.max(0, ...(presentList()?.items ?? []).map(({ number }) => Number(number))) + 1);

async function save({ form, value }: FormDialog): Promise<string> {
  const list = presentList();
  if (!list) throw new Error('账号或门店刚刚变化，请关闭后重新打开。');
  // As it was typed: a password may begin with a space.
  const password = form.querySelector<HTMLInputElement>('[name="password"]')?.value ?? '';
  if (!edited && !password) throw new Error('请给收银员设一个密码，至少4位。');
  const content = {
    resource_id: list.resource_id,
    expected_version: list.version,
    number: value('number'),
    name: value('name'),
    note: value('note'),
    disabled: form.querySelector<HTMLInputElement>('[name="disabled"]')?.checked === true,
    ...(password ? { password } : {}),
  };
  const [method, path] = edited
    ? (['PUT', `${cashierPaths.cashiers}/${edited.id}`] as const)
    : (['POST', cashierPaths.cashiers] as const);
  const operation_id = changes.for({ path, ...content });
  try {
    showList(await write<CashierList>(method, path, { ...content, operation_id }));
    changes.settle();
    return edited ? `${content.name} 已保存。` : `${content.name} 已添加，现在就能在收银台用这个密码登录。`;
  } catch (error) {
    changes.settle(error);
    throw error;
  }
}

export function bindCashierForm(): void {
  dialog = bindFormDialog('cashierFormDialog', save);
}
