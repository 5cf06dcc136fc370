/*
 * Runs the scale label setup in a browser page, with the server replaced by a mock. Before each
 * test the page is rebuilt from the raw dialog and settings markup, the services are provided
 * anew, and startScaleSetup attaches its listeners to the fresh elements. Two shared variables
 * play the server: shop is what an activation copies into the page state, and answers holds one
 * function per route for the mocked api to call. A test adjusts these, presses and types as a user
 * would, then reads the outcome from the DOM and the recorded calls.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import {
  type ScaleTrackingSettings,
  scaleLabelPath,
  scaleLabelPaths,
  usualScaleRule,
} from '../../../contract/scale-labels';
import { ApiError } from '../../core/requests/error';
import type { ApiOptions } from '../../core/requests/options';
import { provide, type services } from '../../core/services';
import { element, nextFrame } from '../../ui/page-under-test';
import { scalePage, scaleScope } from '../scale-labels-page/state';
import dialog from './dialog.html?raw';
import settings from './settings.html?raw';
import { startScaleSetup } from './start';

/**
 * The first seven digits are the product_code of the sample below. By the EAN-13 weights the first
 * twelve digits add up to 32, so the last one must be 8.
 */
const ham = '2001234012508';
/**
 * The last two digits of amount_minor are the minor units: 125000 stands for 1250, which the page
 * shows as 1.250.
 */
const sample = { amount_minor: 125_000, product_name: 'Jamón cocido', product_code: '2001234' };
const foundHam = { found: true, count: 1, barcode: ham, candidates: [] };

const api = vi.fn<(path: string, options: ApiOptions) => Promise<unknown>>();
const startBatchScan = vi.fn(async () => {});
/** What the server would say of the shop. */
let shop: ScaleTrackingSettings;
/**
 * A route without an entry answers undefined. An entry may return a value, return a promise or
 * throw, depending on what the test needs.
 */
let answers: Partial<Record<keyof typeof scaleLabelPaths, () => unknown>>;

/**
 * Copies shop at the moment of the call. A later change to shop reaches the page only with another
 * activation, which is how several tests show that the settings were read again.
 */
const activateScalePage = vi.fn(async () => {
  scalePage.scope = scaleScope();
  scalePage.config = { ...shop };
});

const isOpen = (): boolean => element<HTMLDialogElement>('#scaleSetupDialog').open;
const status = (): string => element('#scaleQuickStatus').textContent;
const canConfirm = (): boolean => !element<HTMLButtonElement>('#scaleConfirmSetup').disabled;
const isRead = (): boolean => !element('#scaleSampleResult').hidden;
/**
 * Looked up at each use, because beforeEach replaces the whole body and a kept element would
 * belong to an earlier test.
 */
const code = (): HTMLInputElement => element('#scaleSetupBarcode');
const sentTo = (path: keyof typeof scaleLabelPaths): ApiOptions[] =>
  api.mock.calls.filter(([to]) => to === `${scaleLabelPath}${scaleLabelPaths[path]}`).map(([, options]) => options);

async function openSetup(): Promise<void> {
  element('#scaleStart').click();
  await vi.waitFor(() => expect(isOpen()).toBe(true));
}

/**
 * Setting the value from code fires no input event, so unlike real typing this doesn't reset the
 * setup.
 */
async function readSample(typed = ham): Promise<void> {
  code().value = typed;
  element('#scaleTrySample').click();
  await vi.waitFor(() => expect(isRead()).toBe(true));
}

/**
 * A file field takes only a FileList, and a DataTransfer can make one. Assigning it fires no
 * change event either, so the event is sent by hand.
 */
function choosePhoto(photo: File): void {
  const field = element<HTMLInputElement>('#scaleSetupPhoto');
  const files = new DataTransfer();
  files.items.add(photo);
  field.files = files.files;
  field.dispatchEvent(new Event('change'));
}
const photo = new File(['photo'], 'etiqueta.jpg');

/** An answer that comes when the test says so. */
function later<Value>(value: Value): { promise: Promise<Value>; arrive: () => void } {
  // The promise runs its callback at once, so arrive is already the real function when it is
  // returned.
  let arrive = (): void => {};
  const promise = new Promise<Value>((resolve) => (arrive = () => resolve(value)));
  return { promise, arrive };
}

