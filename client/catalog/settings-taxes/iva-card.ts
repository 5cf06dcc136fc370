/*
 * Reads the IVA rates of the chosen database and lists them, with their description and whether
 * they are disabled. Readings may overlap: `readings` numbers them, and only the newest may change
 * the list, the status or the button once its answer is there.
 */
import { cashierPaths, type IvaRates } from '../../../contract/cashier';
import { holdCurrent } from '../../core/current';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { percentage } from '../../ui/numbers/amounts';
import { setWorking } from '../../ui/working-button';
import { settingsScope } from '../settings-changes/scope';
import { taxDescription } from './tax-picker';

/**
 * Null is a rate that is still to be checked, while 0 is a real one and is shown with its
 * description. As text, 10.5 becomes "10.5", the form in which descriptions are looked up.
 */
const rate = ({ name, percent, disabled }: IvaRates['items'][number]): Markup => html`<li>
  <div class="mapped-pos-heading"><b>${name}</b><small>${percent === null ? '' : taxDescription(String(percent))}</small></div>
  ${disabled && html`<span class="mapped-pos-disabled">已停用</span>`}
  <strong>${percent === null ? '待核对' : percentage(percent)}</strong></li>`;

function tell(text: string): void {
  const status = $('#mappedIvaPanel .mapped-pos-status');
  if (status) status.textContent = text;
}

let readings = 0;

/** The rates that the tills calculate with. Here they can only be looked at. */
export async function readRates(): Promise<void> {
  const button = $<HTMLButtonElement>('#refreshIvaRates');
  const isSameDatabase = holdCurrent(settingsScope);
  readings += 1;
  const isNewest = holdCurrent(() => readings);
  setWorking(button, true);
  tell('正在读取…');
  try {
    const resource = String(services.catalogFoundationResource()?.id ?? '');
    const query = new URLSearchParams({ resource_id: resource });
    const { items } = await services.api<IvaRates>(`${cashierPaths.ivaRates}?${query}`, {
      preserveDatabaseSessionOnForbidden: true,
    });
    if (!isNewest()) return;
    // The list is left as it was, since these rates belong to the database that was chosen before.
    if (!isSameDatabase()) return tell('商品数据库已切换，请刷新。');
    setHtml($('#mappedIvaPanel .mapped-pos-list'), html`${items.map(rate)}`);
    tell('');
  } catch (error) {
    if (isNewest()) tell(`没有读取成功：${errorMessage(error)}`);
  } finally {
    // An older reading leaves the button alone, which still shows the newer one at work.
    if (isNewest()) setWorking(button, false);
  }
}

export function startIvaCard(): void {
  $('#catalogIvaRefreshForm')?.addEventListener('submit', (event) => {
    event.preventDefault();
    void readRates();
  });
}
