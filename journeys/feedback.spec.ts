/*
 * Sends one feedback report with five photos and a video three times: first the request is lost,
 * then its answer, and then the line holds. The folder on the shop's disk is looked at in between,
 * to show that the repeated sending leaves one complete report.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, openSignedIn, phone, test } from './shop.ts';

test.use({ viewport: phone, serviceWorkers: 'block' });

test('a report with five photos and a video arrives once, though the line breaks before and after', async ({
  page,
  ownShop,
}) => {
  const folder = join(ownShop.dataDir, 'feedback');
  // A browser sends a request once more by itself, so the line must stay broken for a while.
  const faults = `${ownShop.url}/__test/faults`;
  // Without more in `fault` the request itself is cut off; `hits: 'answer'` lets the server do its
  // work and loses the reply.
  const breakLine = (fault: object) =>
    page.request.post(faults, { data: { path: '^/api/feedback$', method: 'POST', kind: 'abort', ...fault } });
  const mendLine = () => page.request.delete(faults);
  // The folder comes with the first report.
  const reports = (): string[] => (existsSync(folder) ? readdirSync(folder).filter((name) => name !== 'arriving') : []);
  const photo = { mimeType: 'image/jpeg', buffer: readFileSync('server/inquiry/shelf-under-test.jpg') };
  // Two MiB of zeros with an `ftyp` box at the start, by which a file passes for an MP4.
  const film = Buffer.alloc(2 * 1024 * 1024);
  film.write('\0\0\0\x18ftypisom');

  await openSignedIn(page, ownShop);
  await page.locator('#headerAccountButton').click();
  const card = page.locator('#accountFeedbackCard');
  await card.getByText('意见反馈').click();
  await card.getByRole('button', { name: '选择方式' }).click();
  await card.getByRole('button', { name: '微信' }).click();
  await card.getByRole('textbox', { name: '联系方式' }).fill('laochen');
  await card.getByLabel('问题内容').fill('标签打出来是空白的');
  await card
    .locator('[name="photos"]')
    .setInputFiles([1, 2, 3, 4, 5].map((name) => ({ name: `${name}.jpg`, ...photo })));
  // Five photos are the limit, so no more can be added, yet the report can be sent.
  await expect(card.getByRole('button', { name: '添加照片（5/5）' })).toBeDisabled();
  await expect(card.getByRole('button', { name: '提交反馈' })).toBeEnabled();
  await card.locator('[name="video"]').setInputFiles({ name: 'VIDEO.mp4', mimeType: 'video/mp4', buffer: film });
  await expect(card.getByText('VIDEO.mp4')).toBeVisible();

  await breakLine({});
  await card.getByRole('button', { name: '提交反馈' }).click();
  await expect(card.getByText('可核对结果或重试原反馈')).toBeVisible();
  // The request was cut off, so no finished report may lie there.
  expect(reports()).toEqual([]);
  await mendLine();
  await breakLine({ hits: 'answer' });
  await card.getByRole('button', { name: '重试原反馈' }).click();
  // The report is on the disk now, although the page, left without an answer, still offers to try
  // again.
  await expect.poll(() => reports().length).toBe(1);
  await expect(card.getByText('可核对结果或重试原反馈')).toBeVisible();
  await mendLine();
  await card.getByRole('button', { name: '重试原反馈' }).click();
  const [report = ''] = reports();
  // The number shown is that of the folder from the second try, so the third was recognised as the
  // same report.
  await expect(card.getByText(`编号：${report}。`)).toBeVisible();
  expect(reports()).toEqual([report]);
  const files = join(folder, report);
  // Five photos, the video and one entry more.
  expect(readdirSync(files)).toHaveLength(7);
  expect(readFileSync(join(files, 'video.mp4')).equals(film)).toBe(true);
});
