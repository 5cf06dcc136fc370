/*
 * Takes one batch of two labels from the list to paper while answers of the shop get lost. The
 * printer is added by request instead of by clicks; important keys are then pressed with a fault
 * in place, so that the server acts and the page must find out for itself how far the batch has
 * come. What counts is the number of files in the shop's paper folder: 2 after the first printing,
 * 3 once one label is printed again.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { csrfCookie, headers } from '../contract/core';
import {
  labelPrintPath,
  type PrinterProfile,
  type PrintTarget,
  labelPrintPaths as paths,
} from '../contract/label-print';
import { testPaths } from '../server/test-controls';
import { orderFault } from './product-editor';
import { expect, openSignedIn, test } from './shop';
import type { ShopProcess } from './shop-process';

/** The demonstration printer with labels of 60 × 40 mm. */
async function addPrinter(page: Page, { url }: ShopProcess): Promise<void> {
  const at = `${url}${labelPrintPath}`;
  const { targets }: { targets: PrintTarget[] } = await (await page.request.get(at + paths.targets)).json();
  // Without any target the defaults keep this from throwing, and the profile goes out with an
  // empty device and queue name.
  const [{ id = '', queues = [] } = {}] = targets;
  const profile: Omit<PrinterProfile, 'version' | 'can_print' | 'blocked_reason'> = {
    ...{ id: 'shelf', target_kind: 'WINDOWS_QUEUE', target_device_id: id, queue_name: queues[0]?.name ?? '' },
    ...{ protocol: 'WINDOWS_GDI', bluetooth_address: '', fonts: { name: 9, price: 20, specification: 7 } },
    paper: {
      width_mm: 60,
      height_mm: 40,
      margin_mm: 1,
      dpi: 203,
      orientation: 'portrait',
      detection: 'gap',
      gap_mm: 2,
    },
  };
  // The request shares its cookies with the page, so the page must be signed in by now. The
  // cookie's value is URL-encoded and is decoded for the header.
  const csrf = (await page.context().cookies()).find(({ name }) => name === csrfCookie)?.value ?? '';
  const reply = await page.request.put(at + paths.profiles, {
    headers: { [headers.csrf]: decodeURIComponent(csrf) },
    data: { profile, expected_version: null },
  });
  expect(reply.ok(), await reply.text()).toBe(true);
}

/** What has come out of the demonstration printer. */
function labelsOnPaper({ dataDir }: ShopProcess): number {
  // Before the first label the folder may not exist yet: a failed read counts as 0.
  try {
    return readdirSync(join(dataDir, 'paper')).length;
  } catch {
    return 0;
  }
}

const openLabels = (page: Page) => page.locator('[data-tab="labels"]').click();
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).click();

/** The server does what the key asks for, and the page never hears of it. */
async function pressUnanswered(page: Page, shop: ShopProcess, name: string | RegExp, path: string): Promise<void> {
  // The path is a pattern, and its closing `$` keeps a fault on `jobs` from also catching
  // `jobs/…/dispatch`.
  const fault = { path: `${labelPrintPath}${path}$`, method: 'POST', kind: 'abort', hits: 'answer' } as const;
  await orderFault(page, shop, fault);
  await press(page, name);
  // The error must show before the fault is lifted, or the request could still get its answer.
  await expect(page.locator('#lpStatus')).toHaveClass(/error/);
  await page.request.delete(shop.url + testPaths.faults);
}

test('each label comes out once, though answers are lost, the page is reloaded and the shop loses its power', async ({
  page,
  ownShop,
}) => {
  await openSignedIn(page, ownShop);
  await addPrinter(page, ownShop);
  await page.reload();
  await openLabels(page);
  const waiting = page.locator('#labels [data-label-code]');
  for (const place of [0, 1]) await waiting.nth(place).check();

  await press(page, '预览价签');
  await pressUnanswered(page, ownShop, /^打印 2 件/, 'jobs');

  await page.reload();
  await openLabels(page);
  await press(page, '核对上次结果');
  await press(page, '预览未打印的价签');
  await pressUnanswered(page, ownShop, '继续打印这批', 'jobs/[^/]+/dispatch');
  await press(page, '刷新状态');
  await expect(page.getByRole('button', { name: '确认 2 件已出纸' })).toBeEnabled();
  expect(labelsOnPaper(ownShop)).toBe(2);

  // The paper folder is read again after the restart, so the 2 labels from before count in the
  // final 3.
  await ownShop.kill();
  await ownShop.startAgain();
  await page.reload();
  await openLabels(page);
  // One of them has a smudge: it is printed once more.
  await page
    .getByRole('checkbox', { name: /已出纸$/ })
    .first()
    .uncheck({ force: true });
  await pressUnanswered(page, ownShop, '确认 1 件已出纸', 'jobs/[^/]+/confirm-paper');
  // Pressed a second time on purpose: the first confirmation reached the server, and repeating it
  // must do no harm.
  await press(page, '确认 1 件已出纸');
  await pressUnanswered(page, ownShop, '补打没出纸的 1 件', 'jobs/[^/]+/reprint');
  await press(page, '核对上次结果');
  await press(page, '继续打印这批');
  await press(page, '确认 1 件已出纸');
  await press(page, '开始下一批');
  await expect(page.getByRole('button', { name: '预览价签' })).toBeVisible();
  // 2 from the batch and 1 reprinted. A reprint carried out twice would make it 4.
  expect(labelsOnPaper(ownShop)).toBe(3);
});
