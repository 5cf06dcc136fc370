/*
 * Follows a product's photo from camera or file, through the photo dialog, to what the shop has
 * stored. The helpers at the top draw pictures in the browser, hand them to the file chooser and
 * read the stored photo back to measure it. The tests then cover taking and cropping on a computer
 * and on a phone, files that are refused, uploads whose answer is lost, and photos of products
 * that don't exist yet. In that last case the photo waits in the editor until the product has been
 * saved.
 */
import type { Page } from '@playwright/test';
import { editorPaths, type ProductPhoto, productParts } from '../contract/editor';
import { chromiumArguments, chromiumPath } from '../scripts/chromium.ts';
import {
  editor,
  field,
  lookUp,
  openInquiry,
  openProduct,
  orderFault,
  price,
  readProduct,
  restoreKey,
  saveKey,
  someProduct,
  status,
} from './product-editor';
import { desktop, expect, phone, test } from './shop';
import type { ShopProcess } from './shop-process';

const executablePath = chromiumPath();
/**
 * Chromium then plays a synthetic video as its camera and grants access without asking, so the
 * shutter works on a machine without one.
 */
const camera = ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'];

test.use({
  viewport: desktop,
  launchOptions: { args: [...chromiumArguments, ...camera], ...(executablePath ? { executablePath } : {}) },
});

const photoPath = '/photo$';
const dialog = (page: Page) => page.locator('.product-photo-dialog');
const action = (page: Page, name: string) => dialog(page).locator(`[data-photo-action=${name}]`);
const shownPhoto = (page: Page) => page.locator('#posProductImage');
const photoBox = (page: Page) => page.locator('#posProductImagePreview');

/**
 * `page.request` shares the page's cookies, so this reads the photo as the signed-in user.
 */
async function readPhoto(page: Page, shop: ShopProcess, barcode: string): Promise<ProductPhoto> {
  const reply = await page.request.get(`${shop.url}${editorPaths.product}${barcode}${productParts.photo}`);
  return reply.json();
}

/** How wide and high the product's stored photo is; null without one. */
async function sizeOfPhoto(page: Page, shop: ShopProcess, barcode: string): Promise<number[] | null> {
  const { image } = await readPhoto(page, shop, barcode);
  if (!image) return null;
  // Measured inside the page, because decoding needs a browser. The natural size is reliable only
  // once `decode()` has settled.
  return page.evaluate(async (address) => {
    const picture = new Image();
    picture.src = address;
    await picture.decode();
    return [picture.naturalWidth, picture.naturalHeight];
  }, image);
}

/** A PNG file of this size, drawn by the browser. */
async function pictureFile(page: Page, width: number, height: number) {
  // The function runs in the page and can't see this scope, so width and height are passed in as
  // its argument.
  const address = await page.evaluate(
    ([wide, high]) => {
      const canvas = document.createElement('canvas');
      Object.assign(canvas, { width: wide, height: high });
      // Only a corner of 9 by 9 pixels is painted. The rest stays transparent and packs well, so
      // even 8000 by 5000 pixels make a small file.
      canvas.getContext('2d')?.fillRect(0, 0, 9, 9);
      return canvas.toDataURL('image/png');
    },
    [width, height],
  );
  // A data address reads `data:image/png;base64,` and then the content, so what follows the comma
  // is the file.
  return { name: 'foto.png', mimeType: 'image/png', buffer: Buffer.from(address.split(',')[1] ?? '', 'base64') };
}

async function pick(page: Page, file: Awaited<ReturnType<typeof pictureFile>>): Promise<void> {
  // The wait starts before the click and is awaited after it; started later, it could miss the
  // chooser.
  const picker = page.waitForEvent('filechooser');
  await page.locator('#choosePosProductImage').click();
  await (await picker).setFiles(file);
}

/**
 * Fills in a new product and accepts a photo of 640 by 480, but doesn't save. The callers do that,
 * after setting up the fault they want to see.
 */
