/*
 * Reads who may work at the tills of the shop on screen and draws them as cards, with the phone's
 * copy standing in while the shop is slow or out of reach. loadList asks; then either showList
 * stores the reply in `shown`, or showFailure forgets what was there and falls back on the copy.
 * Other modules reach that state through presentList and findCashier, and it counts only while its
 * shop is still the one shown. The cards leave a place for each cashier's day, which
 * showDayRecords fills, so it has to run after the cards are drawn.
 */
import { type CashierList, type CashierRecord, cashierPaths, shortestCashierPassword } from '../../../contract/cashier';
import { holdCurrent, readFor } from '../../core/current';
import { $, html, type Markup, rawHtml, setHtml, setOptionalTextContent } from '../../core/dom';
import { errorMessage, errorStatus } from '../../core/requests/error';
import { services } from '../../core/services';
import { untilShopFound } from '../../core/sessions/finding-shop';
import type { RosterCopies, RosterKind } from '../../team/services';
import { blank } from '../../ui/look/blank';
import { icon } from '../../ui/look/icons';
import { dayAndTimeOf, loadDayRecords, showDayRecords } from '../days/records';
import { copiesReady, read, shownShop } from '../requests';

/** Who may work at the tills, for owner and managers. */

type SavedCashier = RosterCopies['cashiers']['items'][number];

/**
 * Null before the first reply, after a failure and whenever a copy is drawn, so nobody can be
 * edited from a copy.
 */
let shown: { list: CashierList; shop: string } | null = null;
/**
 * Raised by loadList and showList alike; a read that finds another number here than its own no
 * longer draws anything.
 */
let reading = 0;

/** Null once the page belongs to another account or shop. */
export const presentList = (): CashierList | null => (shown?.shop === shownShop() ? shown.list : null);

/**
 * The id comes from a data attribute, so it is compared as text: '7' finds cashier 7, while the
 * number 7 or undefined finds nobody.
 */
export const findCashier = (id: unknown): CashierRecord | undefined =>
  presentList()?.items.find((cashier) => String(cashier.id) === id);

/** Answers false when the shop didn't. Then it may be asked again, while what is known stays as it is. */
export async function loadList({ isRepeated = false } = {}): Promise<boolean> {
  // Raised before holdCurrent looks at it, so this read counts as the newest until another begins.
  reading += 1;
  const isNewest = holdCurrent(() => reading);
  // A repeated read leaves the copy or the failure standing, rather than flashing the waiting text
  // every ten seconds.
  if (!isRepeated) showWhatIsKnown();
  const [copies] = await Promise.all([copiesReady(), untilShopFound()]);
  // True here only means that this call needs no retry: the newer read answers for itself.
  if (!isNewest()) return true;
  const readList = (signal?: AbortSignal) => read<CashierList>(cashierPaths.cashiers, signal);
  // Draws once more, because the kept copies may have become ready, or another shop been found,
  // during the wait above.
  const ask = () => {
    if (!isRepeated) showWhatIsKnown();
    return copies?.cashiersRequest(readList) ?? readList();
  };
  let list: CashierList | null;
  try {
    list = await readFor(services.teamPanelScope, ask, isNewest);
  } catch (error) {
    // A 401 or 403 counts as an answer, so loadCashiers sets no timer after it. Any other failure
    // gives false and is tried again.
    showFailure(error);
    return [401, 403].includes(errorStatus(error));
  }
  if (!list) return true;
  showList(list);
  // Only after showList, since the records go into its cards. Not awaited, so the caller can go on
  // with the list.
  void readDayRecords();
  return true;
}

/** Whoever waits sees the list of a moment ago, or the one that the phone has kept. */
function showWhatIsKnown(): void {
  // showCopy draws as well as answers: the waiting text appears only when there is neither a
  // current list nor a copy.
  if (presentList() || showCopy()) return;
  showParts('none');
  setHtml($('#cashierList'), html`<p class="note">正在读取收银员…</p>`);
}

/**
 * Without a current list the day is still read, but no cashiers are passed on whose lines could be
 * kept.
 */
export const readDayRecords = (): Promise<void> => loadDayRecords(presentList()?.items ?? []);

/** A refusal takes away what was read under earlier rights; when the store can't be reached, the phone has its copy. */
function showFailure(error: unknown): void {
  // Cleared before showParts runs, which asks presentList whether a cashier may be added.
  shown = null;
  const retry = html`<button class="key" type="button" data-read-cashiers>重新读取</button>`;
  if (showCopy({ isAlone: true })) return;
  showParts('none');
  const isForbidden = errorStatus(error) === 403;
  const title = isForbidden ? '收银员由店主和店长管理' : '收银员没有读取成功';
  const key = isForbidden ? undefined : retry;
  setHtml($('#cashierList'), blank(isForbidden ? 'blank' : 'failed', title, errorMessage(error), key));
}

/** The shop couldn't be asked. */
export const showsCopyAlone = (): boolean => $('#reconnectCashiers')?.hidden === false;

