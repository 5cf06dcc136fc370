/*
 * Runs the phone's list in a page that takes itself for the phone app, from the global render call
 * to the finished rows and the account card. startPhoneList is called once, and its observers and
 * listeners stay for all tests. Tests that depend on them therefore wait after changing the page.
 * One table checks the arithmetic of the amounts without the page.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import type { MPPaymentRecord } from '../../../contract/payment-notices';
import { element, nextFrame, pretendHost } from '../../ui/page-under-test';
import panel from '../console/panel.html?raw';
import { payment } from '../console-under-test';
import { fittingSize, widthLimit } from './amount-fit';
import { startPhoneList } from './start';

const content = (): HTMLElement => element('#mpViewContent');

function show(...records: Partial<MPPaymentRecord>[]): void {
  // Goes through the global that startPhoneList sets; payment fills in what a record leaves out.
  const list = window.VarnoMPActivity?.render(records.map(payment)) ?? '';
  content().innerHTML = `<div class="mp-main-grid" style="width: 360px">${list}</div>`;
}

beforeAll(() => {
  // Host and panel must stand before startPhoneList: it asks for the phone shell at once, and
  // looks the account card up a single time.
  pretendHost('VarnoAndroid/2.0');
  document.documentElement.classList.add('android-native-shell');
  document.body.innerHTML = `<section id="mpBroadcast" class="active">${panel}</section>`;
  startPhoneList();
});
beforeEach(() => content().replaceChildren());

test('a row opens its movement, whatever the other party is called', () => {
  const counterparty_name = '<img src=x onerror="alert(1)">';
  // An expense, because the list leaves out who paid an income.
  show({ id: '"5"', merchant_id: '7', direction: 'expense', status: 'rejected', counterparty_name });
  const row = element('.mp-activity-row');
  expect(row.dataset).toMatchObject({ mpDetail: '"5"', mpId: '"5"', mpMerchant: '7' });
  expect(row.className).toBe('mp-activity-row is-rejected is-abnormal');
  expect(element('.mp-activity-title').textContent).toBe(counterparty_name);
  expect(row.ariaLabel?.replace(/\s/g, ' ')).toBe(
    `${counterparty_name}，二维码付款，- $ 1.500，12:04，失败，查看交易详情`,
  );
});

test('a range without movements says so', () => {
  show();
  expect(content().textContent).toBe('所选范围暂无收支记录');
});

test('a picture that cannot be drawn gives way to the drawing below it', async () => {
  // The first bytes are those of a PNG, so partyPicture lets it through, but no drawable image
  // follows.
  show({ counterparty_avatar_data: `data:image/png;base64,${btoa('\x89PNG\r\n\x1a\n1234')}` });
  await expect.poll(() => document.querySelector('[data-mp-activity-avatar]')).toBeNull();
  expect(element('.mp-activity-avatar .icon')).toBeTruthy();
});

test('a long amount gets smaller and leaves room for the title', async () => {
  show({ amount_minor: 100 }, { amount_minor: 123_456_789_012_345 });
  // The fitting is put off to an animation frame.
  await nextFrame();
  const [short = 0, long = 0] = [...document.querySelectorAll<HTMLElement>('.mp-activity-amount')].map((amount) =>
    Number.parseFloat(amount.style.fontSize),
  );
  expect([short, long < 18]).toEqual([18, true]);
  expect(element('.mp-main-grid').classList.contains('mp-activity-grid')).toBe(true);
});

// Second row: 390 × 0.4 is 156, less than 160 and 364 × 0.48; 18 × 155 / 200 is 13.95, cut to
// 13.9. Fifth row: 270 × 8 / 18 + 2 is 122, and 18 × 121 / 270 is 8.07, cut to 8.
test.each([
  [390, 364, 100, 156, 18],
  [390, 364, 200, 156, 13.9],
  [600, 560, 200, 160, 14.3],
  [340, 320, 200, 95, 8.4],
  [340, 320, 270, 122, 8],
  [340, 180, 270, 86.4, 8],
])('in a window of %d, a row of %d and an amount of %d leave %d for it', (window, row, text, limit, size) => {
  expect(widthLimit(window, row, text)).toBeCloseTo(limit);
  expect(fittingSize(widthLimit(window, row, text), text)).toBe(size);
});

test('another account can be chosen in the card as soon as there is one', async () => {
  const select = element<HTMLSelectElement>('.mp-account-card .mp-account-switch #mpMerchant');
  const isOffered = async (...accounts: string[]): Promise<boolean> => {
    // The empty first option is no account, so 7 alone leaves nothing to switch to.
    select.replaceChildren(...['', ...accounts].map((id) => new Option(id, id)));
    await nextFrame();
    return !element('.mp-account-switch').hidden;
  };
  expect([await isOffered('7'), await isOffered('7', '8')]).toEqual([false, true]);
  expect(element('.mp-account-copy').lastElementChild?.id).toBe('mpBanner');
});