beforeEach(async () => {
  // This has to come before the markup is replaced: closing runs resetSetup a little later, and a
  // late reset could otherwise fall into the next test.
  for (const open of document.querySelectorAll('dialog')) open.close();
  // A closed dialog is told with the next frame, and empties the sample.
  await nextFrame();
  document.body.innerHTML = `<p id="scaleMessage" hidden></p><button id="scaleStart"></button>${dialog}${settings}`;
  // Forgets the recorded calls but keeps the implementations given to the mocks above.
  vi.clearAllMocks();
  answers = { preview: () => sample, photo: () => foundHam };
  // Being async, this turns an error thrown by an answer into a rejected request. The slice drops
  // the common prefix and the slash, so the rest of the path serves as the key into answers.
  api.mockImplementation(async (path) => {
    const name = path.slice(scaleLabelPath.length + 1) as keyof typeof scaleLabelPaths;
    return answers[name]?.();
  });
  provide({
    api: api as typeof services.api,
    currentScopedIdentity: () =>
      ({ account_key: 'ana', store_id: '3', resource_id: '7' }) as ReturnType<typeof services.currentScopedIdentity>,
    activateScalePage,
    startBatchScan,
  });
  shop = {
    configured: false,
    store_id: '3',
    permissions: ['read', 'scan', 'void', 'manage'],
    rule: usualScaleRule,
    sync_mode: 'preview',
    grants: {},
    grant_accounts: {},
    suggested_accounts: {},
  };
  scalePage.config = null;
  startScaleSetup();
});

test('a typed label shows its amount, is confirmed once, and filming begins', async () => {
  await openSetup();
  code().focus();
  // As it stands under the bars; scanners end with Enter
  await userEvent.keyboard('2 001234 012508{Enter}');
  await vi.waitFor(() => expect(isRead()).toBe(true));
  expect(element('#scaleSampleAmount').textContent).toBe('$\u00a01.250');
  expect(element('#scaleSampleProduct').textContent).toBe('Jamón cocido · 商品代码 2001234');
  // Reading the amount is not enough. The key stays disabled until the box is ticked.
  expect(canConfirm()).toBe(false);
  element('#scaleQuickConfirmed').click();

  answers.setup = () => {
    shop.configured = true;
  };
  element('#scaleConfirmSetup').click();
  // The second press is deliberate: the list of sent bodies below must still hold a single
  // request.
  element('#scaleConfirmSetup').click();
  await vi.waitFor(() => expect(startBatchScan).toHaveBeenCalledOnce());
  expect(sentTo('setup').map(({ body }) => JSON.parse(String(body)))).toEqual([
    { rule: usualScaleRule, confirmed: true, grants: {}, sync_mode: 'preview', first_setup_only: true },
  ]);
  expect([isOpen(), code().disabled]).toEqual([false, false]);
});

test('one more digit takes the confirmation back, also while the amount is still being read', async () => {
  await openSetup();
  await readSample();
  element('#scaleQuickConfirmed').click();
  expect(canConfirm()).toBe(true);
  code().focus();
  await userEvent.keyboard('1');
  expect([canConfirm(), isRead(), element<HTMLInputElement>('#scaleQuickConfirmed').checked]).toEqual([
    false,
    false,
    false,
  ]);

  // The same again with the answer held back, so that the digit is typed while the request is
  // under way.
  const { promise, arrive } = later(sample);
  answers.preview = () => promise;
  code().value = ham;
  element('#scaleTrySample').click();
  // Pressing a key through click() doesn't move the focus, so this digit still lands in the code
  // field.
  await userEvent.keyboard('2');
  arrive();
  await nextFrame();
  expect([isRead(), status()]).toEqual([false, '']);
});

test('what is no label is not even asked for', async () => {
  await openSetup();
  // Thirteen digits, but the first twelve add up to 75 by the EAN-13 weights, which asks for a
  // final 5 and not 0.
  code().value = '2100123008990';
  element('#scaleTrySample').click();
  await vi.waitFor(() => expect(status()).toContain('13 位数字'));
  // Opening the dialog leaves no call here either, since the mocked activation doesn't use api.
  expect(api).not.toHaveBeenCalled();
});

