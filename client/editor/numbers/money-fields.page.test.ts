/*
 * Checks in a browser page that prices and quantities keep their value while they are shown,
 * clicked, typed and left. Most tests run once for each host, because the plain page, the desktop
 * shell and the phone app write numbers differently. The numbers that the services read back are
 * compared as well as the texts, since a wrong reading of a comma or a dot changes a price a
 * thousandfold.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { services } from '../../core/services';
import { startDecimalFields } from '../../ui/numbers/decimal-handlers';
import { pretendHost } from '../../ui/page-under-test';
import { field, openForm } from '../form-under-test';

/** The apps' own number rules begin once in a page and stay: the plain browser comes first. */
const hosts = ['', 'VarnoWindows/2.0', 'VarnoAndroid/3.0'];

function enterHost(token: string): void {
  pretendHost(token);
  // Starting them a second time would bind the handlers again.
  if (token && !window.VarnoArgentinaNumbers) startDecimalFields();
}

test.each(hosts)('a price that is only looked at stays what it is [%s]', async (host) => {
  enterHost(host);
  openForm();
  const prices = { carton_price: 1234567.89, cost_price: 10.13, retail_price: 1234, promotion_price: 1234.5 };
  for (const [name, price] of Object.entries(prices)) {
    services.setPosMoneyField(field(name), price);
    await userEvent.click(field(name));
    // Read once in the editing form and once after the blur: 1234 is shown as "1.234" and must not
    // come back as 1.234.
    expect([name, services.getPosMoneyNumber(field(name))]).toEqual([name, price]);
    field(name).blur();
    expect([name, services.getPosMoneyNumber(field(name))]).toEqual([name, price]);
  }
});

test.each(hosts)('what is typed into a price is read as people mean it [%s]', async (host) => {
  enterHost(host);
  openForm();
  const type = async (keys: string): Promise<(number | null)[]> => {
    const input = field('retail_price');
    await userEvent.clear(input);
    await userEvent.type(input, keys);
    // Read before and after the blur, because leaving the field rewrites its text.
    const typed = services.getPosMoneyNumber(input);
    input.blur();
    return [typed, services.getPosMoneyNumber(input)];
  };
  expect(await type('1234,5')).toEqual([1234.5, 1234.5]);
  expect(await type('1234.56')).toEqual([1234.56, 1234.56]);
  expect(await type('3189')).toEqual([3189, 3189]);
  expect(await type(',5')).toEqual([0.5, 0.5]);
});

test.each([
  ['', '1.234,5', '1234.5', '1,234', 1234],
  ['VarnoAndroid/3.0', '1.234,50', '1234,50', '1,234', 1.234],
])('the host [%s] shows %s and edits %s', (host, shown, edited, typed, price) => {
  pretendHost(host);
  openForm();
  const input = field('retail_price');
  services.setPosMoneyField(input, 1234.5);
  expect(input.value).toBe(shown);
  services.rawPosMoneyField(input);
  expect(input.value).toBe(edited);
  // In the browser a comma before three digits groups thousands; on the phone it is the decimal
  // mark.
  expect(services.parsePosMoneyValue(typed)).toBe(price);
  expect(services.parsePosMoneyValue(10.129)).toBe(10.129);
});

test.each(hosts)('what is no price stays in its field, to be put right [%s]', (host) => {
  enterHost(host);
  openForm();
  const input = field('cost_price');
  input.value = '1.460.5';
  services.formatPosMoneyField(input);
  services.rawPosMoneyField(input);
  // Neither call may empty or rewrite a text that can't be read.
  expect([input.value, services.getPosMoneyNumber(input)]).toEqual(['1.460.5', null]);
});

test.each(hosts)('a stored price with three decimals never becomes a thousand times as much [%s]', (host) => {
  enterHost(host);
  openForm();
  services.setPosMoneyField(field('cost_price'), 10.129);
  services.formatPosMoneyField(field('cost_price'));
  // The field gets two decimals: "10,129" would be read back in the browser as 10129.
  expect(services.getPosMoneyNumber(field('cost_price'))).toBe(10.13);
});

// The plain browser is left out, because there these are its own number fields.
test.each(hosts.slice(1))('quantities are read in the form that the app gives them [%s]', async (host) => {
  enterHost(host);
  openForm();
  for (const [keys, number] of [
    ['1000', 1000],
    ['1,5', 1.5],
    ['0,0001', 0.0001],
  ] as const) {
    await userEvent.clear(field('specification'));
    await userEvent.type(field('specification'), keys);
    field('specification').blur();
    expect(services.posEditorNumber(field('specification').value)).toBe(number);
  }
  // An empty quantity is no number on the phone but 0 in the desktop shell, as Number('') gives.
  expect(services.posEditorNumber('')).toBe(host.includes('Android') ? Number.NaN : 0);
});
