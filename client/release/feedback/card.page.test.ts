/*
 * Drives the feedback card as a user would, through its fields and keys, and reads the result from
 * its status line and from the requests it makes. Before each test a new card is mounted with a
 * mocked request and a scope that the test can change. Refusals show at once and are checked
 * directly; whatever waits for a file or an answer is polled.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { FeedbackMessage } from '../../../contract/release';
import { ApiError } from '../../core/requests/error';
import { element, nextFrame } from '../../ui/page-under-test';
import { startFeedback } from './start';

const request = vi.fn<(path: string, options: { body?: string }) => Promise<unknown>>();
const received = { id: 'A1', status: 'received' };
const offline = new Error('连接请求失败，请检查网络后重试。');
/**
 * The card asks for it anew at every check, so assigning another value is enough to change the
 * account.
 */
let scope = '';
let clear = (): void => {};

const field = (name: string): HTMLInputElement => element(`[name="${name}"]`);
const status = (): string => element('.feedback-status').textContent;
const submitKey = (): HTMLButtonElement => element('[type="submit"]');
const photos = (): number => document.querySelectorAll('.feedback-photos li').length;
/**
 * Looking up sends no body, so only submitted messages are left, in the order they went out.
 */
const sent = (): FeedbackMessage[] =>
  request.mock.calls.flatMap(([, { body }]) => (body === undefined ? [] : [JSON.parse(body)]));

/**
 * A file field takes only a FileList, which DataTransfer can make. Setting it from a script fires
 * no change event, so that is sent by hand.
 */
function choose(name: 'photos' | 'video', ...files: File[]): void {
  const chosen = new DataTransfer();
  for (const file of files) chosen.items.add(file);
  field(name).files = chosen.files;
  field(name).dispatchEvent(new Event('change'));
}

function fill(content = '标签是空白的'): void {
  element('[data-contact-method="wechat"]').click();
  // The spaces show that the contact is trimmed before it goes out.
  field('contact').value = ' laochen ';
  field('content').value = content;
}

async function submit(): Promise<void> {
  submitKey().click();
  // The card disables the key during the click itself, before it first waits, so an enabled key
  // means that the answer has been dealt with.
  await expect.poll(() => submitKey().disabled).toBe(false);
}

/** Red on the left, transparent on the right. */
async function picture(width: number, height: number, name = 'foto.png'): Promise<File> {
  const canvas = new OffscreenCanvas(width, height);
  const pen = canvas.getContext('2d');
  if (pen) pen.fillStyle = 'red';
  pen?.fillRect(0, 0, width / 2, height);
  return new File([await canvas.convertToBlob()], name, { type: 'image/png' });
}

beforeEach(() => {
  document.body.innerHTML = '<main></main>';
  scope = 'ana|1';
  // Also drops one-time answers that an earlier test left over. Without one of its own, a test
  // gets a receipt.
  request.mockReset().mockResolvedValue(received);
  startFeedback();
  const getClient = () => ({ platform: 'WEB', version: '1' });
  const mounted = window.VarnoAccountFeedback?.mount(element('main'), { request, getScope: () => scope, getClient });
  clear = mounted?.clear ?? clear;
  // What is inside closed details can't take the focus, and some tests check where it goes.
  element<HTMLDetailsElement>('details').open = true;
});

// The order is method, contact, form of the contact, content. The first number fails for its plus
// sign and spaces, the second is ten digits.
test('what is missing is said one thing after the other, and nothing is sent until all is there', async () => {
  submitKey().click();
  expect([status(), document.activeElement?.ariaInvalid]).toEqual(['请选择联系方式。', 'true']);
  element('[data-contact-method="whatsapp"]').click();
  submitKey().click();
  expect(status()).toBe('请输入 WhatsApp 号码。');
  field('contact').value = '+54 11 5566';
  submitKey().click();
  expect([status(), document.activeElement]).toEqual([expect.stringContaining('9 到 13 位'), field('contact')]);
  field('contact').value = '1155667788';
  submitKey().click();
  expect([status(), document.activeElement]).toEqual(['请填写问题内容。', field('content')]);
  field('content').value = '标签是空白的';
  // The first click after this finds a changed scope, clears the draft and stops there. The second
  // finds the empty scope already taken over, and asks for a sign-in.
  scope = '';
  submitKey().click();
  expect([status(), request.mock.calls]).toEqual(['账号已变化，原反馈草稿已清除。', []]);
  submitKey().click();
  expect(status()).toBe('请先登录账号，再提交反馈。');
});

