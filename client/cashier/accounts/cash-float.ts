import { cashierPaths, type OpeningCashChange } from '../../../contract/cashier';
import type { CashFloat } from '../../../contract/checkout';
import { holdCurrent } from '../../core/current';
import { $, setOptionalFormValue, setOptionalTextContent } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { money } from '../../ui/numbers/amounts';
import { editingNumber, parseNumber } from '../../ui/numbers/argentine-numbers';
import { setWorking } from '../../ui/working-button';
import { ChangeName, read, write } from '../requests';
import { presentList } from './list';

/** What lies in every drawer when a shift begins. */

const changes = new ChangeName();
const form = (): HTMLFormElement | null => $<HTMLFormElement>('#cashFloatForm');
const tell = (text: string): void => setOptionalTextContent('cashFloatStatus', text);

const field = (): HTMLInputElement | null | undefined => form()?.querySelector('input');
let shown = 0;

/** What was typed since the question, which left the field as `before`, stays. */
function show({ configured, total_cents }: CashFloat, before: string | undefined): void {
  shown += 1;
  setOptionalTextContent('cashFloatGist', configured ? money(total_cents / 100) : '不固定');
  if (field()?.value !== before) return;
  setOptionalFormValue(form(), 'total', configured ? editingNumber(total_cents / 100) : '');
}

async function load(): Promise<void> {
  const before = field()?.value;
  const isNewest = holdCurrent(() => shown);
  try {
    const float = await read<CashFloat>(cashierPaths.openingCash);
    if (isNewest()) show(float, before);
  } catch (error) {
    if (isNewest()) tell(errorMessage(error));
  }
}

async function save(): Promise<void> {
  const before = field()?.value;
  const typed = before?.trim() ?? '';
  const pesos = typed === '' ? null : parseNumber(typed);
  const list = presentList();
  if (!list) return;
  if (typed && (pesos === null || pesos < 0)) return tell('请填写金额，例如 20000；不固定就留空。');
  const content = { resource_id: list.resource_id, total_cents: pesos === null ? null : Math.round(pesos * 100) };
  const change: OpeningCashChange = { ...content, operation_id: changes.for(content) };
  const key = form()?.querySelector('button');
  setWorking(key, true);
  try {
    show(await write<CashFloat>('PUT', cashierPaths.openingCash, change), before);
    changes.settle();
    tell('已保存，下次开班时使用。');
  } catch (error) {
    changes.settle(error);
    tell(errorMessage(error));
  } finally {
    setWorking(key, false);
  }
}

export function bindCashFloat(): void {
  $<HTMLDetailsElement>('#cashFloatSettings')?.addEventListener('toggle', ({ currentTarget }) => {
    if (!(currentTarget instanceof HTMLDetailsElement)) return;
    if (currentTarget.open) void load();
    else if (currentTarget.hidden) setOptionalTextContent('cashFloatGist', '');
  });
  form()?.addEventListener('submit', (event) => {
    event.preventDefault();
    void save();
  });
}
