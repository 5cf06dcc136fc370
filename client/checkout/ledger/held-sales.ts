import { currentUser } from '../../core/rights/scoped-identity';
import { state } from '../../core/state';
import { isSameId } from '../../core/values/same-id';
import type { CheckoutReceipt } from '../services';
import { currentCheckoutScope } from '../session/scope';
import { formatMoney } from '../session/shown';
import { isFromEndedRight, isRightBack } from './ended-right';
import { unsentReceipts } from './native-ledger';
import { receiptTotalCents } from './receipt-rules';
import { isOfThisTill } from './sending';

/** Sales that stay on this device as things are. Their cash lies in the drawer, and nobody else can know of them. */

const toOwner = '请把单据交给店主核对';

/** What keeps them here, and what helps. */
const remedies = {
  /** Only he may send them, and only from here. */
  'another seller': (seller: string) => `请${seller}在这里登录一次`,
  /** She works here again under her name, and the server knows her as somebody new. */
  'new account': () => toOwner,
  /** He may not sell any more, and the shop refuses what he sold since. */
  'right ended': () => toOwner,
  /** Sold when this device was known under another key. */
  'another device': () => toOwner,
  /** The store's computer serves another shop by now. */
  'shop replaced': () => '门店电脑已换了商品数据库：导入原来商店的备份会自动补传，或请把单据交给店主核对',
} as const;

export interface HeldSales {
  reason: keyof typeof remedies;
  /** Sold by whoever is signed in now. */
  isOwn: boolean;
  seller: string;
  receipts: CheckoutReceipt[];
}

/** By this name others hear of his sales. */
export const sellerName = (): string => currentUser()?.display_name ?? '';
const unknownSeller = '原来的账号';

/** Those of the present shop, by seller and reason. */
export async function heldSales(): Promise<HeldSales[]> {
  const groups = new Map<string, HeldSales>();
  for (const receipt of await unsentReceipts()) {
    const reason = whyHeld(receipt);
    if (!reason) continue;
    const key = `${reason}:${receipt.account_key}`;
    const group = groups.get(key) ?? { reason, isOwn: isOwn(receipt), seller: unknownSeller, receipts: [] };
    group.receipts.push(receipt);
    // Earlier releases kept sales without it.
    if (receipt.seller_name) group.seller = receipt.seller_name;
    groups.set(key, group);
  }
  return [...groups.values()];
}

const isOwn = ({ account_key }: CheckoutReceipt): boolean => isSameId(account_key, currentCheckoutScope().account_key);

const isOfReplacedShop = ({ resource_id }: CheckoutReceipt): boolean =>
  state.databaseAccess?.resources.some(({ id, replaced }) => isSameId(id, resource_id) && Boolean(replaced)) === true;

/** Null for what is sent by itself. While it isn't known who stands here, nothing is held from him. */
function whyHeld(receipt: CheckoutReceipt): HeldSales['reason'] | null {
  const { account_key, resource_id, device_id } = currentCheckoutScope();
  const isOfThisShop = isSameId(receipt.resource_id, resource_id);
  if (account_key && isOwn(receipt) && isOfReplacedShop(receipt)) return 'shop replaced';
  if (!account_key || isOfThisTill(receipt) || !(isOwn(receipt) || isOfThisShop)) return null;
  if (receipt.seller_shut_out && !isRightBack(receipt)) return 'right ended';
  if (!isOwn(receipt))
    return receipt.seller_name && receipt.seller_name === sellerName() ? 'new account' : 'another seller';
  const isOfOtherDevice = device_id !== '' && !isSameId(receipt.device_id, device_id);
  return isOfThisShop && isOfOtherDevice && !isFromEndedRight(receipt) ? 'another device' : null;
}

/** No sign-in sends them: somebody has to enter them by hand. */
export const isForOwner = ({ reason }: HeldSales): boolean => reason !== 'another seller';

/** Nobody here sees more of another's sales. */
export function sumsOf({ seller, receipts }: HeldSales): string {
  const total = receipts.reduce((sum, receipt) => sum + receiptTotalCents(receipt), 0);
  return `${seller} ${receipts.length} 笔，共 ${formatMoney(total)}`;
}

/** Empty when there are none. */
export function heldSalesText(groups: readonly HeldSales[]): string {
  const parts = groups.map((group) => `${sumsOf(group)}，${remedies[group.reason](group.seller)}`);
  return parts.length > 0 ? `这台设备还有收银没有入账：${parts.join('；')}。` : '';
}
