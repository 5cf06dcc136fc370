import { beforeEach, expect, test, vi } from 'vitest';
import '../sales/services';
import '../tools/services';
import { areaReady, loadLaterAreas, provideLater, publishLater } from './later-areas';
import { provide, services } from './services';

declare const __RELEASE_VERSION__: string;

/**
 * `vi.mock` is moved above the imports, so the mock that its factory uses must be hoisted too.
 */
const load = vi.hoisted(() => vi.fn());
vi.mock('./on-demand', () => ({ loadOnDemand: load }));

const opened: string[] = [];
const sales = {
  release: __RELEASE_VERSION__,
  start: () => provide({ loadSalesTarget: async (target) => void opened.push(target) }),
};

beforeEach(() => {
  load.mockReset();
  Object.assign(services, { scopedCapabilityRuntime: { apply: vi.fn() } });
});

test('a call loads the area and reaches it; after a failed load the next one tries again', async () => {
  load.mockRejectedValueOnce(new TypeError('Failed to fetch dynamically imported module'));
  // Three loads in turn: no connection, a file of another release, and a good one. Both failures
  // are forgotten, so the next call loads again.
  load.mockResolvedValueOnce({ ...sales, release: '0' }).mockResolvedValue(sales);
  provideLater('batch-prices', 'loadSalesTarget');
  await expect(services.loadSalesTarget('documents')).rejects.toThrow(/^这项功能没有加载成功，请检查网络后再试。$/);
  await expect(services.loadSalesTarget('documents')).rejects.toThrow('刷新页面');
  // Both calls wait for the same load, which makes three in all, not four.
  await Promise.all([services.loadSalesTarget('documents'), services.loadSalesTarget('details')]);
  expect(opened).toEqual(['documents', 'details']);
  expect(load).toHaveBeenCalledTimes(3);
});

test('a page says that it is being opened, also where the area can’t be loaded, and opens as it was asked to', async () => {
  // The template must be the panel's first child, or the panel doesn't count as a page of this
  // area.
  document.body.innerHTML =
    '<section class="tab-panel" id="boxCalculator"><template data-area="calculators"></template></section>';
  const isBusy = (): boolean => document.querySelector('#boxCalculator')?.ariaBusy === 'true';
  publishLater('calculators', 'LumatraBoxCalculator', 'boxCalculator');
  const open = () => window.LumatraBoxCalculator?.activate({ mode: 'multiply' });
  load.mockRejectedValueOnce(new TypeError('Failed to fetch dynamically imported module'));
  await expect(open()).rejects.toThrow('没有加载成功');
  expect([isBusy(), document.body.textContent]).toEqual([false, '这项功能没有加载成功，请检查网络后再试。']);
  // The note about the first failure stands before the template by now. It is removed before the
  // pages are looked up, so the panel is found again.
  load.mockResolvedValueOnce({ ...sales, release: '0' });
  await expect(open()).rejects.toThrow('刷新页面');
  expect(document.querySelector('[role="alert"] button')?.textContent).toBe('刷新页面');

  const activate = vi.fn();
  load.mockResolvedValue({ ...sales, start: () => Object.assign(window, { LumatraBoxCalculator: { activate } }) });
  const opening = open();
  expect(isBusy()).toBe(true);
  await opening;
  // Called once, not twice: asking for the page again dropped the opening that was remembered
  // after the first failure.
  expect([isBusy(), activate.mock.calls]).toEqual([false, [[{ mode: 'multiply' }]]]);
  expect(document.body.textContent).toBe('');
});

test('a page that couldn’t be opened opens once its area has come by itself', async () => {
  document.body.innerHTML =
    '<section class="tab-panel" id="calendar"><template data-area="calendar"></template></section>';
  const activate = vi.fn(async () => {});
  const calendar = { ...sales, start: () => Object.assign(window, { VarnoCalendar: { activate } }) };
  load.mockRejectedValueOnce(new TypeError('Failed to fetch dynamically imported module')).mockResolvedValue(calendar);
  publishLater('calendar', 'VarnoCalendar', 'calendar');
  await expect(window.VarnoCalendar?.activate()).rejects.toThrow('没有加载成功');
  expect(document.body.textContent).toContain('没有加载成功');
  // Nobody asks for the page here: the load itself runs the remembered opening, provided the panel
  // is visible.
  await areaReady('calendar');
  expect([document.body.textContent, activate.mock.calls.length]).toEqual(['', 1]);
});

test('an area finds its markup in the page, and what the user may not see is hidden once it has started', async () => {
  document.body.innerHTML = '<template data-area="team"><b id="staff"></b></template>';
  const steps: string[] = [];
  services.scopedCapabilityRuntime.apply = () => {
    steps.push('hidden');
    return null;
  };
  // `querySelector` doesn't look inside templates, so 'staff' shows that the markup was inserted
  // before the start.
  load.mockResolvedValue({ ...sales, start: () => steps.push(document.querySelector('#staff')?.id ?? 'missing') });
  await areaReady('team');
  expect(steps).toEqual(['staff', 'hidden']);
});

test('an area that a bad line kept away comes later by itself, and holds up no other meanwhile', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'requestIdleCallback'] });
  const start = vi.fn();
  let isBad = true;
  let answer = (): void => {};
  load.mockImplementation(async (name: string) => {
    if (isBad && name === 'phone-copying') throw new TypeError('Failed to fetch dynamically imported module');
    // Hangs until `answer` is called, like a request whose reply is lost.
    if (name === 'sales') await new Promise<void>((resolve) => (answer = resolve));
    return { ...sales, start: name === 'phone-copying' ? start : () => {} };
  });
  void loadLaterAreas(Promise.resolve());
  // Long enough for the 3 seconds that the next areas wait for `sales`; after that they load
  // without it, down to `tutorial`, the last in the list.
  await vi.advanceTimersByTimeAsync(8000);
  expect(load).toHaveBeenLastCalledWith('tutorial');
  isBad = false;
  // The retry is only scheduled once every area of the round has settled, so `sales` must finish
  // first. The 11 seconds then cover the 10 until the retry.
  answer();
  await vi.advanceTimersByTimeAsync(11_000);
  expect(start).toHaveBeenCalledOnce();
  vi.useRealTimers();
});
