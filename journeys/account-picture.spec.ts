/*
 * Follows one account's picture in the header through three forms: an uploaded HEIC photo, a
 * ready-made drawing and the plain letter. The stages share one page and depend on their order,
 * and the image's natural width tells which picture is showing.
 */
import { heic } from '../server/account/pictures/heic-under-test.ts';
import { expect, openSignedIn, phone, test } from './shop.ts';

test.use({ viewport: phone });

test('a photo from the phone becomes the picture that everybody sees, until a drawing or the letter takes its place', async ({
  page,
  shop,
}) => {
  await openSignedIn(page, shop, '/app', 'LINMEI');
  const header = page.locator('#headerAccountAvatar');
  await header.click();
  await page.getByText('头像', { exact: true }).click();

  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: '选择图片' }).click();
  await (await chooser).setFiles({ name: 'IMG_2041.HEIC', mimeType: 'image/heic', buffer: heic });
  await page.getByRole('button', { name: '完成裁剪' }).click();
  await page.getByRole('button', { name: '保存头像' }).click();
  const picture = header.locator('img');
  // The natural width is 0 until an image has loaded, so 512 proves that the cropped photo arrived
  // and could be decoded.
  await expect(picture).toHaveJSProperty('naturalWidth', 512);
  await page.reload();
  await expect(picture).toHaveJSProperty('naturalWidth', 512);

  await header.click();
  await page.getByText('头像', { exact: true }).click();
  await page.getByRole('button', { name: '使用默认头像' }).click();
  await page.getByRole('button', { name: '动物 4', exact: true }).click();
  await page.getByRole('button', { name: '保存选择' }).click();
  // The drawing is 96 wide, so the photo can't pass for it.
  await expect(picture).toHaveJSProperty('naturalWidth', 96);

  await page.getByRole('button', { name: '使用默认头像' }).click();
  await page.getByRole('button', { name: '恢复字母头像' }).click();
  await expect(picture).toHaveCount(0);
  await expect(header).toHaveText('林');
});
