/*
 * Proves that one press of the back key closes what was opened last and shows the place before it.
 * A table describes each case as data: the way to a page, the keys to press, what must open and
 * what must be there afterwards. One test signs in once and runs the cases in sequence on the same
 * page, so each must leave the bars free for the next.
 */
import type { Locator, Page } from '@playwright/test';
import { expect, openSignedIn, phone, test } from './shop';

// The tests use tap, which throws on a page without touch support.
test.use({ viewport: phone, hasTouch: true, contextOptions: { reducedMotion: 'reduce' } });
test.slow();

/**
 * Calls the page's own back handler and returns its answer. Where the handler is missing the
 * result is undefined, which fails the comparison with true.
 */
const consumeBack = (page: Page) => page.evaluate(() => window.VarnoNativeBack?.consume());
/**
 * Narrow and wide layouts may both be in the page, so only visible matches count, and the first is
 * taken.
 */
const seen = (page: Page, selector: string): Locator => page.locator(selector).filter({ visible: true }).first();

/**
 * One case of the table. The selectors may match several elements, because each goes through seen.
 */
interface Step {
  readonly what: string;
  /** Keys of the bars that lead to the page. */
  readonly page: readonly string[];
  /** Pressed one after the other; the last one opens what the back key closes. */
  readonly press: readonly string[];
  /**
   * Must be visible after the last press and hidden after one step back. A list with a comma
   * accepts any of its selectors.
   */
  readonly opened: string;
  /** Where the user was before. */
  readonly before: string;
}

/**
 * Opens the first product found. Three cases start with it, and going back from them must lead to
 * the product's editor, not to the list.
 */
const product = ['#marketSearchBody [data-market-row]'];
/**
 * Each case begins at the bars and so doesn't rely on the page where the one before it ended.
 */
const steps: readonly Step[] = [
  {
    what: 'a receipt',
    page: ['sales', 'documents'],
    press: ['[data-sales-range="7"]', '.sales-document-row'],
    opened: '#salesSelectedDocumentTitle',
    before: '.sales-document-row',
  },
  {
    what: "somebody's wage",
    page: ['team', 'payroll'],
    press: ['[data-payroll-employee]'],
    opened: '#payrollWorkspace',
    before: '#payrollEmployees [data-payroll-employee]',
  },
  {
    what: 'the form for a new device',
    page: ['team', 'staff'],
    press: ['#storeDeviceAddCard > summary', '[data-device-role]'],
    opened: '#storeDeviceAddCard form, #storeDeviceAddCard input',
    before: '[data-device-role]',
  },
  {
    what: 'the settings of a printer',
    page: ['labels'],
    press: ['#labelTabPrinters', '#lpPrinters li button:text-is("连接")', '#lpDeviceConfigure'],
    opened: '#lpDeviceDetails',
    before: '#lpPrinterHome',
  },
  {
    what: 'the choice of offers for a product',
    page: ['priceSearch'],
    press: [...product, '#posProductPromotionCreate'],
    opened: 'dialog.promo-types',
    before: '#posProductEditor',
  },
  {
    what: 'the dollar rate beside a price',
    page: ['priceSearch'],
    press: [...product, '#togglePosSecondRetail'],
    opened: '#posEditorSecondRetail',
    before: '#posProductEditor',
  },
  {
    what: "other shops' prices",
    page: ['priceSearch'],
    press: [...product, '#togglePosReference'],
    opened: '#posEditorReferenceField',
    before: '#posProductEditor',
  },
  {
    what: 'the form for a new category',
    page: ['management', 'catalog'],
    press: ['#catalogCategoryCreateToggle'],
    opened: '#catalogCategoryCreate form, #catalogCategoryCreate input',
    before: '.category-block',
  },
  {
    what: "a category's fields",
    page: ['management', 'catalog'],
    press: ['.category-edit'],
    opened: '.category-block form, .category-block input',
    before: '.category-block',
  },
  {
    what: 'the tasks of the calendar',
    page: ['tools', 'calendar'],
    press: ['#openCalendarTasks'],
    opened: '#calendarTaskDialog',
    before: '#openCalendarTasks',
  },
  {
    what: 'the settings of weighed trays',
    page: ['tools', 'scaleTracking'],
    press: ['#scaleOpenSettings'],
    opened: '#scaleSettings form, #scaleSettings input',
    before: '#scaleOpenSettings',
  },
  {
    what: 'the filters of weighed trays',
    page: ['tools', 'scaleTracking'],
    press: ['#scaleMoreFilters'],
    opened: '#scaleFilters.open',
    before: '#scaleMoreFilters',
  },
  {
    what: 'the form for a warning',
    page: ['tools', 'productRisk'],
    press: ['[data-risk-view="submit"]'],
    opened: '#productRiskForm',
    before: '#productRiskSearchForm',
  },
  {
    what: 'a card of the settings',
    page: ['management', 'profile'],
    press: ['.account-security-details > summary'],
    opened: '.account-security-details input',
    before: '.account-security-details > summary',
  },
  {
    what: 'the database settings, reached by the sign in the header',
    page: ['sales', 'documents'],
    press: ['#posSyncButton'],
    opened: '#storeHostCard',
    before: '#salesDocuments',
  },
  {
    what: 'the devices, reached from the database settings',
    page: ['management', 'system'],
    press: ['button:text-is("让别的设备使用")'],
    opened: '#storeDeviceListCard',
    before: '#storeHostCard',
  },
];

async function openPage(page: Page, [tab, target]: readonly string[]): Promise<void> {
  // For sales and documents this taps [data-tab="sales"] and then [data-sales-tab="documents"]. A
  // case with a single key, such as labels, stops after the first tap.
  await seen(page, `nav.tabs [data-tab="${tab}"]`).tap();
  if (target) await seen(page, `nav.subtabs [data-${tab}-tab="${target}"]`).tap();
}

test('the back key leads one step back, wherever the user is', async ({ page, phoneShop }) => {
  await openSignedIn(page, phoneShop);
  await expect(page.locator('#clientSurfaceBadgeConnection')).toHaveText(/已连接/);
  await page.addLocatorHandler(page.locator('#confirmCalendarReminder'), (key) => key.click());
  for (const { what, page: keys, press, opened, before } of steps) {
    await test.step(what, async () => {
      await openPage(page, keys);
      // Each tap waits for its element, so a key may appear only as the result of the one before.
      for (const key of press) await seen(page, key).tap();
      await expect(seen(page, opened), what).toBeVisible();
      // True means that the page dealt with the key itself. The two checks below prove that it
      // closed the right thing and went no further.
      expect(await consumeBack(page)).toBe(true);
      await expect(seen(page, opened), what).toBeHidden();
      await expect(seen(page, before), what).toBeVisible();
      // A case may end with a dialog still open, such as one that was beneath the closed part. It
      // would cover the bars that the next case taps.
      while (await page.locator('dialog[open]').count()) await consumeBack(page);
    });
  }
});
