/*
 * Takes a belt printer from its first connection to its first label. The first attempt meets a
 * printer that is switched off and has to say so; the second succeeds, and the paper is set up
 * before anything is printed. The label is then judged by its picture: the code read from it has
 * to be that of the product chosen.
 */
import type {} from '../hosts/scanner';
import { codesOn } from '../server/label-print/drawing/codes-under-test';
import { expect, openSignedIn, phone, test } from './shop';

test.use({ host: 'android', viewport: phone });

test('a printer for the belt is found, connected and told its paper, and the first label comes out', async ({
  page,
  ownShop,
}) => {
  await openSignedIn(page, ownShop);
  const press = (name: string) => page.getByRole('button', { name }).filter({ visible: true }).click();
  await page.locator('[data-tab="labels"]').filter({ visible: true }).click();
  const setPrinter = (faults: object) =>
    page.evaluate((record) => localStorage.setItem('stand-in:printer-faults', record), JSON.stringify(faults));
  const belt = page.locator('#lpDeviceList li', { hasText: 'Etiquetadora Q2' });
  const connect = () => belt.getByRole('button', { name: '连接' }).click();
  // Set before the first attempt, because the message can only be checked while the printer is
  // off.
  await setPrinter({ belt: { isOff: true } });
  await press('添加打印机');
  await connect();
  await expect(page.locator('#lpStatus')).toHaveText('连接不上 Etiquetadora Q2，请检查电源和蓝牙后重试。');
  await setPrinter({});
  await connect();

  await press('配置打印协议与纸张');
  await press('50 × 30 mm');
  await press('一张一张');
  await press('保存并返回');
  await page.getByRole('tab', { name: '打印价签' }).click();
  const product = page.locator('.lp-cards li', { hasText: /\d{13}/ }).first();
  // Taken from the card before it is tapped, as the expected value for the printed code. The
  // filter above lets through only cards with thirteen digits in a row.
  const barcode = /\d{13}/.exec((await product.textContent()) ?? '')?.[0];
  await product.click();
  await press('预览价签');
  await page.locator('#lpPhonePreviewPrint').click();

  const papers = () =>
    page.evaluate(() => window.standIn?.labels.map(({ printer, picture }) => ({ printer, picture })));
  // The lists have to be equally long, so a second label would fail here as well.
  await expect.poll(papers).toMatchObject([{ printer: 'belt' }]);
  const [label] = (await papers()) ?? [];
  const codes = await codesOn(Buffer.from(label?.picture ?? '', 'base64'));
  // Compares the whole list, so a label with no code, or with one too many, fails too.
  expect(codes.map(({ text }) => text)).toEqual([barcode]);
});
