import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { services } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { barcode, openPanels, showProduct, text } from '../panels-under-test';

const reply = {
  reference_price: 3250,
  sample_count: 12,
  minimum_samples: 3,
  too_few_samples: false,
  description: '相同条码',
  sources: [{ name: '<b>A</b>', price: 3200, date: '2026-03-01' }],
};

const value = (): string => text('#posEditorReferencePrice');
const status = (): string => text('#posEditorReferenceMeta');
const press = (): void => element('#togglePosReference').click();

function open() {
  const page = openPanels();
  // The option has no value of its own, so its text `s 1` counts, and its space comes back as %20
  // in the path. Without a chosen store no lookup would go out.
  document.body.insertAdjacentHTML('beforeend', '<select id="priceStoreSelect"><option>s 1</option></select>');
  return page;
}

// Timers alone are faked, so the typing pause can be stepped through while promises settle as
// usual.
beforeEach(() => vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => vi.useRealTimers());

test('a barcode that is being typed is looked up once, after the last digit', () => {
  // The panel is still closed here, so scheduling sets no timer and nothing is sent.
  const { requests } = open();
  services.scheduleEditorReferencePrice();
  vi.runAllTimers();
  expect(requests).toEqual([]);

  showProduct('12345', 'create');
  press();
  expect(status()).toMatch(/6 至 32 位/);
  for (const code of ['123456', '1234567', '12345678']) {
    showProduct(code, 'create');
    services.scheduleEditorReferencePrice();
    // One millisecond short of the pause of 350. The next code clears this timer, so 123456 and
    // 1234567 are never asked for.
    vi.advanceTimersByTime(349);
  }
  expect(requests).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(requests.map(({ path }) => path)).toEqual(['/api/reference-prices/12345678?store_id=s%201']);
});

test('the price stands beside what it rests on', async () => {
  const { requests } = open();
  press();
  await requests[0]?.answer(reply);
  expect(value()).toBe('$ 3.250,00');
  expect(status()).toContain('12 个价格（相同条码）');
  // The tags in the shop's name are expected as plain text, not as an element.
  expect(text('.pos-reference-sources')).toContain('<b>A</b>$ 3.200,00');
});

test('a closed panel drops what it was waiting for, and the other one may open', async () => {
  const calculateSecondRetailSuggestion = vi.fn(async () => {});
  const { requests } = open();
  // The panel looks this service up at the moment it opens, so replacing it before the click is
  // enough.
  Object.assign(services, { calculateSecondRetailSuggestion });
  press();
  element('#togglePosSecondRetail').click();
  // The answer comes after the reset has raised the request number, so it must not be shown.
  await requests[0]?.answer(reply);
  expect([value(), status()]).toEqual(['—', '']);
  expect(element('#posEditorReferenceField').matches('.hidden')).toBe(true);
  expect(element('#posEditorSecondRetail').matches('.hidden')).toBe(false);
  expect(calculateSecondRetailSuggestion).toHaveBeenCalledOnce();
});

test.each([
  [{ reference_price: null, too_few_samples: true }, /至少要有 3 个/],
  [{ reference_price: null, too_few_samples: false }, /还没有共享/],
])('without a price the panel says why: %o', async (answer, why) => {
  const { requests } = open();
  press();
  await requests[0]?.answer(answer);
  expect([value(), status()]).toEqual(['暂无参考价', expect.stringMatching(why)]);
});

test('only a failure that the user asked for is announced, and an unknown product is none', async () => {
  const { requests, said } = open();
  press();
  await requests[0]?.fail(new Error('门店电脑没有响应'));
  expect([status(), said]).toEqual([expect.stringContaining('门店电脑没有响应'), []]);
  // The first lookup came from opening the panel and stays quiet. The retry button calls without
  // `automatic`, so the same failure is now announced as well.
  element('#posEditorReferenceMeta button').click();
  await requests[1]?.fail(new Error('门店电脑没有响应'));
  expect(said).toEqual(['门店电脑没有响应']);
  element('#posEditorReferenceMeta button').click();
  // The code decides, not the message. The count of announcements therefore stays at 1.
  await requests[2]?.fail(Object.assign(new Error('随便怎么写'), { code: 'PRODUCT_UNKNOWN' }));
  expect([status(), said.length]).toEqual(['其他门店没有这件商品', 1]);
  expect(requests.every(({ path }) => path.includes(barcode))).toBe(true);
});
