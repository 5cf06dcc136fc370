/*
 * Runs the real settings markup and its handlers in a browser, with the server replaced by a mock.
 * Each test works through fields and keys as a user would, then looks at the page and at the
 * recorded requests. The setup before each test builds the page, provides the services and fills
 * the form from one fixed shop.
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
import { provide, services } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { scalePage, scaleScope } from '../scale-labels-page/state';
import settings from './settings.html?raw';
import { startScaleSetup } from './start';

const api = vi.fn<(path: string, options: ApiOptions) => Promise<unknown>>();
const person = (user_number: string, display_name: string) => ({ [user_number]: { user_number, display_name } });
/**
 * One person with rights and one merely suggested, so both states of a chip occur. The name with a
 * tag in it shows whether names are written as text.
 */
const shop: ScaleTrackingSettings = {
  configured: true,
  store_id: '3',
  permissions: ['manage'],
  rule: { ...usualScaleRule, prefixes: ['20', '26'] },
  sync_mode: 'active',
  grants: { 100482: ['read'] },
  grant_accounts: person('100482', 'Carlos <b>'),
  suggested_accounts: person('100977', '王丽'),
};

const field = <Field extends HTMLElement = HTMLInputElement>(name: string): Field =>
  element<Field>(`#scaleRuleForm [name="${name}"]`);
const grants = (): HTMLTextAreaElement => field<HTMLTextAreaElement>('grants');
const chip = (name: string): HTMLElement => {
  const found = [...document.querySelectorAll<HTMLElement>('#scalePeople button')];
  return found.find(({ textContent }) => textContent.includes(name)) ?? element('#missing');
};
const save = (): void => element('#scaleRuleForm [type="submit"]').click();
/**
 * Just the requests to the settings path, with their body parsed, so previews don't count as
 * saving.
 */
const saved = () =>
  api.mock.calls
    .filter(([path]) => path === `${scaleLabelPath}${scaleLabelPaths.settings}`)
    .map(([, { method, body }]) => ({ method, body: JSON.parse(String(body)) }));

beforeEach(() => {
  document.body.innerHTML = `<p id="scaleMessage" hidden></p>${settings}`;
  element('#scaleSettings').hidden = false;
  element<HTMLDetailsElement>('#scaleSettings').open = true;
  // Also drops replies queued by an earlier test; by default each request succeeds with null.
  api.mockReset().mockResolvedValue(null);
  provide({
    api: api as typeof services.api,
    currentScopedIdentity: () =>
      ({ account_key: 'ana', store_id: '3', resource_id: '7' }) as ReturnType<typeof services.currentScopedIdentity>,
    // Stands in for loading the page again: it fills the form from the unchanged shop. This is why
    // the ticks are gone after saving in the first test.
    activateScalePage: async () => services.fillScaleSettings(shop),
  });
  scalePage.scope = scaleScope();
  scalePage.config = shop;
  startScaleSetup();
  services.fillScaleSettings(shop);
});

test('settings are saved as they stand, and the next time both confirmations are asked for again', async () => {
  expect([field('prefixes').value, grants().value]).toEqual(['20,26', '100482：查看']);
  // Mixed commas, spaces and empty pieces, which must come out as 20, 26 and 27.
  field('prefixes').value = ' 20，26 27,, ';
  field('amount_length').value = '4';
  field('confirmed').click();
  field('verified_sales').click();
  save();
  // The message comes after the request and the refill, so waiting for it makes the checks below
  // valid.
  await vi.waitFor(() => expect(element('#scaleMessage').textContent).toBe('设置已保存。'));
  expect(saved()).toEqual([
    {
      method: 'PUT',
      body: {
        rule: { ...usualScaleRule, prefixes: ['20', '26', '27'], amount_length: 4 },
        confirmed: true,
        verified_sales: true,
        sync_mode: 'active',
        grants: { 100482: ['read'] },
      },
    },
  ]);
  // Saving without new ticks must not repeat the earlier confirmations.
  expect([field('confirmed').checked, field('verified_sales').checked]).toEqual([false, false]);
});

test('people are given rights by name, and lose them so', () => {
  // The chip is found by its visible text, which contains "<b>" only if the name was escaped.
  expect([chip('Carlos <b>').ariaPressed, chip('王丽').ariaPressed]).toEqual(['true', 'false']);
  chip('王丽').click();
  expect([grants().value, chip('王丽').ariaPressed]).toEqual(['100482：查看\n100977：查看，扫码', 'true']);
  // Carlos had a line from the start, so the press removes it and leaves the other person's alone.
  chip('Carlos').click();
  expect(grants().value).toBe('100977：查看，扫码');
});

test('rights that can’t be read are never sent, and what was typed stays', async () => {
  // Without a colon the line names nobody, so reading it throws.
  grants().value = '100482 查看';
  save();
  await vi.waitFor(() => expect(element('#scaleMessage').textContent).toContain('员工权限格式'));
  // No request at all was made, not merely none to the settings path.
  expect([grants().value, api.mock.calls]).toEqual(['100482 查看', []]);
});

test('a scanned label is read by the rule as it stands, and nothing is saved by the scanner’s Enter', async () => {
  // 125000 in minor units is shown as 1.250, with a no-break space after the currency sign.
  api.mockResolvedValueOnce({ amount_minor: 125_000, product_name: '', product_code: '2001234' });
  element('#scaleTryCode').focus();
  // A hand scanner types the digits and then Enter, which in a form could submit it; here it has
  // to try the rule instead.
  await userEvent.keyboard('2001234012508{Enter}');
  const result = element('#scaleTryResult');
  await vi.waitFor(() => expect(result.textContent).toBe('读到商品代码 2001234，金额 $\u00a01.250，请和标签对照。'));
  // The second trial is refused, and the server's message must replace the earlier result.
  api.mockRejectedValueOnce(new ApiError(400, { message: '条码的最后一位对不上' }));
  element('#scaleTryRule').click();
  await vi.waitFor(() => expect(result.textContent).toBe('条码的最后一位对不上'));
  // Neither Enter nor the key for trying has sent the settings.
  expect(saved()).toEqual([]);
});
