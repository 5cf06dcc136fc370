/*
 * Tests how the label page loads: whose labels these are, which printers there are, which of them
 * is chosen, and what is said when one of these steps fails. The tests sign in and set answers
 * through the bridge of workbench-under-test, call initialise() or syncLabelPageContext(), and
 * then look at the shared `page` state, the requests sent and the DOM. Before each test the state
 * and the markup are made anew. The last group repeats the setup as a phone, where loading also
 * depends on whether somebody looks at the page.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { immediateCall } from '../phone-port/calls';
import { beginPhone, beltProfile, phoneScope } from '../phone-under-test';
import { setDefaultPrinter } from '../workbench-printer/profile-choice';
import { page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { defaultPrinterKey } from '../workbench-state/stored';
import {
  answers,
  beginLabels,
  cashDesk,
  printerProfile,
  scopeOf,
  sentTo,
  signInToLabels,
} from '../workbench-under-test';
import { syncLabelPageContext } from './context-watch';
import { initialise } from './loading';
import markup from './panel.html?raw';
import { followShowing } from './showing';
import { templatesHost } from './template-library';

/**
 * The expected values in the template test stand in this same order.
 */
const form = ['lpWidth', 'lpHeight', 'lpMargin', 'lpDetection', 'lpNameFont', 'lpPriceFont', 'lpSpecFont'];
const value = (id: string) => element<HTMLInputElement>(`#${id}`).value;
const twoProfiles = () => [printerProfile(), printerProfile({ id: 'profile-2', queue_name: 'Oficina' })];

beforeEach(() => {
  beginLabels();
  const selects = ['lpProfile', 'lpTarget', 'lpQueue'].map((id) => `<select id="${id}"></select>`);
  const inputs = form.map((id) => `<input id="${id}">`);
  // The fields of the printer's form are added to the panel by hand, so that the tests can read by
  // id what a profile or a template has put into them.
  document.body.innerHTML = `<section id="labels">${markup}${[...selects, ...inputs].join('')}</section>`;
  vi.stubGlobal('VarnoLabelTemplates', undefined);
});

test('who asks while the page loads waits for the same answers', async () => {
  // The second call gets the promise of the first, and the third finds the page initialised. That
  // is why a single request for the scope is expected.
  await Promise.all([initialise(), initialise()]);
  await initialise();
  expect([page.initialised, sentTo('scope').length, page.targets]).toEqual([true, 1, [cashDesk]]);
});

test('another database chosen meanwhile is loaded in its place', async () => {
  let answer = (_scope: unknown) => {};
  // Holds the answer for database 7 back until the test releases it, which happens after 8 has
  // been loaded. The late answer must then change neither the scope nor the status line.
  answers.set('scope', () => new Promise((resolve) => (answer = resolve)));
  const before = initialise();
  signInToLabels('8');
  answers.set('scope', scopeOf('8'));
  await syncLabelPageContext();
  answer(scopeOf('7'));
  await before;
  expect([page.scope?.resource_id, page.initialised, page.statusText]).toEqual(['8', true, '']);
});

test('a shop that another window has chosen is loaded once the page is connected to it', async () => {
  await initialise();
  // While a former database is named, belongsToSomebody() says no: the old state is dropped, but
  // initialise() returns without asking for anything.
  signInToLabels('8', { former_resource_id: '7' });
  await syncLabelPageContext();
  expect([page.scope, page.initialised]).toEqual([null, false]);
  signInToLabels('8');
  answers.set('scope', scopeOf('8'));
  await syncLabelPageContext();
  expect([page.scope?.resource_id, page.initialised]).toEqual(['8', true]);
});

