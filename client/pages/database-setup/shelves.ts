import { page } from './page';

const drawnGoods = '.shop-front .art > g > g';

/** The drawn shop stands empty until its database is there, and fills as the work goes on. */
export function stockShelves(share: number): void {
  for (const shop of document.querySelectorAll('.shop-front .art')) {
    const goods = shop.querySelectorAll(drawnGoods);
    const stocked = Math.round(goods.length * share);
    goods.forEach((item, index) => {
      item.classList.toggle('stocked', index < stocked);
    });
    shop.classList.toggle('open', share >= 1);
  }
}

/** A computer that has its shop already shows it full. */
export function showPresentShop(): void {
  stockShelves(page.status?.backup_available ? 1 : 0);
}
