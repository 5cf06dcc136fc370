/*
 * Plays a cashier who sells random orders in a browser while drawn faults hit the device, the line
 * or the shop's computer. An order goes on the screen once and is then paid again and again, under
 * a new fault each time, until no line of it is open. After each try the till's messages are held
 * against the receipts it has kept, so a sale that is lost, doubled or wrongly announced comes
 * out. Cash is followed in a drawer beside the till, and the end of a shift compares the two.
 * `start` must come before `work` and `finish`, which turn errors into complaints instead of
 * throwing them.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { BrowserContext, Locator, Page } from '@playwright/test';
import type { Chance } from '../client/core/chance-under-test';
import { type CheckoutCatalogProduct, checkoutPaths } from '../contract/checkout';
import type { Cents } from '../contract/values';
import type { RequestsHit } from '../server/test-controls';
import { drawFault, type Fault, type FaultName } from './faults';
import { pressUnder, type StoreComputer } from './faults-at-work';
import { expect, patienceMs } from './faults-clerk';
import { setDeviceFault } from './faults-device';
import { Drawer } from './faults-drawer';
import { keptSales, untilPaymentEnds } from './faults-inside-till';
import { isShiftKnown, signInWheneverAsked } from './faults-restored';
import { centsIn, lines, money, proveWho, till } from './till';

/** One order, found again by the price of the article without a barcode that is in it and in no other. */
export interface TillSale {
  till: string;
  /**
   * In cents, like `total`. This is the key by which the kept sale is found again, so no two
   * orders in `sales` may share it.
   */
  price: Cents;
  total: Cents;
  isCash: boolean;
  barcode: string;
  /**
   * One name for each try, put in before the payment. Its length is therefore also the number of
   * tries so far.
   */
  faults: FaultName[];
  /** What the till said whenever it hadn't taken the money. */
  reasons: string[];
}

export interface TillPlace {
  name: string;
  cashier: string;
  device: BrowserContext;
  /** A browser checks the cashier's password by itself. */
  signsInOffline: boolean;
  computer: StoreComputer;
  chance: Chance;
  products: readonly CheckoutCatalogProduct[];
  faults: readonly FaultName[];
  /** Copies of the shop's data are put back meanwhile. */
  hasNights: boolean;
  /**
   * The cashier appends to this list and to `complaints`. The length of `sales` sets the next
   * price, so nothing may be taken out of it during a run.
   */
  sales: TillSale[];
  complaints: string[];
}

/** The computer may be off, and the line down. */
const longestBreakMs = 90_000;

/** After so many nothing goes wrong with a sale any more. Others may still cut the power. */
const mostFaults = 3;
/**
 * Three tries with drawn faults and nine with nothing drawn; an order still open after those
 * counts as a failure.
 */
const mostTries = 12;

const payment = (page: Page): Locator => page.locator('#outagePaymentDialog');
const confirm = (page: Page): Locator => page.locator('#confirmOutagePayment');

/** Sells one order after the other, and compares what the till tells him with what it has kept. */
export class TillCashier {
  #page: Page | undefined;
  readonly #drawer: Drawer;

  constructor(private readonly place: TillPlace) {
    // A multiple of 100,000 cents, so the float divides into whole notes of a thousand.
    this.#drawer = new Drawer(100_000 * place.chance.whole(0, 9));
  }