test('what could not be read is said once and read again', async () => {
  answers.set('targets', new Error('网络中断'));
  answers.set('profiles', new Error('网络中断'));
  await initialise();
  const retry = element<HTMLButtonElement>('#lpRetry');
  // Both reads fail with the same words, and loadPrinters() joins only the different ones. Two
  // different messages would stand side by side.
  expect(page.statusText).toBe('网络中断；也可以点击“重新加载”再试。');
  expect([page.initialised, retry.hidden]).toEqual([false, false]);
  answers.set('targets', { targets: [] });
  answers.set('profiles', { profiles: [] });
  // Needs `force`, because after a failure isDue() holds back until somebody presses the key.
  await syncLabelPageContext({ force: true });
  expect([page.initialised, retry.hidden, page.statusText]).toEqual([true, true, '']);
});

test('a phone, whose status stands elsewhere, loads by itself once the connection is back', async () => {
  answers.set('scope', new Error('网络中断'));
  await initialise();
  // The watch for the connection hangs on the retry key, so a hidden status line must not keep the
  // page from loading again.
  element('#lpStatus').hidden = true;
  answers.set('scope', scopeOf('7'));
  window.dispatchEvent(new Event('varno:catalog-connected'));
  await vi.waitFor(() => expect(page.initialised).toBe(true));
});

test('what became of the last job is still to be read once the page has loaded', async () => {
  // load() calls this after choosing the printer, which empties the status line. In the opposite
  // order this message would be lost.
  provide({ restoreLabelJob: async () => setStatus('这次打印任务已不存在。', true) });
  await initialise();
  expect([page.profile?.id, page.statusText]).toEqual(['profile-1', '这次打印任务已不存在。']);
});

test('who may not print is told so, and asks for nothing more', async () => {
  answers.set('scope', { ...scopeOf('7'), can_print: false });
  await initialise();
  expect(element('#lpObstacle').hidden).toBe(false);
  // load() ends after the scope when printing isn't allowed, so neither computers nor profiles are
  // read.
  expect(sentTo('targets')).toEqual([]);
});

test('whose right to print was taken meanwhile is told so when he comes back', async () => {
  // This load also takes back the obstacle of the test before. obstacle.ts remembers what it last
  // showed, beyond the life of the markup, and doesn't draw the same obstacle twice.
  await initialise();
  answers.set('scope', { ...scopeOf('7'), can_print: false });
  element('#labels').classList.add('active');
  followShowing();
  await vi.waitFor(() => expect(element('#lpObstacle').hidden).toBe(false));
});

test('the default printer is there again the next time, on this device and for this user alone', async () => {
  answers.set('profiles', { profiles: twoProfiles() });
  await initialise();
  // With two profiles and no default kept, there is neither a default nor an only printer to
  // choose.
  expect(page.profile).toBeNull();
  setDefaultPrinter('profile-2');
  expect([page.profile?.id, value('lpQueue'), value('lpWidth')]).toEqual(['profile-2', 'Oficina', '60']);
  signInToLabels('8');
  answers.set('scope', scopeOf('8'));
  // The two scopes differ in resource_id alone. That is enough for another storage key, so the
  // choice made for 7 isn't found for 8 but is still there on the way back.
  await syncLabelPageContext();
  expect(page.profile).toBeNull();
  signInToLabels('7');
  answers.set('scope', scopeOf('7'));
  await syncLabelPageContext();
  expect(page.profile?.id).toBe('profile-2');
});

test.each(['{"version":2,"profile_id":"profile-1"}', '{"version":1,"profile_id":7}', 'no record'])(
  'a default printer kept as %s is said to be unreadable, and the page can be used',
  async (kept) => {
    localStorage.setItem(defaultPrinterKey(scopeOf('7')), kept);
    await initialise();
    // The shop has a single profile here, yet it isn't chosen in place of the unreadable one: the
    // page loads, says what is wrong and leaves the choice open.
    expect([page.initialised, page.profile, page.statusIsError]).toEqual([true, null, true]);
  },
);

test('a full device says that it did not keep the default printer', async () => {
  await initialise();
  const store = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('QuotaExceededError');
  });
  setDefaultPrinter('profile-1');
  // Restored before the expectation, so that a failure there doesn't leave storage broken for the
  // tests that follow.
  store.mockRestore();
  expect(page.statusText).toBe('默认打印机未保存，请检查本机存储后重试。');
});

