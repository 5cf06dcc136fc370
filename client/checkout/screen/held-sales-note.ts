import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { showFailure } from '../../core/requests/show-failure';
import { state } from '../../core/state';
import { type HeldSales, heldSales, heldSalesText, isForOwner, sumsOf } from '../ledger/held-sales';
import { settleReceipt } from '../ledger/native-ledger';
import { finishedRuns } from '../ledger/sync';
import { currentCheckoutScope, hasAuthorizedDatabaseScope, tillKey } from '../session/scope';
import { writeOnce } from '../session/shown';

/** What this device holds is said at the till, at its sign-in, and on the page to whoever may not enter. */

const isDoorShut = (): boolean => $<HTMLButtonElement>('.tab[data-tab="outage"]')?.disabled === true;

/** Without a network only the refusal itself tells that he was shut out. */
const isShutOut = ({ reason, isOwn }: HeldSales): boolean => isOwn && reason === 'right ended';

const isManager = (): boolean => {
  const role = currentCheckoutScope().offline_lease?.staff_role;
  return role === 'owner' || role === 'manager';
};

let looks = 0;

export async function showHeldSales(): Promise<void> {
  looks += 1;
  const isLatest = holdCurrent(() => looks);
  const groups = await heldSales();
  if (!isLatest()) return;
  const text = heldSalesText(groups);
  for (const id of ['outageHeldSales', 'cashierEntryHeldSales']) writeOnce($(`#${id}`), text);
  writeOnce($('#checkoutShutNote'), isDoorShut() || groups.some(isShutOut) ? text : '');
  const key = $('#settleHeldSales');
  if (key) key.hidden = !(isManager() && groups.some(isForOwner));
}

let shownFor = '';

/** Nobody announces who stands here, and whether the till is open to him. */
export function followHeldSales(): void {
  const rights = state.databaseAccess?.grants?.map(({ grant_version }) => grant_version);
  const present = JSON.stringify([tillKey(), hasAuthorizedDatabaseScope(), isDoorShut(), finishedRuns(), rights]);
  if (present === shownFor) return;
  shownFor = present;
  showHeldSales().catch(() => {
    shownFor = '';
  });
}

/** Whoever gives the right back needn't enter anything by hand, and can't be helped like this once it is settled. */
function otherWay(checked: readonly HeldSales[]): string {
  const sellers = checked.filter(({ reason }) => reason === 'right ended').map(({ seller }) => seller);
  if (sellers.length === 0) return '';
  return `还没有补录的，可以先恢复${sellers.join('、')}的收银权限，再请本人在这里登录一次，会自动上传。`;
}

/** Else what nobody can send any more would be told for ever. */
async function settleHeldSales(): Promise<void> {
  const checked = (await heldSales()).filter(isForOwner);
  const isSettled = await window.LumatraDialog?.confirm({
    icon: '核',
    title: '这些收银已在店里补录？',
    message: `${checked.map(sumsOf).join('；')}。确认后不再上传，也不再提醒。${otherWay(checked)}`,
    confirmText: '已补录',
    focusCancel: true,
  });
  if (!isSettled) return;
  for (const { receipts } of checked) for (const receipt of receipts) await settleReceipt(receipt);
  await showHeldSales();
}

export function bindHeldSales(): void {
  $('#settleHeldSales')?.addEventListener('click', () => void settleHeldSales().catch(showFailure));
}