  get page(): Page {
    if (!this.#page) throw new Error('The till is not open.');
    return this.#page;
  }

  async openWindow(): Promise<Page> {
    const page = await this.place.device.newPage();
    page.setDefaultTimeout(patienceMs);
    // Once a page has a listener for dialogs, Playwright leaves them to it, and an unanswered one
    // would block the page. Accepting fails when the page has gone meanwhile, which doesn't matter
    // here.
    page.on('dialog', (dialog) => dialog.accept().catch(() => {}));
    // Bound to this window and not to `this.page`, because a second window may ask for the cashier
    // as well.
    if (this.place.hasNights) await signInWheneverAsked(page, () => this.#proveWho(page));
    return page;
  }

  async start(): Promise<void> {
    // Set before the till is opened, so that the steps after it, and the picture of a failure,
    // find a page.
    this.#page = await this.openWindow();
    await this.#open(this.page);
  }

  /** Whoever is in the shift goes on with it. */
  async #open(page: Page): Promise<void> {
    // Makes the call harmless on a till that is already open, which is why `#settle` and `#reload`
    // can call it without asking.
    if (await till(page).isVisible()) return;
    // Loading and signing in are repeated together: if the computer goes off between the two,
    // signing in alone could not go on.
    await expect(async () => {
      await page.goto(`${this.place.computer.shop.url}/app`);
      await this.#signIn(page);
    }).toPass({ timeout: 2 * longestBreakMs });
  }

  async #signIn(page: Page): Promise<void> {
    await page.locator('.tab[data-tab="outage"]').first().click();
    await expect(page.getByRole('button', { name: /^验证并/ })).toBeEnabled({ timeout: 30_000 });
    await this.#proveWho(page);
    await expect(till(page)).toBeVisible();
  }

  #proveWho(page: Page): Promise<void> {
    return proveWho(page, this.place.cashier, this.#drawer.float / 100);
  }

