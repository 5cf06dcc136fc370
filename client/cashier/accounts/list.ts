import { type CashierList, type CashierRecord, cashierPaths } from '../../../contract/cashier';
import { $, html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { errorMessage, errorStatus } from '../../core/requests/error';
import { services } from '../../core/services';
import { blank } from '../../ui/look/blank';
import { icon } from '../../ui/look/icons';
import { dayAndTimeOf, loadDayRecords, showDayRecords } from './day-records';
import { read } from './requests';

/** Who may work at the tills, for owner and managers. */

let shown: { list: CashierList; scope: string } | null = null;
let reading = 0;

/** Null once the page belongs to another account or shop. */
export const presentList = (): CashierList | null => (shown?.scope === services.teamPanelScope() ? shown.list : null);

export const findCashier = (id: unknown): CashierRecord | undefined =>
  presentList()?.items.find((cashier) => String(cashier.id) === id);

export async function loadList(): Promise<void> {
  reading += 1;
  const [own, scope] = [reading, services.teamPanelScope()];
  if (!presentList()) {
    shown = null;
    showParts(false);
    setHtml($('#cashierList'), html`<p class="note">正在读取收银员…</p>`);
  }
  try {
    const list = await read<CashierList>(cashierPaths.cashiers);
    if (own !== reading || scope !== services.teamPanelScope()) return;
    showList(list);
    void loadDayRecords();
  } catch (error) {
    if (own === reading) showFailure(error);
  }
}

/** A refusal takes away what was read under earlier rights. */
function showFailure(error: unknown): void {
  shown = null;
  showParts(false);
  const isForbidden = errorStatus(error) === 403;
  const title = isForbidden ? '收银员由店主和店长管理' : '收银员没有读取成功';
  const retry = html`<button class="key" type="button" data-read-cashiers>重新读取</button>`;
  const key = isForbidden ? undefined : retry;
  setHtml($('#cashierList'), blank(isForbidden ? 'blank' : 'failed', title, errorMessage(error), key));
}

const managerParts = ['#addCashier', '#cashierDay', '#cashFloatSettings', '#legacyPaymentSettings', '#cashierTillKeys'];

function showParts(isManager: boolean): void {
  for (const id of managerParts) {
    const part = $(id);
    if (part) part.hidden = !isManager;
    // What it shows is another shop's by now; opened again, it is read again.
    if (part instanceof HTMLDetailsElement && !isManager) part.open = false;
  }
}

export function showList(list: CashierList): void {
  shown = { list, scope: services.teamPanelScope() };
  showParts(true);
  const cards = html`<ul class="cashier-cards">${list.items.map(card)}</ul>`;
  const none = blank('blank', '还没有收银员', '添加第一位，就可以开始收银。');
  setHtml($('#cashierList'), list.items.length ? cards : none);
  showDayRecords();
}

function card({ id, number, name, note, disabled, has_password, at_work }: CashierRecord): Markup {
  return html`<li class="card ${disabled && 'is-disabled'}">
    <div class="cashier-card-head">
      <span class="cashier-number">${number}</span>
      <div><b>${name}</b>${note && html`<small>${note}</small>`}${at_work && html`<small>${placeOf(at_work)}</small>`}</div>
      ${stateOf({ disabled, has_password, at_work })}
      ${at_work && html`<button class="key" type="button" data-hand-over="${id}">代为交班</button>`}
      <button class="key" type="button" data-edit-cashier="${id}" aria-label="修改 ${name}">${rawHtml(icon('pen', 'small'))}修改</button>
    </div>
    <div data-cashier-day="${id}"></div>
  </li>`;
}

function stateOf({ disabled, has_password, at_work }: Pick<CashierRecord, 'disabled' | 'has_password' | 'at_work'>) {
  if (at_work) return html`<span class="state ok">${rawHtml(icon('check', 'small'))}已开班</span>`;
  if (disabled) return html`<span class="state plain">${rawHtml(icon('close', 'small'))}已停用</span>`;
  return !has_password && html`<span class="state wait">${rawHtml(icon('warn', 'small'))}没有密码</span>`;
}

/** "前台电脑，98 号台，30/12 21:05 开班" */
export function placeOf({ device_name, register_code, opened_at }: NonNullable<CashierRecord['at_work']>): string {
  return `${device_name}，${register_code} 号台，${dayAndTimeOf(opened_at)} 开班`;
}