test('a photo fills in the code and shows the amount', async () => {
  await openSetup();
  choosePhoto(photo);
  await vi.waitFor(() => expect(isRead()).toBe(true));
  expect(code().value).toBe(ham);
  const [{ body } = {}] = sentTo('photo');
  expect(body instanceof FormData && body.get('file')).toMatchObject({ name: 'etiqueta.jpg' });
  // An emptied field fires change again even when the same photo is chosen twice.
  expect(element<HTMLInputElement>('#scaleSetupPhoto').value).toBe('');
});

// In the first row the server would find a good label, so the refusal can only come from the size
// of the file.
test.each<[string, File, () => unknown, string]>([
  ['of 13 MB', new File([new Uint8Array(13 * 1024 * 1024)], 'a.jpg'), () => foundHam, '照片请小于 12 MB'],
  ['of two labels', photo, () => ({ ...foundHam, count: 2, barcode: '' }), '请只拍一张清晰标签'],
  [
    'that is a text',
    photo,
    () => Promise.reject(new ApiError(400, { message: '读不了这张照片，请重新拍一张。' })),
    '读不了这张照片',
  ],
])('a photo %s says what to do, and another one can be taken', async (_, file, answer, text) => {
  await openSetup();
  answers.photo = answer;
  // Filled in beforehand, to show that a failed photo also removes the code that stood there.
  code().value = ham;
  choosePhoto(file);
  await vi.waitFor(() => expect(status()).toContain(text));
  await vi.waitFor(() => expect(element<HTMLInputElement>('#scaleSetupPhoto').value).toBe(''));
  expect([isRead(), canConfirm(), code().value]).toEqual([false, false, '']);
});

test('while the setup is being saved the dialog stays, and after a failure it can be sent again', async () => {
  await openSetup();
  await readSample();
  element('#scaleQuickConfirmed').click();
  const { promise, arrive } = later(null);
  answers.setup = async () => {
    await promise;
    throw new ApiError(503, { message: '服务器正忙' });
  };
  element('#scaleConfirmSetup').click();
  // Escape sends cancel to the dialog, which the page refuses as long as the setup is being saved.
  await userEvent.keyboard('{Escape}');
  expect([isOpen(), canConfirm(), code().disabled]).toEqual([true, false, true]);
  arrive();
  await vi.waitFor(() => expect(status()).toBe('服务器正忙'));
  // The tick and the sample outlive the failure, so the user can send again without reading the
  // label anew.
  expect([isOpen(), canConfirm(), code().disabled]).toEqual([true, true, false]);
});

test('of two managers the second one is told that the shop is set up, and can film', async () => {
  await openSetup();
  await readSample();
  element('#scaleQuickConfirmed').click();
  // Both halves matter: the request fails, yet the next activation finds a shop that is set up.
  answers.setup = () => {
    shop.configured = true;
    throw new ApiError(409, { message: '另一位管理员刚刚完成了设置', code: 'ALREADY_CONFIGURED' });
  };
  element('#scaleConfirmSetup').click();
  await vi.waitFor(() => expect(element('#scaleSetupText').textContent).toContain('另一位管理员'));
  expect([isOpen(), element('#scaleSetupSteps').hidden, startBatchScan.mock.calls.length]).toEqual([true, true, 0]);
  element('#scaleCloseSetup').click();
  element('#scaleStart').click();
  await vi.waitFor(() => expect(startBatchScan).toHaveBeenCalledOnce());
});

test('a manager who may not film is told so after the setup', async () => {
  shop.permissions = ['manage'];
  await openSetup();
  await readSample();
  element('#scaleQuickConfirmed').click();
  answers.setup = () => {
    shop.configured = true;
  };
  element('#scaleConfirmSetup').click();
  await vi.waitFor(() => expect(element('#scaleMessage').textContent).toContain('没有扫描权限'));
  expect(startBatchScan).not.toHaveBeenCalled();
});

test('who may not set the shop up is told whom to ask, and films once it is set up', async () => {
  shop.permissions = ['read', 'scan'];
  await openSetup();
  expect(element('#scaleSetupText').textContent).toContain('请店主');
  expect([element('#scaleSetupSteps').hidden, element('#scaleGoToSettings').hidden]).toEqual([true, true]);
  element('#scaleCloseSetup').click();
  // The page still holds its older copy of the settings, so filming below shows that it has
  // activated again.
  shop.configured = true;
  element('#scaleStart').click();
  await vi.waitFor(() => expect(startBatchScan).toHaveBeenCalledOnce());
});