  async work(): Promise<void> {
    await this.#noteFailure(async () => {
      await this.#sell();
      // A failed sale throws before this line, so the shift isn't closed right after one.
      if (!this.place.chance.happens(40)) return;
      await this.#closeShift();
      await this.#reopen();
    });
  }

  finish(): Promise<void> {
    return this.#noteFailure(() => this.#closeShift());
  }

  /**
   * Keeps one failure from ending the run: it becomes a complaint with a picture and this till's
   * latest order.
   */
  async #noteFailure(work: () => Promise<void>): Promise<void> {
    try {
      await work();
    } catch (error) {
      const { name, sales, complaints, device } = this.place;
      const picture = `test-results/faults/till-${complaints.length}.png`;
      await this.page.screenshot({ path: picture }).catch(() => {});
      complaints.push(`${name}, ${picture}: ${error}\n${JSON.stringify(sales.findLast(({ till }) => till === name))}`);
      // The failure may have come while the line was cut on purpose. Without this the next order
      // would begin offline.
      await device.setOffline(false);
    }
  }

  async #sell(): Promise<void> {
    const sale = this.#nextSale();
    await this.#add(sale);
    // The open lines decide, not the outcome of the click: a payment may have gone through
    // although its answer was lost.
    while ((await lines(this.page).count()) > 0) {
      if (sale.faults.length === mostTries) throw new Error('It can not be sold.');
      const { name, fault } = drawFault(
        this.place.chance,
        sale.faults.length < mostFaults ? this.place.faults : ['nothing'],
      );
      sale.faults.push(name);
      await this.#payUnder(fault, sale);
      await this.#compare(sale);
    }
    // Reached once per order, however many tries it took. A total of 102,299 cents puts in 200,000
    // and takes out 97,701.
    if (sale.isCash) this.#drawer.put(handedOver(sale), handedOver(sale) - sale.total);
  }

  #nextSale(): TillSale {
    const { name, sales, chance, products } = this.place;
    // The fourth order gets 100,000 + 300 = 100,300 cents. Steps of 100 keep the price a whole
    // number of pesos, so it can be typed without decimals.
    const price = 100_000 + 100 * sales.length;
    const product = chance.happens(2) ? chance.oneOf(products) : undefined;
    // The catalog's price is rounded after the multiplication, since 19.99 * 100 gives slightly
    // less than 1999 in floating point.
    const sale: TillSale = {
      ...{ till: name, price, barcode: product?.barcode ?? '' },
      total: price + Math.round((product?.retail_price ?? 0) * 100),
      isCash: !chance.happens(4),
      ...{ faults: [], reasons: [] },
    };
    // Listed before it is sold, so that a failure can name it and the next order gets another
    // price.
    sales.push(sale);
    return sale;
  }

  async #add({ price, barcode }: TillSale): Promise<void> {
    const entry = till(this.page).locator('#outageBarcodeInput');
    await entry.fill(String(price / 100));
    await till(this.page).getByRole('button', { name: '无条码商品', exact: true }).click();
    // The same field takes the barcode next, so the first article must have left it and be on the
    // order.
    await expect(lines(this.page)).toHaveCount(1);
    if (!barcode) return;
    await entry.fill(barcode);
    await entry.press('Enter');
    await expect(lines(this.page)).toHaveCount(2);
  }

  async #payUnder(fault: Fault, sale: TillSale): Promise<void> {
    const { device, computer } = this.place;
    // Looks up `this.page` when it is called, so it presses in the new page if the window was
    // reopened before.
    const press = (times = 1): Promise<void> => this.#pay(this.page, sale, times);
    if (fault.kind === 'device full') {
      await setDeviceFault(this.page, 'full', 1);
      await press();
      await this.#settle(this.page);
      // Compared while the device is still full; `#sell` compares once more after there is room
      // again.
      await this.#compare(sale);
      await setDeviceFault(this.page, 'full', '');
    } else if (fault.kind === 'clock jumps') {
      // The payment is typed by the right clock, so that the jump falls between typing and
      // confirming.
      await this.#typePayment(this.page, sale);
      await setDeviceFault(this.page, 'minutes ahead', fault.minutes);
      await confirm(this.page).click();
      await this.#settle(this.page);
      await this.#compare(sale);
      await setDeviceFault(this.page, 'minutes ahead', '');
    } else if (fault.kind === 'line comes and goes') {
      if (fault.sinceStart && this.place.signsInOffline) await this.#reopenWithoutLine();
      // After a reload the order must be back on the screen before it can be paid.
      await expect(lines(this.page)).toHaveCount(sale.barcode ? 2 : 1);
      await Promise.all([press(), this.#breakLine(fault.turnsMs)]);
    } else if (fault.kind === 'authorization renewed') {
      // Fires the browser's `online` event in the page without touching the line, while the
      // payment may be running.
      const renewed = wait(fault.afterMs).then(() =>
        this.page.evaluate(() => window.dispatchEvent(new Event('online'))),
      );
      await Promise.all([press(), renewed]);
    } else if (fault.kind === 'two windows') await this.#payTwice(sale);
    else if (fault.kind === 'window closed') {
      await press();
      await wait(fault.afterMs);
      await this.#reopen();
    } else {
      await pressUnder(fault, {
        device,
        computer,
        requests: this.#requests(),
        press,
        reload: () => this.#reload(),
        // Nobody else changes an order that lies on this till, so there is nothing to do.
        somebodyElse: async () => {},
      });
    }
    await this.#settle(this.page);
  }

  #requests(): RequestsHit {
    // The first pattern ends at the path itself, so creating a receipt and posting it are hit
    // separately. The last one is open at its end and also matches longer addresses.
    return this.place.chance.oneOf([
      { path: `^${checkoutPaths.receipts}$`, method: 'POST' },
      { path: `^${checkoutPaths.receipts}/.*/post$`, method: 'POST' },
      { path: `^${checkoutPaths.receipts}$`, method: 'GET' },
      { path: `^(${checkoutPaths.paymentPolicy}|${checkoutPaths.shiftStatus})`, method: 'GET' },
    ]);
  }

  async #breakLine(turnsMs: readonly number[]): Promise<void> {
    for (const [turn, ms] of turnsMs.entries()) {
      // Even turns are without a line: [300, 2000] means 300 ms offline, then 2000 ms online.
      await this.place.device.setOffline(turn % 2 === 0);
      await wait(ms);
    }
    await this.place.device.setOffline(false);
  }

  /** A device that hasn't been told yet who may sign in there opens as ever. */
  async #reopenWithoutLine(): Promise<void> {
    const { device } = this.place;
    // Stays offline when signing in succeeds, so the sale begins without a line; `#breakLine`
    // brings it back at its end.
    await device.setOffline(true);
    try {
      await this.page.reload();
      await this.#signIn(this.page);
    } catch {
      await device.setOffline(false);
      await this.#open(this.page);
    }
  }

  async #reload(): Promise<void> {
    // A reload may fail while the shop is off. `#open` then loads the page itself until the till
    // appears.
    await this.page.reload({ timeout: 5000 }).catch(() => {});
    await this.#open(this.page);
  }

  async #reopen(): Promise<void> {
    // The new page belongs to the same browser context, so what the till has stored on the device
    // is still there.
    await this.page.close();
    await this.start();
  }

  async #payTwice(sale: TillSale): Promise<void> {
    const other = await this.openWindow();
    await this.#open(other);
    await expect(lines(other)).toHaveCount(sale.barcode ? 2 : 1);
    await this.#typePayment(other, sale);
    // Both windows are filled in before either is confirmed, so that the two clicks fall as close
    // together as possible.
    await this.#typePayment(this.page, sale);
    await Promise.all(
      [other, this.page].map((page) =>
        confirm(page)
          .click({ timeout: 3000 })
          .catch(() => {}),
      ),
    );
    await this.#settle(other);
    await this.#settle(this.page);
    // Both windows must agree whether the order is open. That it was kept once and not twice is
    // checked by `#compare` afterwards.
    await expect(lines(other)).toHaveCount(await lines(this.page).count());
    await other.close();
  }

  async #pay(page: Page, sale: TillSale, times: number): Promise<void> {
    await this.#typePayment(page, sale);
    // With `times` at 2 this is a double click, not two separate payments.
    await confirm(page).click({ clickCount: times });
  }

  /** The dialog may have stayed open since the last time. */
  async #typePayment(page: Page, sale: TillSale): Promise<void> {
    const cash = payment(page).locator('[data-payment-method="pesos"]');
    const transfer = payment(page).locator('[data-payment-method="transfer"]');
    const readAgain = payment(page).getByRole('button', { name: '重新读取付款设置' });
    await expect(async () => {
      if (!(await payment(page).isVisible())) await page.locator('#openOutagePayment').click({ timeout: 5000 });
      if (await readAgain.isVisible()) await readAgain.click({ timeout: 1000 });
      await expect(cash).toBeVisible({ timeout: 3000 });
    }).toPass({ timeout: longestBreakMs });
    // One field is filled and the other emptied, since an earlier try may have left an amount
    // there. For 102,299 cents it is "2000" in cash or "1022,99" by transfer.
    await cash.fill(sale.isCash ? String(handedOver(sale) / 100) : '');
    await transfer.fill(sale.isCash ? '' : typed(sale.total));
  }

  /** Until the till is ready for the next press. */
  async #settle(page: Page): Promise<void> {
    await this.#open(page);
    await untilPaymentEnds(page, longestBreakMs);
  }

  /** The order is on the screen for as long as it isn't sold, and whatever the till says fits. */
  async #compare(sale: TillSale): Promise<void> {
    const { page } = this;
    // Exactly two states pass: no receipt with lines open, or one receipt with none open. It is
    // tried repeatedly because the two are read one after the other and may change in between.
    await expect(async () => {
      const [kept, open] = [await this.#kept(sale), await lines(page).count()];
      expect(`${kept} kept, ${open ? 'still to be paid' : 'paid'}`).toBe(
        open ? '0 kept, still to be paid' : '1 kept, paid',
      );
    }).toPass({ timeout: patienceMs });
    const said = [page.locator('#outageCheckoutMessage'), page.locator('#outagePaymentMessage')];
    const [told = '', refused = ''] = await Promise.all(said.map((line) => line.innerText()));
    const isOpen = (await lines(page).count()) > 0;
    if (isOpen) sale.reasons.push(`${sale.faults.at(-1)}: ${refused || told}`);
    // "已收款" says that the money was taken. It may stand beside an open order only if the payment
    // dialog gives a refusal.
    if (isOpen && told.includes('已收款') && !refused) throw new Error(`The till says of an unpaid order: ${told}`);
    if (!isOpen && /没有收款|保存失败/.test(told)) throw new Error(`The till says of a sale: ${told}`);
    // A transfer hands over the exact total, so its change is 0.
    const change = money((handedOver(sale) - sale.total) / 100);
    if (told.includes('已收款') && !told.includes(`找零 ${change}`))
      throw new Error(`With a change of ${change} the till says: ${told}`);
  }

  async #kept({ price }: TillSale): Promise<number> {
    const sales = await keptSales(this.page);
    // Counts sales, not lines, so a sale kept twice gives 2. Comparing with `===` works because
    // the price is in whole pesos.
    return sales.filter((lines) => lines.some((line) => !line.barcode && Number(line.unit_price) * 100 === price))
      .length;
  }

  async #closeShift(): Promise<void> {
    const { page } = this;
    await page.locator('#openOutageSettings').click();
    await page.getByText('班次与交班', { exact: true }).click();
    // While copies are put back the till may know of none: what it has taken stays in the drawer until the next one ends.
    if (this.place.hasNights && !(await isShiftKnown(page))) return;
    const proposed = page.locator('#outageShiftCloseForm [name="counted_cash"]');
    await expect
      .poll(async () => this.#complaintAbout(centsIn(await proposed.inputValue())), {
        message: 'The till proposes what lies in the drawer.',
        timeout: longestBreakMs,
      })
      .toBe('');
    const difference = await this.#countCash().catch((error: unknown) => {
      // The shop is closed half the time: nobody can say whether it has heard of it.
      if (!this.place.hasNights) throw error;
    });
    // Counted less the surplus is what the till expected: 500,000 counted and 1,000 too much make
    // 499,000, and that is a complaint.
    const complaint = difference === undefined ? '' : this.#complaintAbout(this.#drawer.counted - difference);
    if (complaint) throw new Error(`After the count: ${complaint}`);
    // After a complaint this isn't reached, and the drawer keeps its cash.
    this.#drawer.empty();
  }

  #complaintAbout(expected: Cents): string {
    const { counted } = this.#drawer;
    // Where copies are put back, the cash of a sale counts in the shift that is open when the shop hears of it again.
    if (this.place.hasNights || expected === counted) return '';
    return `the till expects ${expected}, and ${counted} lie in the drawer`;
  }

  /** Answers by how much there was too much; nothing when the shop's answer got lost. */
  async #countCash(): Promise<Cents | undefined> {
    const { page } = this;
    const form = page.locator('#outageShiftCloseForm');
    const ended = page.locator('#outageShiftOpenForm');
    const notYet = page.locator('#varnoActionCancel');
    // Each round looks at what is on the screen. If the shift has ended though its answer was
    // lost, the form is gone and the last check passes; after a cancel that check fails and the
    // count is entered again.
    await expect(async () => {
      if (await form.isVisible()) {
        await form.locator('[name="counted_cash"]').fill(typed(this.#drawer.counted), { timeout: 2000 });
        await form.getByRole('button').click({ timeout: 2000 });
        await expect(ended.or(notYet).filter({ visible: true })).toBeVisible();
        // Some sales are still on their way.
        if (await notYet.isVisible()) await notYet.click({ timeout: 2000 });
      }
      await expect(ended).toBeVisible({ timeout: 100 });
    }).toPass({ timeout: longestBreakMs });
    const said = /已交班，(?:现金相符|(少了|多了) (.*))。/.exec(await page.locator('#outageShiftMessage').innerText());
    if (!said) return undefined;
    const [, way, amount = ''] = said;
    // "少了" is too little and gives a negative amount, "多了" too much. Without either word the cash
    // matched, which is 0 and not `undefined`.
    return way ? (way === '少了' ? -1 : 1) * centsIn(amount) : 0;
  }
}

/** In notes of a thousand, or by a transfer of just as much. */
const handedOver = ({ isCash, total }: TillSale): Cents => (isCash ? Math.ceil(total / 100_000) * 100_000 : total);

/**
 * 102,299 becomes "1022,99": two decimals after a comma, and no separator for thousands.
 */
const typed = (amount: Cents): string => (amount / 100).toFixed(2).replace('.', ',');