test('a photo goes out small and on white, a HEIC as it is, and a received feedback empties the card', async () => {
  fill();
  // Above the 2 MiB allowed for a compressed photo, and no real picture at all: it gets through
  // only if nobody opens it. With no type given, the name has to tell the kind.
  const heic = new File([new Uint8Array(3 * 1024 * 1024).fill(7)], 'IMG_2041.HEIC');
  choose('photos', await picture(4000, 100), heic);
  while (photos() < 2) await nextFrame();
  expect(element('[data-feedback-add-photos]').textContent).toContain('2/5');
  expect(element('.feedback-photos').textContent).toContain('IMG_2041.HEIC');
  await submit();

  const [message] = sent();
  expect(message).toMatchObject({ contact: '微信: laochen', content: '标签是空白的', client: { platform: 'WEB' } });
  const [photo = '', unchanged = ''] = message?.images ?? [];
  expect(atob(unchanged)).toHaveLength(heic.size);
  const opened = await createImageBitmap(await (await fetch(`data:image/jpeg;base64,${photo}`)).blob());
  const pen = new OffscreenCanvas(3200, 80).getContext('2d');
  pen?.drawImage(opened, 0, 0);
  // The picture went from 4000 to 3200 wide, so its transparent half begins at 1600 and this point
  // lies well inside it. Above 250 instead of exactly 255 leaves room for what JPEG loses.
  const [red = 0, green = 0, blue = 0] = pen?.getImageData(3000, 40, 1, 1).data ?? [];
  expect([opened.width, opened.height, Math.min(red, green, blue) > 250]).toEqual([3200, 80, true]);
  expect([status(), field('content').value, photos()]).toEqual([expect.stringContaining('A1。'), '', 0]);
});

test.each<[string, () => File | Promise<File>, string]>([
  ['a HEIC of 12 MB', () => new File([new Uint8Array(12 * 1024 * 1024)], 'a.heic'), '单张图片不能超过10MB。'],
  ['an empty AVIF', () => new File([], 'a.avif'), '单张图片不能超过10MB。'],
  ['a text', () => new File(['hola'], 'a.txt', { type: 'text/plain' }), '请选择 10MB 以内的'],
  ['a damaged photo', () => new File(['hola'], 'a.jpg', { type: 'image/jpeg' }), '图片无法读取，请重新选择。'],
])('%s isn’t taken, but what was chosen before it is', async (_, file, problem) => {
  // The bad file stands in the middle: the one before it stays, the one after it is never read,
  // which makes one photo.
  choose('photos', await picture(10, 10), await file(), await picture(10, 10));
  await expect.poll(status).toContain(problem);
  expect(photos()).toBe(1);
});

test('five photos at most, and a choice that is too large adds none', async () => {
  const three = await Promise.all([1, 2, 3].map(() => picture(10, 10)));
  choose('photos', ...three);
  await expect.poll(photos).toBe(3);
  // The third photo shows a moment before the reading is over, and a choice made while the card is
  // busy would be ignored.
  await expect.poll(() => submitKey().disabled).toBe(false);
  choose('photos', ...three);
  expect([status(), photos()]).toEqual([expect.stringContaining('最多添加 5 张'), 3]);
  element('[data-feedback-remove-photo="0"]').click();
  // The list is drawn again after a removal, so the labels count from one without a gap.
  expect(element('.feedback-photos li:last-child button').ariaLabel).toBe('移除照片 2');
});

test('a video goes with the feedback; other kinds and too long ones don’t', async () => {
  choose('video', new File(['x'], 'a.webm'));
  expect(status()).toContain('MP4 或 MOV');
  // One byte over the limit.
  choose('video', new File([new Uint8Array(30 * 1024 * 1024 + 1)], 'a.mp4'));
  expect(status()).toContain('30MB');
  // The ending is in capitals and there is no type. Three bytes become four characters, so 30,000
  // bytes are 40,000 characters further down.
  choose('video', new File([new Uint8Array(30_000)], 'VIDEO.MP4'));
  await expect.poll(() => element('[data-feedback-video-name]').textContent).toBe('VIDEO.MP4');
  expect(status()).toBe('');
  fill();
  await submit();
  expect(sent()[0]?.video).toHaveLength(40_000);
});