test('a template put into the form for once turns the paper with it, and waits to be saved', async () => {
  await initialise();
  const template = {
    id: 't',
    name: '货架',
    width: 60,
    height: 40,
    margin: 2,
    nameFont: 14,
    priceFont: 40,
    specFont: 9,
  };
  const paper = { width_mm: 210, height_mm: 297, margin_mm: 5, orientation: 'landscape' as const };
  const layout = {
    schema: 1 as const,
    paper,
    label: { width_mm: 60, height_mm: 40 },
    grid: { rows: 4, columns: 4 },
    objects: [],
  };
  templatesHost.apply({ ...template, design_layout: layout });
  // The paper of the layout counts, not the template's own 60 × 40 with margin 2. It is 210 × 297
  // in landscape, so the form shows 297 wide and 210 high with margin 5, while the font sizes come
  // from the template.
  expect(form.map(value)).toEqual(['297', '210', '5', 'continuous', '14', '40', '9']);
  expect([page.temporaryTemplate, page.settingsChanged]).toEqual([true, true]);
  // The sizes are given as the form shows them, already turned; the layout comes back with its
  // paper still 210 × 297 and its orientation beside it.
  expect(templatesHost.current()).toEqual({
    ...{ width: 297, height: 210, margin: 5, nameFont: 14, priceFont: 40, specFont: 9 },
    design_layout: layout,
  });
});

test('a shop with one printer has nothing to choose', async () => {
  await initialise();
  expect(page.profile?.id).toBe('profile-1');
});

describe('in the phone app', () => {
  beforeEach(() => {
    vi.stubGlobal('VarnoAndroid', {});
    beginPhone();
  });
  afterEach(() => {
    // A stubbed global outlasts its test unless it is taken back, and tests outside this group are
    // not meant to run as a phone.
    vi.stubGlobal('VarnoAndroid', undefined);
    vi.stubGlobal('VarnoPrinters', undefined);
  });

  test.each([
    ['belt', [phoneScope().device_id], 0],
    ['office', [phoneScope().device_id, cashDesk.id], 1],
  ])(
    'the phone itself prints; the computers are asked for only where one is the default: %s',
    async (id, ids, requests) => {
      // Kept before loading, since readTargets() decides by it. "belt" is no computer's printer,
      // so the phone alone is listed and nothing is asked; "office" is a WINDOWS_QUEUE, so the
      // computers are fetched and follow the phone.
      localStorage.setItem(defaultPrinterKey(phoneScope()), JSON.stringify({ version: 1, profile_id: id }));
      answers.set('profiles', { profiles: [beltProfile(), printerProfile({ id: 'office' })] });
      await initialise();
      expect([page.targets.map((target) => target.id), sentTo('targets').length]).toEqual([ids, requests]);
      expect([page.profile?.id, value('lpTarget')]).toEqual([id, id === 'belt' ? ids[0] : cashDesk.id]);
    },
  );

  test('the page is loaded once somebody looks at it', async () => {
    // Without `force`, a phone loads only when isLabelPageShown() is true, and that needs the
    // class `active` on the section.
    await syncLabelPageContext();
    expect(page.initialised).toBe(false);
    element('#labels').classList.add('active');
    await syncLabelPageContext();
    expect(page.initialised).toBe(true);
  });

  test('a screen that grows dark ends the waits for the printer, whatever page is shown', async () => {
    await initialise();
    followShowing();
    // Left waiting on purpose; the section never becomes `active` here, so the wait has to end by
    // the dark screen alone.
    const search = immediateCall('scan', { mode: 'classic' });
    const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
    document.dispatchEvent(new Event('visibilitychange'));
    visibility.mockRestore();
    await expect(search).rejects.toThrow('已离开打印页面');
  });
});
