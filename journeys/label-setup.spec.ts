/*
 * Teaches a shop how its scale labels are built, from a drawn photo on a phone and from typed
 * digits in an office. The phone first gets two pictures that must be refused, then a good one.
 * Both pages have the setup open before either confirms, so the second confirmation meets a rule
 * that is already saved, and the settings read back must be those of the first.
 */
import { createCanvas } from '@napi-rs/canvas';
import type { Page } from '@playwright/test';
import { barsOf } from '../client/inquiry/barcode-decoder/drawn-codes-under-test.ts';
import { type ScaleTrackingSettings, scaleLabelPath, scaleLabelPaths } from '../contract/scale-labels';
import { desktop, expect, phone, signIn, test } from './shop';

/** Trays beside each other, as a phone takes them. */
function photoOf(...codes: string[]) {
  const canvas = createCanvas(3000, 1400);
  const pen = canvas.getContext('2d');
  pen.fillStyle = '#c8b8a8';
  pen.fillRect(0, 0, 3000, 1400);
  for (const [place, code] of codes.entries()) {
    // Labels are 1250 wide and start at 150 and 1600, so the second ends at 2850 of 3000. A third
    // would begin beyond the edge.
    const left = 150 + place * 1450;
    pen.fillStyle = '#fff';
    pen.fillRect(left, 400, 1250, 600);
    pen.fillStyle = '#111';
    // Each 1 is a bar of 10 pixels. The 95 modules of an EAN-13 take 950, which leaves 150 blank
    // on either side for the decoder.
    for (const { index } of barsOf.ean_13(code).matchAll(/1/g)) pen.fillRect(left + 150 + index * 10, 480, 10, 400);
  }
  return { name: 'etiqueta.jpg', mimeType: 'image/jpeg', buffer: canvas.toBuffer('image/jpeg') };
}

async function openSetup(page: Page): Promise<void> {
  await page.locator('[data-tab="tools"]').first().click();
  await page.locator('[data-tools-tab="scaleTracking"]').filter({ visible: true }).click();
  await page.getByRole('button', { name: '开始设置' }).click();
}

test('a photo of one label sets the shop up; who confirms another one at the same time is told that it was', async ({
  page,
  browser,
  ownShop,
}) => {
  await page.setViewportSize(phone);
  await signIn(page, ownShop, 'HONGYUN');
  await page.goto(`${ownShop.url}/app`);
  await openSetup(page);
  const setup = page.getByRole('dialog', { name: '先认识本店的标签' });
  const photo = setup.getByLabel('照片识别');
  await photo.setInputFiles(photoOf('2001234012508', '2004321008903'));
  await expect(setup).toContainText('请只拍一张清晰标签');
  // Name and type claim a JPEG, but the bytes are text: the refusal has to come from the content.
  await photo.setInputFiles({ name: 'foto.jpg', mimeType: 'image/jpeg', buffer: Buffer.from('lista de precios') });
  await expect(setup).toContainText('不是图片');
  // The digits 01250 before the check digit are the amount, hence $ 1.250 below.
  await photo.setInputFiles(photoOf('2001234012508'));
  await expect(setup).toContainText('$ 1.250');
  await setup.getByText('和标签上印的金额一样').click();

  // A page from the browser itself has its own cookies, so the second user doesn't replace the
  // first.
  const office = await browser.newPage({ viewport: desktop });
  await signIn(office, ownShop, 'HONGYUN', 'Oficina', 'office');
  await office.goto(`${ownShop.url}/app`);
  await openSetup(office);
  await expect(office.getByLabel('或输入条码下方的 13 位数字')).toBeFocused();
  // Keys go to whatever has the focus, which is why it is checked first. This label begins with
  // 26, the photographed one with 20, so the saved prefix tells whose rule won.
  await office.keyboard.type('2 600123 008990');
  await office.keyboard.press('Enter');
  await office.getByText('和标签上印的金额一样').click();

  const confirm = { name: '确认，开始扫描' };
  await setup.getByRole('button', confirm).click();
  // Once the dialog is gone the first confirmation is through; only then may the office press its
  // key.
  await expect(setup).toBeHidden();
  await office.getByRole('button', confirm).click();
  await expect(office.getByRole('dialog')).toContainText('以先保存的为准');
  const reply = await page.request.get(`${ownShop.url}${scaleLabelPath}${scaleLabelPaths.settings}`);
  const { configured, rule } = (await reply.json()) as ScaleTrackingSettings;
  expect([configured, rule.prefixes]).toEqual([true, ['20']]);
  await office.close();
});
