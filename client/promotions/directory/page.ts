import { provide, services } from '../../core/services';
import { everyMidnight } from '../../ui/dates/midnight';
import { followPage } from '../../ui/page-observer';
import { followPhoneLayout } from '../../ui/phone-layout';
import { isOfPresentShop, promotionAccess } from '../access';
import { phonePage } from '../kit/phone-page';
import { publishPromotionCatalog } from './catalogue';
import { bindList, renderPromotionList } from './list';
import { openPromotionEditor } from './opening';
import { forgetVerification, reading, startReading } from './reading';
import { bindTabs } from './tabs';
import { activeView, buildViews, isPageShown, promotionsPage, tabViews } from './views';

/** The page that lists the shop's promotions, a tab for each kind. */

async function showPromotionsPage(): Promise<void> {
  if (!isPageShown() || !activeView()) return;
  const isUnread = !reading.isKnown && !reading.isRunning && !promotionAccess.failure;
  if (!isOfPresentShop() || reading.isStale || isUnread) await services.loadPromotionDirectory();
  else renderPromotionList();
}

/** What was verified holds for one visit; the activities stay, to be shown at once the next time. */
function leavePage(page: HTMLElement): void {
  const { current } = phonePage;
  if (current?.returnHost === page) current.editor.close?.();
  for (const dialog of page.querySelectorAll<HTMLDialogElement>('dialog[open]')) dialog.close();
  forgetVerification();
  for (const { list, status, access } of tabViews()) {
    list.replaceChildren();
    status.textContent = '';
    access.box.hidden = true;
  }
}

/** Another shop or another account: its activities come by themselves. */
function followPlace(): void {
  if (isPageShown() && !isOfPresentShop()) void services.showPromotionsPage();
}

function followVisits(page: HTMLElement): void {
  let wasShown = isPageShown();
  followPage(
    (changes) => {
      if (changes.around('#clientSurfaceBadgeConnection').size) followPlace();
      if (isPageShown() === wasShown) return;
      wasShown = !wasShown;
      if (!wasShown) leavePage(page);
    },
    ['class'],
  );
}

function drawShown(): void {
  if (isPageShown() && reading.isKnown) renderPromotionList();
}

export function startPromotionsPage(): void {
  const page = promotionsPage();
  if (!page) return;
  buildViews();
  for (const view of tabViews()) bindList(view);
  bindTabs();
  startReading(() => {
    if (isPageShown()) renderPromotionList();
  });
  provide({ showPromotionsPage, openPromotionEditor });
  publishPromotionCatalog();
  followVisits(page);
  followPhoneLayout(drawShown);
  // A product has another price, and so have its offers.
  window.addEventListener('preview-product-updated', () => {
    if (isPageShown()) void services.loadPromotionDirectory({ force: true });
  });
  window.addEventListener('varno:catalog-connected', () => {
    if (isPageShown() && reading.isCutOff) void services.loadPromotionDirectory({ force: true });
  });
  // The days that are left are others then.
  everyMidnight(drawShown);
}