/** Who works at the tills, as the phone remembers it; false when it doesn't. */
function showCopy({ isAlone = false } = {}): boolean {
  const copies = window.VarnoTeamBackup;
  const saved = copies?.cached('cashiers');
  if (!copies || !saved) return false;
  shown = null;
  // While a read is under way all parts stay in view, though #addCashier is disabled because
  // `shown` is null. Once it has failed, only parts with a copy of their own remain.
  showParts(isAlone ? 'copied' : 'all');
  const note = copies.copyNote('cashiers');
  const reason = services.canUseSelectedDatabaseRead() ? '门店还没有答复，会自动再读。' : '连不上门店。';
  // Has to follow showParts, which empties this note.
  setOptionalTextContent('cashierCopyNote', isAlone ? reason + note : `${note}正在读取最新的名单…`);
  setHtml($('#cashierList'), html`<ul class="cashier-cards">${saved.items.map(savedCard)}</ul>`);
  // Empty markup when the copy stands alone, so that a cashier without a kept line isn't said to
  // be loading. Undefined leaves the default waiting text.
  showDayRecords(isAlone ? html`` : undefined);
  return true;
}

const managerParts = ['#addCashier', '#cashierDay', '#cashFloatSettings', '#legacyPaymentSettings', '#cashierTillKeys'];
/**
 * The parts that can be filled from a copy, with the kind to look for. With 'copied' and a kept
 * 'payment', #legacyPaymentSettings stays while #cashFloatSettings is hidden.
 */
const copiedParts: Partial<Record<string, RosterKind>> = {
  '#legacyPaymentSettings': 'payment',
  '#cashierTillKeys': 'shortcuts',
};

function showParts(which: 'all' | 'copied' | 'none'): void {
  setOptionalTextContent('cashierCopyNote', '');
  const [reconnect, add] = [$('#reconnectCashiers'), $<HTMLButtonElement>('#addCashier')];
  if (reconnect) reconnect.hidden = which !== 'copied';
  if (add) add.disabled = !presentList();
  for (const id of managerParts) {
    const part = $(id);
    const kind = copiedParts[id];
    const isCopied = which === 'copied' && kind !== undefined && Boolean(window.VarnoTeamBackup?.cached(kind));
    if (part) part.hidden = which !== 'all' && !isCopied;
    // What it shows is another shop's by now; opened again, it is read again.
    if (part instanceof HTMLDetailsElement && part.hidden) part.open = false;
  }
}

/** What was asked for before knows nothing of a change that the shop has just answered. */
export function showList(list: CashierList): void {
  reading += 1;
  shown = { list, shop: shownShop() };
  showParts('all');
  const cards = html`${list.items.some(needsLongerPassword) && renewal}<ul class="cashier-cards">${list.items.map(card)}</ul>`;
  const none = blank('blank', '还没有收银员', '添加第一位，就可以开始收银。');
  setHtml($('#cashierList'), list.items.length ? cards : none);
  // The new cards have empty places; this fills them from what is already known of the day,
  // without another request.
  showDayRecords();
}

function card(cashier: CashierRecord): Markup {
  const { id, name, at_work } = cashier;
  const keys = html`${at_work && html`<button class="key" type="button" data-hand-over="${id}">代为交班</button>`}
      <button class="key" type="button" data-edit-cashier="${id}" aria-label="修改 ${name}">${rawHtml(icon('pen', 'small'))}修改</button>`;
  return cardOf(
    cashier,
    at_work && placeOf(at_work),
    html`${stateOf(cashier)}${needsLongerPassword(cashier) && shortMark}${keys}`,
  );
}

/**
 * Decides both the mark on the card and the note above the list, so the two agree. Disabled
 * cashiers don't count.
 */
const needsLongerPassword = ({ disabled, has_short_password }: CashierRecord): boolean =>
  has_short_password && !disabled;

const shortMark = html`<span class="state wait">${rawHtml(icon('warn', 'small'))}密码太短</span>`;
const renewal = html`<p class="note cashier-renewal">不到${shortestCashierPassword}位的密码容易被同事试出来。请点“修改”，换一个至少${shortestCashierPassword}位的；换之前，原来的还能用。</p>`;

const savedCard = (cashier: SavedCashier): Markup => cardOf(cashier, null, cashier.disabled && disabledMark);

function cardOf({ id, number, name, note, disabled }: SavedCashier, place: string | null, end: Markup | false): Markup {
  return html`<li class="card ${disabled && 'is-disabled'}">
    <div class="cashier-card-head">
      <span class="cashier-number">${number}</span>
      <div><b>${name}</b>${note && html`<small>${note}</small>`}${place && html`<small>${place}</small>`}</div>
      ${end}
    </div>
    <div data-cashier-day="${id}"></div>
  </li>`;
}

const disabledMark = html`<span class="state plain">${rawHtml(icon('close', 'small'))}已停用</span>`;

/**
 * Being at work comes first: a cashier disabled during a shift still shows as started, next to the
 * key for handing over.
 */
function stateOf({ disabled, has_password, at_work }: Pick<CashierRecord, 'disabled' | 'has_password' | 'at_work'>) {
  if (at_work) return html`<span class="state ok">${rawHtml(icon('check', 'small'))}已开班</span>`;
  if (disabled) return disabledMark;
  return !has_password && html`<span class="state wait">${rawHtml(icon('warn', 'small'))}没有密码</span>`;
}

/** "前台电脑，98 号台，30/12 21:05 开班" */
export function placeOf({ device_name, register_code, opened_at }: NonNullable<CashierRecord['at_work']>): string {
  return `${device_name}，${register_code} 号台，${dayAndTimeOf(opened_at)} 开班`;
}
