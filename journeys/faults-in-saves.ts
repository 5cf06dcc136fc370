/*
 * Launches one shop, puts a clerk at each ordered device, and lets them all change its products at
 * the same time while faults are drawn from a seed. Devices are made ready one after another, from
 * context and page to sign-in and clerk, and only then does the work begin. The clerks share one
 * ledger, where saves are entered, and one manager who saves without a page. Once enough is saved
 * or complained of, the ledger is compared with the database while the shop still runs.
 */
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { type Browser, type BrowserContext, expect, type Page } from '@playwright/test';
import { Chance } from '../client/core/chance-under-test';
import { editorPaths, type PosProduct } from '../contract/editor';
import { type Answer, Visitor } from '../server/shop-under-test';
import { type FaultName, isForPhones } from './faults';
import { StoreComputer } from './faults-at-work';
import { CellarClerk } from './faults-cellar';
import { type Clerk, patienceMs } from './faults-clerk';
import { ComputerClerk } from './faults-computer';
import { HandheldClerk, makeHandheld } from './faults-handheld';
import { Ledger, type Save } from './faults-ledger';
import { PhoneClerk, type PhonePlace } from './faults-phone';
import { joinSecondShop } from './other-shop';
import { PoweredDevice } from './power-cut';
import { desktop, phone, signIn } from './shop';
import { clientDir, freePort, launchShop, password, type ShopProcess } from './shop-process';

export interface SavesOrder {
  seed: number;
  /**
   * A goal, not an exact count: the manager's saves count too, and whoever is at work when it is
   * reached finishes first.
   */
  saves: number;
  /** One person works at each. */
  pages: readonly DeviceName[];
  faults: readonly FaultName[];
}

/** The cellar has a phone too, and no network; the handheld prints a label with each save. */
export type DeviceName = 'browser' | 'windows' | 'android' | 'handheld' | 'cellar';

export interface SavesOutcome {
  saves: readonly Save[];
  powerCuts: number;
  /** Everything that must never happen. */
  wrong: string[];
}

const mostComplaints = 3;

/** Several people change the products of one shop, each at a page of his own, whatever goes wrong. */
export async function saveUnderFaults(browser: Browser, order: SavesOrder): Promise<SavesOutcome> {
  const shop = await launchShop({ env: { TEST_CONTROLS: '1', HOST_PORT: String(await freePort()) } });
  const devices: PoweredDevice[] = [];
  try {
    const computer = new StoreComputer(shop);
    // Must be opened before anybody saves: it takes the products as they are now for the state
    // before, and later asks only for changes since this moment.
    const ledger = new Ledger(shop.dataDir);
    const chance = new Chance(order.seed);
    // Each clerk gets the same list, so they can meet at one product: three pages share up to
    // twelve barcodes.
    const shared = {
      ...{ computer, ledger },
      barcodes: ledger.barcodes(order.pages.length * 4),
      somebodyElse: await manager(computer, ledger),
    };
    if (order.pages.some(isPhoneInShop)) await joinSecondShop(shop);
    const clerks: Clerk[] = [];
    for (const [place, device] of order.pages.entries()) {
      const shownIn: ShopProcess = isPhone(device) ? { ...shop, host: 'android' } : shop;
      const faults = order.faults.filter((name) => mayHappenAt(device, name));
      const powered = faults.includes('phone off') ? new PoweredDevice(shownIn, (phone) => dress(phone, device)) : null;
      // Noted before it is first switched on, so that it is discarded even if that fails.
      if (powered) devices.push(powered);
      // A power cut replaces the page in here, so whoever keeps it in a variable of his own is
      // left with the old one.
      const own: PhonePlace = {
        ...{ ...shared, faults, name: `${device} ${place}`, chance: chance.branch() },
        page: await openPage(powered ? await powered.switchOn() : await openDevice(browser, device)),
        signIn: (username) => expect(() => signIn(own.page, shownIn, username)).toPass(),
        // Brings a new page but doesn't sign in; the phone clerk does that himself afterwards.
        cutPower: async () => {
          await powered?.cutPower();
          if (powered) own.page = await openPage(await powered.switchOn());
        },
      };
      await own.signIn();
      const clerk = clerkAt(device, own);
      await clerk.openPage();
      clerks.push(clerk);
    }
    const goesOn = (): boolean => ledger.saves.length < order.saves && ledger.complaints.length < mostComplaints;
    await Promise.all(
      clerks.map(async (clerk) => {
        while (goesOn()) await clerk.work();
      }),
    );
    return { saves: ledger.saves, powerCuts: computer.cuts, wrong: ledger.faults() };
  } finally {
    for (const device of devices) await device.discard();
    await shop.stop();
  }
}