async function createWithPhoto(page: Page, barcode: string): Promise<void> {
  await lookUp(page, barcode);
  await page.locator(`[data-new-product="${barcode}"]`).click();
  // Index 1 below is the second option, so the list must have grown beyond a single entry first.
  await expect(field(page, 'category_code').locator('option')).not.toHaveCount(1);
  await field(page, 'name').fill('GALLETITAS SURTIDAS');
  await field(page, 'specification').fill('400');
  await field(page, 'unit_code').fill('g');
  await field(page, 'cost_price').fill('1000');
  await field(page, 'category_code').selectOption({ index: 1 });
  await price(page).fill('1890');
  await pick(page, await pictureFile(page, 640, 480));
  await action(page, 'use').click();
  await expect(dialog(page)).toBeHidden();
  await expect(shownPhoto(page)).toBeVisible();
}

// The same journey runs twice: without a host on a desktop screen, and with the Android host on a
// phone's.
for (const [host, viewport] of [
  [undefined, desktop],
  ['android', phone],
] as const) {
  test.describe(host ?? 'browser', () => {
    test.use({ host, viewport });

    test('a photo is taken, turned, cropped and saved, and later replaced', async ({ page, ownShop }) => {
      await openInquiry(page, ownShop);
      const { barcode } = await someProduct(page, ownShop);
      await openProduct(page, { barcode });
      await expect(photoBox(page)).toHaveText('还没有图片');
      await page.locator('#takePosProductPhoto').click();
      await action(page, 'shutter').click();
      await dialog(page).getByRole('button', { name: '旋转' }).click();
      await expect(action(page, 'use')).toBeEnabled();
      await dialog(page).getByRole('button', { name: '裁剪' }).click();
      const canvas = page.locator('.product-photo-crop canvas');
      await expect(canvas).toBeInViewport({ ratio: 1 });
      const { x, y, width, height } = (await canvas.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
      // The drag starts 2 pixels inside the top left corner of the crop and goes straight down to
      // half the height. So the width stays and the height shrinks.
      await page.mouse.move(x + 2, y + 2);
      await page.mouse.down();
      await page.mouse.move(x + 2, y + height / 2, { steps: 3 });
      await page.mouse.up();
      await expect(page.locator('.product-photo-crop-size')).toHaveText(/^裁剪后：7\d\d × 6\d\d 像素$/);
      // Taller than wide shows that the turn was applied before the crop opened.
      expect(height).toBeGreaterThan(width);
      await page.getByRole('button', { name: '确认裁剪' }).click();
      await expect(page.locator('.product-photo-crop')).toBeHidden();
      await action(page, 'use').click({ delay: 400 });
      await expect(dialog(page)).toBeHidden();
      const [wide = 0, high = 0] = (await sizeOfPhoto(page, ownShop, barcode)) ?? [];
      // Only the hundreds are compared: 720 by 640, for instance, gives [7, 6]. Without a stored
      // photo both sides would be 0 and the check fails.
      expect([Math.floor(wide / 100), Math.floor(high / 100)]).toEqual([7, 6]);

      await pick(page, await pictureFile(page, 8000, 5000));
      await action(page, 'use').click();
      await expect(dialog(page)).toBeHidden();
      // The large picture is scaled down in proportion: 8000 by 5000 times 0.16 is 1280 by 800.
      expect(await sizeOfPhoto(page, ownShop, barcode)).toEqual([1280, 800]);
    });
  });
}

test('what is no photo is refused in words, and the product is saved all the same', async ({ page, ownShop }) => {
  await openInquiry(page, ownShop);
  const { barcode } = await someProduct(page, ownShop);
  await openProduct(page, { barcode });
  await field(page, 'additional_info').fill('frágil');
  // The first file is one byte over 20 MB: 20 × 1024 × 1024 is 20,971,520. The next two have a
  // picture's name but no picture that can be opened.
  const files = [
    ['grande.jpg', Buffer.alloc(20_971_521), '请选择不超过 20MB 的商品图片'],
    ['texto.jpg', Buffer.from('hola'), '这张图片打不开'],
    ['foto.HEIC', Buffer.from('\0\0\0\x18ftypheic\0\0\0\0'), '这张图片打不开'],
    ['lista.pdf', Buffer.from('%PDF-1.7'), '请选择图片文件'],
  ] as const;
  for (const [name, buffer, message] of files) {
    // Only the PDF states its type. The others come with an empty one, so their names and contents
    // have to decide.
    await pick(page, { name, buffer, mimeType: name.endsWith('pdf') ? 'application/pdf' : '' });
    await expect(dialog(page).getByRole('status')).toContainText(message);
    await action(page, 'cancel').click();
  }
  await saveKey(page).click();
  await expect.poll(async () => (await readProduct(page, ownShop, barcode)).additional_info).toBe('frágil');
  expect(await readPhoto(page, ownShop, barcode)).toMatchObject({ image: '' });
});

test('a photo whose answer is lost asks to be looked at, and leaves the other changes alone', async ({
  page,
  ownShop,
}) => {
  await openInquiry(page, ownShop);
  const { barcode } = await someProduct(page, ownShop);
  await openProduct(page, { barcode });
  await field(page, 'additional_info').fill('frágil');
  // The fault hits the answer, not the upload: the shop has the photo although the page never
  // hears of it, as the reopened editor shows at the end.
  await orderFault(page, ownShop, { path: photoPath, method: 'POST', kind: 'abort', hits: 'answer' });
  await pick(page, await pictureFile(page, 640, 480));
  await action(page, 'use').click();
  await expect(dialog(page).getByRole('status')).toContainText('核对图片再试');
  await action(page, 'cancel').click();
  // With the outcome unknown, no other photo can be chosen until the product has been opened
  // again.
  await expect(page.locator('#choosePosProductImage')).toBeDisabled();
  await saveKey(page).click();
  await expect.poll(async () => (await readProduct(page, ownShop, barcode)).additional_info).toBe('frágil');
  await expect(editor(page)).toBeHidden();
  await openProduct(page, { barcode });
  await expect(shownPhoto(page)).toBeVisible();
  await expect(page.locator('#choosePosProductImage')).toBeEnabled();
});

test("a new product's photo follows once the product exists, also after a cut line", async ({ page, ownShop }) => {
  const barcode = '7790000000012';
  await openInquiry(page, ownShop);
  await createWithPhoto(page, barcode);
  // Reading the photo fails here, not sending it. The product gets created, but its photo stays
  // behind in the editor.
  await orderFault(page, ownShop, { path: photoPath, method: 'GET', kind: 'abort' });
  await saveKey(page).click();
  await restoreKey(page).click();
  await expect(shownPhoto(page)).toBeVisible();
  await expect(status(page)).toContainText('商品已新建');
  // `sizeOfPhoto` makes the very request that the fault aborts, so the fault has to go before the
  // shop is asked.
  await page.request.delete(`${ownShop.url}/__test/faults`);
  expect(await sizeOfPhoto(page, ownShop, barcode)).toBeNull();
  await saveKey(page).click();
  await expect(editor(page)).toBeHidden();
  await expect.poll(() => sizeOfPhoto(page, ownShop, barcode)).toEqual([640, 480]);
});

test("a new product's photo is never sent twice, and one that was removed not at all", async ({ page, ownShop }) => {
  const barcode = '7790000000012';
  // Counts the uploads that the page itself sends. The listener is in place before the first
  // product is made, so none is missed.
  let uploads = 0;
  page.on('request', (request) => {
    if (request.method() === 'POST' && request.url().endsWith(productParts.photo)) uploads += 1;
  });
  await openInquiry(page, ownShop);
  await createWithPhoto(page, barcode);
  await orderFault(page, ownShop, { path: photoPath, method: 'POST', kind: 'abort', hits: 'answer' });
  await saveKey(page).click();
  await restoreKey(page).click();
  await saveKey(page).click();
  await expect(status(page)).toContainText('不再重复上传');
  // Two saves, one upload: after the lost answer the second save must not send the photo again.
  expect(uploads).toBe(1);
  await page.locator('#removePosProductImage').click();
  await expect(shownPhoto(page)).toBeVisible();
  await page.locator('#cancelPosProductEditorDesktop').click();

  await createWithPhoto(page, '7790000000029');
  await page.locator('#removePosProductImage').click();
  await expect(shownPhoto(page)).toBeHidden();
  await saveKey(page).click();
  await expect.poll(async () => (await readPhoto(page, ownShop, '7790000000029')).image).toBe('');
  // Still the one upload of the first product; the photo removed before saving added none.
  expect(uploads).toBe(1);
});