test.each([
  ['the line is cut', offline],
  ['the server fails', new ApiError(503, { message: '服务器正忙' })],
])('when %s, the same feedback goes out again, whatever the form says now', async (_, failure) => {
  // The second answer has an id but isn't a receipt, so the message stays pending; the third
  // attempt gets the usual one.
  request.mockRejectedValueOnce(failure).mockResolvedValueOnce({ id: 'A1', status: 'queued' });
  fill('第一次');
  await submit();
  // Exactly one full stop between the two sentences, although the error brings its own.
  expect(status()).toMatch(/[^。]。输入和图片已保留；可核对结果或重试原反馈，当前改动不会替换上次提交内容。$/);
  field('content').value = '第二次';
  await submit();
  expect(status()).toContain('尚未确认反馈是否收到，请核对提交结果。输入和图片已保留；');
  await submit();
  const [first, ...again] = sent();
  // Equal in all their fields, the request id included, by which the server can tell that it is
  // one feedback.
  expect([first?.content, again]).toEqual(['第一次', [first, first]]);
  // The form no longer says what was sent, so the receipt leaves the new text in place.
  expect([status(), field('content').value]).toEqual([expect.stringContaining('反馈已收到，编号：A1'), '第二次']);
});

test('what the server won’t take is given up, and the next one is another feedback', async () => {
  request.mockRejectedValueOnce(new ApiError(422, { message: '第 1 个文件不是照片。' }));
  fill();
  await submit();
  expect(status()).toBe('第 1 个文件不是照片。输入和图片已保留。');
  field('content').value = '改过的';
  await submit();
  const [first, second] = sent();
  expect(second?.content).toBe('改过的');
  // A refused message is finished, so the corrected one must not pass for a repetition of it.
  expect(second?.request_id).not.toBe(first?.request_id);
});

test('whether the server has it can be asked', async () => {
  const lookUp = (): void => element('[data-feedback-look-up]').click();
  // Used up in turn: the submission fails, then the first look-up finds nothing.
  request.mockRejectedValueOnce(offline).mockResolvedValueOnce({ found: false });
  fill();
  await submit();
  lookUp();
  await expect.poll(status).toBe('暂未查到结果。内容和图片已保留，可以重试原反馈。');
  request.mockResolvedValueOnce({ found: true, ...received });
  lookUp();
  await expect.poll(status).toContain('A1。');
  expect(request.mock.lastCall?.[0]).toBe(`/api/feedback/by-request/${sent()[0]?.request_id}`);
  expect([field('content').value, element('[data-feedback-look-up]').hidden]).toEqual(['', true]);
});

test.each([
  ['another account signs in', () => (scope = 'lin|2'), '账号已变化，原反馈草稿已清除。'],
  ['the page is left', () => clear(), '正在提交'],
])('an answer that comes after %s changes nothing', async (_, leave, shown) => {
  let answer = (_reply: unknown): void => {};
  // The answer is held back until the test has left. That is why the key is clicked directly:
  // submit() would wait for it.
  request.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  fill();
  submitKey().click();
  leave();
  answer(received);
  await expect.poll(status).toContain(shown);
  expect([field('content').value, submitKey().textContent]).toEqual(['', '提交反馈']);
});

test('the card stands in the profile by itself, and forgets the draft when the profile shows somebody else', async () => {
  document.body.innerHTML = `<div data-settings-pane="profile"><div class="settings-column">
    <b id="name">陈永兴</b><button id="accountLogoutButton"></button></div></div>`;
  // biome-ignore lint/suspicious/noDocumentCookie: the page reads it back at once
  const signIn = (token: string) => (document.cookie = `tarvel_csrf=${token}`);
  const { provide } = await import('../../core/services');
  provide({ currentScopedIdentity: () => ({ account_key: '1' }) as never });
  signIn('first');
  const leave = new AbortController();
  startFeedback(leave.signal);
  startFeedback(leave.signal);
  expect(document.querySelectorAll('.account-feedback-host')).toHaveLength(1);
  fill();
  // A different name under the same sign-in is no change of account: the draft has to survive it.
  element('#name').textContent = '陈永兴 店主';
  await nextFrame();
  expect(field('content').value).not.toBe('');
  // The identity stays the same and only the token differs, which is enough for the draft to go.
  // The new name in the next line is what makes the card look.
  signIn('second');
  element('#name').textContent = '林梅';
  await expect.poll(status).toBe('账号已变化，原反馈草稿已清除。');
  fill();
  window.dispatchEvent(new Event('pagehide'));
  expect(field('content').value).toBe('');
  leave.abort();
});
