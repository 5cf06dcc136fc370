/*
 * Makes one card for each entry of earlier_shops in the last status read; without a status or such
 * a list there are none. A press posts the shop's resource_id and hands the reply to
 * finishDatabaseSetup, which leaves the page.
 */
import type { EarlierShop, SetupFinish } from '../../../contract/store-host';
import { displayInquiryUpdateDate } from '../../ui/dates/shown-date';
import { count } from '../../ui/numbers/amounts';
import { actionButton, paragraph } from './actions';
import { finishDatabaseSetup } from './jobs';
import { page } from './page';
import { setupRequest } from './requests';

/** Shops whose data the computer still has, after it has lost whose they are. */
export const earlierShopCards = (): HTMLElement[] => (page.status?.earlier_shops ?? []).map(cardOf);

function cardOf({ resource_id, product_count, changed_at }: EarlierShop): HTMLElement {
  const card = document.createElement('div');
  card.className = 'card candidate';
  const name = document.createElement('b');
  name.textContent = '这台电脑上有以前的商店资料';
  // A refused request throws before finishDatabaseSetup is reached, so the page stays and
  // actionButton shows the reason.
  const take = async (): Promise<void> =>
    finishDatabaseSetup(await setupRequest<SetupFinish>('earlier-shop', { resource_id }));
  card.append(
    name,
    paragraph(`商品数量：${count(product_count)} · 最后修改：${displayInquiryUpdateDate(changed_at)}`),
    paragraph('接回后，商品、销售和收银员都和原来一样；其他账号要用原来的用户名重新注册，再由您开通权限。', 'note'),
    actionButton('接回这家商店', take, true),
  );
  return card;
}