function clerkAt(device: DeviceName, place: PhonePlace): Clerk {
  if (device === 'cellar') return new CellarClerk(place);
  if (device === 'handheld') return new HandheldClerk(place);
  return device === 'android' ? new PhoneClerk(place) : new ComputerClerk(place);
}

const isPhoneInShop = (device: DeviceName): boolean => device === 'android' || device === 'handheld';
/**
 * The cellar counts as a phone for screen, touch and host script, but not for service workers or
 * power cuts.
 */
const isPhone = (device: DeviceName): boolean => isPhoneInShop(device) || device === 'cellar';

/** The cellar's page isn't kept by a browser that starts without a line. */
const mayHappenAt = (device: DeviceName, name: FaultName): boolean =>
  name === 'phone off' ? isPhoneInShop(device) : isPhone(device) || !isForPhones(name);

async function openDevice(browser: Browser, name: DeviceName): Promise<BrowserContext> {
  const device = await browser.newContext({
    viewport: isPhone(name) ? phone : desktop,
    hasTouch: isPhone(name),
    locale: 'zh-CN',
    // The phone app has its pages with it.
    serviceWorkers: isPhoneInShop(name) ? 'allow' : 'block',
  });
  // Init scripts reach only pages opened later, so this comes before openPage.
  await dress(device, name);
  return device;
}

/** With the program that shows the pages. */
async function dress(device: BrowserContext, name: DeviceName): Promise<void> {
  if (name === 'handheld') await makeHandheld(device);
  if (name !== 'browser')
    await device.addInitScript({ path: join(clientDir(), 'hosts', `${isPhone(name) ? 'android' : name}.js`) });
}

async function openPage(device: BrowserContext): Promise<Page> {
  const page = await device.newPage();
  page.setDefaultTimeout(patienceMs);
  // Whoever reloads a page with unsaved products is asked first; the question may go with the page.
  page.on('dialog', (dialog) => dialog.accept().catch(() => {}));
  return page;
}

/** Works without a page, and sends everything again until it is answered. */
async function manager(computer: StoreComputer, ledger: Ledger): Promise<(barcode: string) => Promise<void>> {
  const visitor = new Visitor(computer.shop.url);
  await visitor.signIn('LINMEI', 'manager', password);
  return async (barcode) => {
    // Entered before it is sent, for the ledger gives out the price by which this save is found
    // again in the price history.
    const save = ledger.enter({ by: 'LINMEI', barcode, delta: 0, hasNet: false, openedAt: Date.now() });
    const path = editorPaths.product + barcode;
    const seen = await answered(() => visitor.get<PosProduct>(path));
    // These stay the same however often they are sent: a save at 100000 has the id manager-100000
    // on every try.
    const fields = { name: save.name, retail_price: save.price, request_id: `manager-${save.price}` };
    const { status } = await answered(() =>
      save.isNew
        ? visitor.post(editorPaths.products, { ...fields, barcode, unit_code: 'u', specification: 1 })
        : visitor.send('PATCH', path, { ...fields, expected_updated_at: seen.body.updated_at }),
    );
    // Changes the ledger's own entry. For a product that was there before, the ledger accepts a
    // refusal only if some price was stored between openedAt and toldAt.
    Object.assign(save, { told: status === 200 ? 'saved' : 'refused', toldAt: Date.now() });
  };
}

async function answered<Body>(ask: () => Promise<Answer<Body>>): Promise<Answer<Body>> {
  // A thrown error or a 5xx is asked again, while a 4xx is an answer, which the manager notes as
  // refused. 600 tries with pauses of 100 ms take at least a minute.
  for (let tries = 0; tries < 600; tries += 1) {
    const answer = await ask().catch(() => undefined);
    if (answer && answer.status < 500) return answer;
    await wait(100);
  }
  throw new Error('Nobody answers.');
}
