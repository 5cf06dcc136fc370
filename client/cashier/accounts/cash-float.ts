import { cashierPaths, type OpeningCashChange } from '../../../contract/cashier';
import type { CashFloat } from '../../../contract/checkout';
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

function show({ configured, total_cents }: CashFloat): void {
  setOptionalTextContent('cashFloatGist', configured ? money(total_cents / 100) : '不固定');
  setOptionalFormValue(form(), 'total', configured ? editingNumber(total_cents / 100) : '');
}

async function load(): Promise<void> {
  await read<CashFloat>(cashierPaths.openingCash).then(show, (error: unknown) => tell(errorMessage(error)));
}

async function save(): Promise<void> {
  const typed = form()?.querySelector('input')?.value.trim() ?? '';
  const pesos = typed === '' ? null : parseNumber(typed);
  const list = presentList();
  if (!list) return;
  if (typed && (pesos === null || pesos < 0)) return tell('请填写金额，例如 20000；不固定就留空。');
  const content = { resource_id: list.resource_id, total_cents: pesos === null ? null : Math.round(pesos * 100) };
  const change: OpeningCashChange = { ...content, operation_id: changes.for(content) };
  const key = form()?.querySelector('button');
  setWorking(key, true);
  try {
    show(await write<CashFloat>('PUT', cashierPaths.openingCash, change));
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
