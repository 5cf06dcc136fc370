import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { LabelLayout } from '../../../contract/label-layout';
import type { PrinterProfile, ProfileSave } from '../../../contract/label-print';
import type { PrinterState } from '../../core/host/bridges';
import type { ApiOptions } from '../../core/requests/options';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { leavePhonePort } from '../phone-port/calls';
import { phoneTarget } from '../phone-port/phone';
import {
  beginPhone,
  beltAddress,
  beltProfile,
  phoneAnswers,
  phoneCallsOf,
  phoneScope,
  printerState,
} from '../phone-under-test';
import { defaultPrinterId } from '../workbench-printer/default-printer';
import { renderProfiles } from '../workbench-printer/profile-choice';
import { page } from '../workbench-state/page';
import { answers, beginLabels, cashDesk, printerProfile, sentTo } from '../workbench-under-test';
import { stopWatchingPrinter } from './connection';
import { updatePhonePrinterControls } from './controls';
import { ensureKindProfiles } from './kind-profiles';
import markup from './panel.html?raw';
import { startPhonePrinters } from './start';

const field = (id: string) => element<HTMLInputElement>(`#${id}`);
/**
 * Looks at real visibility, so a hidden parent counts as well as the element itself.
 */
const isShown = (id: string) => element(`#${id}`).checkVisibility();
/**
 * Names stand in b elements, in the order of the list, so this checks sorting, too.
 */
const namesIn = (list: string) => [...document.querySelectorAll(`#${list} b`)].map(({ textContent }) => textContent);

/**
 * A device is nearby and not paired unless a test spreads other values over it.
 */
const device = (id: string, name: string, tail: string) =>
  ({ id, name, tail, mode: 'classic', bonded: false, discovered: true }) as const;
const devices = [device('belt', 'Etiquetadora Q2', 'A1:4F'), device('hm', 'HM-A300L', '07:C2')];
const away = { connected_id: '', bluetooth_address: '' };

/** What the phone's app says whenever it is asked. */
let state: PrinterState;
/**
 * Changes only what the app will answer next. The page learns of it when it asks, or when load
 * copies it.
 */
const become = (changes: Partial<PrinterState>): PrinterState => {
  state = { ...state, ...changes };
  return state;
};

/**
 * Replaced rather than changed in place, so arrays handed out earlier keep their contents.
 */
let stored: PrinterProfile[];
/**
 * Acts as the server's save: the version is the count of stored profiles plus one, so the first
 * gets '1', and a profile with the same id takes the place of the old one.
 */
function save({ profile }: ProfileSave): PrinterProfile {
  const saved = printerProfile({ ...profile, version: `${stored.length + 1}` });
  stored = [...stored.filter(({ id }) => id !== saved.id), saved];
  return saved;
}

const press = async (selector: string): Promise<void> => {
  const target = element(selector);
  // A scripted click also reaches a hidden element, so this makes sure that a person could have
  // pressed the button.
  expect([target.matches(':disabled'), target.checkVisibility()]).toEqual([false, true]);
  target.click();
  // Returns only when the page is no longer busy, so the next step meets buttons that are unlocked
  // again.
  await vi.waitFor(() => expect(page.busy).toBe(false));
};

/**
 * Puts profiles and the phone's present state straight into the page, without a request. A test
 * that needs a connection has to call become before it.
 */
function load(...profiles: PrinterProfile[]): void {
  stored = profiles;
  // The phone's target can be null, which mustn't land in the list of targets.
  const targets = [phoneTarget()].filter((target) => target !== null);
  Object.assign(page, { initialised: true, targets, profiles, phoneStatus: state });
  renderProfiles();
  updatePhonePrinterControls();
}

beforeEach(() => {
  // Only timeouts are faked. Tests move the waiting time themselves, while promises run on as
  // usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  beginLabels();
  beginPhone();
  vi.stubGlobal('VarnoLabelTemplates', undefined);
  vi.stubGlobal('VarnoLabelDesigner', undefined);
  // The markup has to stand before startPhonePrinters is called further down, which works on these
  // elements.
  document.body.innerHTML = `<p id="lpStatus"></p><select id="lpProfile"></select><section id="labelPagePrinters">${markup}</section>`;
  state = printerState({ ...away, phase: 'idle', devices });
  // A function, not a fixed value: it gives whatever state holds when the phone is asked.
  phoneAnswers.set('status', () => state);
  // Searching and connecting only begin here; a test brings the outcome later through laterSays.
  phoneAnswers.set('scan', () => become({ phase: 'scanning', message: '正在搜索打印机…' }));
  phoneAnswers.set('connect', () => become({ phase: 'connecting', message: '正在连接…' }));
  page.scope = phoneScope();
  startPhonePrinters();
  // Control updates lead to the phone's own function, so a change of the page draws the printers
  // again, as it does outside the tests.
  provide({
    updateLabelControls: updatePhonePrinterControls,
    leaveLabelPage: () => {
      stopWatchingPrinter();
      leavePhonePort();
    },
  });
  // One address serves both ways: PUT stores the profile that was sent, and anything else returns
  // the stored list.
  answers.set('profiles', ({ method, body }: ApiOptions) =>
    method === 'PUT' ? save(JSON.parse(String(body))) : { profiles: stored },
  );
  load();
});

afterEach(() => {
  // Watching ends before the real timers return, so that no question to the phone reaches into the
  // next test.
  stopWatchingPrinter();
  vi.useRealTimers();
});

/** The phone is asked again after a while. */
async function laterSays(changes: Partial<PrinterState>): Promise<void> {
  // The new answer is set first and the clock moved after it, so the question falling into these
  // 1200 ms already gets it.
  become(changes);
  await vi.advanceTimersByTimeAsync(1200);
}

test('a printer is found, connected and told its paper, and prints from then on', async () => {
  await press('#lpAddDevice');
  expect(element('#lpBluetoothCancel').textContent).toBe('停止搜索');
  await laterSays({ phase: 'idle', message: '请选择打印机' });
  await press('[data-connect-device="belt"]');
  expect(element('#lpBluetoothCancel').textContent).toBe('停止连接');
  await laterSays({ phase: 'connected', connected_id: 'belt', bluetooth_address: beltAddress });
  // The printer is connected but has no settings, so setting it up is the emphasised next step.
  expect(element('#lpDeviceConfigure').matches('.main')).toBe(true);
  await press('#lpDeviceConfigure');
  await press('[data-label-size="50x30"]');
  await press('#lpSaveProfile');
  // No paper style was chosen and none is filled in for an unknown model, so saving is refused and
  // the server gets nothing.
  expect([page.statusText, stored]).toEqual([expect.stringContaining('请选择纸张样式'), []]);
  // The focus goes to the first paper style, where the missing choice can be made.
  expect(document.activeElement).toBe(element('[data-paper-style="gap"]'));
  await press('[data-paper-style="gap"]');
  await press('#lpSaveProfile');
  // The gap of 2 mm wasn't typed: choosing gapped paper filled it in. TSPL and 203 come from the
  // settings for unknown models.
  expect(stored).toMatchObject([
    {
      ...{ target_kind: 'ANDROID_BLUETOOTH', target_device_id: phoneScope().device_id, queue_name: '' },
      ...{ protocol: 'TSPL', bluetooth_address: beltAddress },
      paper: { width_mm: 50, height_mm: 30, dpi: 203, detection: 'gap', gap_mm: 2 },
    },
  ]);
  // The first saved printer becomes both the default and the chosen one.
  expect([defaultPrinterId(), page.profile?.id]).toEqual([stored[0]?.id, stored[0]?.id]);
  // After saving, the search list closes, and the printer stands among the saved ones under the
  // name the phone reported.
  expect([isShown('lpFoundDevices'), namesIn('lpSavedBluetoothList')]).toEqual([false, ['Etiquetadora Q2']]);
});

test('the phone is asked only while it searches or connects, and somebody looks', async () => {
  // What nobody knows yet is asked at once.
  await vi.advanceTimersByTimeAsync(0);
  // Counting starts after the first question, so the numbers below are only those caused by
  // searching.
  const before = phoneCallsOf('status').length;
  const asked = () => phoneCallsOf('status').length - before;
  await press('#lpAddDevice');
  await laterSays({});
  await laterSays({});
  // One question for each of the two waits while the search runs.
  expect(asked()).toBe(2);
  await laterSays({ phase: 'idle' });
  await laterSays({});
  // The third question brings the answer that the search is over; the wait after it adds none.
  expect(asked()).toBe(3);
  await press('#lpAddDevice');
  // The search still runs, but the page is out of sight, so the count has to stay at three.
  element('#labelPagePrinters').hidden = true;
  await laterSays({});
  expect(asked()).toBe(3);
});

test('a printer that is off says what to do, and a search can be stopped', async () => {
  await press('[data-connect-device="belt"]');
  await laterSays({ phase: 'failed', message: '连接不上，请检查电源和蓝牙后重试。' });
  // The app's own message reaches the status line, marked as an error.
  expect([page.statusText, page.statusIsError]).toEqual(['连接不上，请检查电源和蓝牙后重试。', true]);
  await press('#lpAddDevice');
  // Set before the press, so the first answer after stopping is already that of an idle phone.
  become({ phase: 'idle', message: '' });
  await press('#lpBluetoothCancel');
  await vi.waitFor(() => expect(page.statusText).toBe('已停止搜索。'));
  // Stopping tells the app once to leave, and the search button comes back.
  expect([phoneCallsOf('label_leave').length, isShown('lpAddDevice')]).toEqual([1, true]);
});

test('pressed again, the connected printer opens its settings', async () => {
  become({ phase: 'connected', connected_id: 'belt', bluetooth_address: beltAddress });
  load(beltProfile());
  // With a saved printer the list is closed; searching opens it, so that the connected device can
  // be pressed there.
  await press('#lpAddDevice');
  await laterSays({ phase: 'connected' });
  expect(element('[data-connect-device="belt"]').textContent).toBe('设置');
  await press('[data-connect-device="belt"]');
  // Opening complete settings fills no blanks, so they don't count as changed.
  expect([isShown('lpDeviceDetails'), field('lpWidth').value, page.settingsChanged]).toEqual([true, '60', false]);
  // The app must get no second request to connect to a printer that is already connected.
  expect(phoneCallsOf('connect')).toEqual([]);
});

/**
 * What makes it the built-in printer is the driver; its device name is that of an ordinary one.
 */
const ownPrinter = { driver: 'sunmi_builtin_58', connected_id: 'belt', bluetooth_address: beltAddress };
/**
 * The device called HM-A300L. It is recognised by its name, as no driver is given here.
 */
const known = { connected_id: 'hm', bluetooth_address: '00:15:83:6E:07:C2' };

// Values follow the order of ids below. The built-in printer has all six filled in, while the
// known model keeps an empty paper style, since the name doesn't tell which paper is loaded.
test.each([
  ['the handheld’s own printer', ownPrinter, ['TSPL', '58', '35', '0', 'continuous', '203']],
  ['a model with known settings', known, ['CPCL', '40', '30', '1', '', '203']],
])('%s needs no manual', async (_which, connection, values) => {
  become({ ...connection, phase: 'connected' });
  load();
  await press('#lpDeviceConfigure');
  const ids = ['lpProtocol', 'lpWidth', 'lpHeight', 'lpMargin', 'lpDetection', 'lpDpi'];
  expect(ids.map((id) => field(id).value)).toEqual(values);
});

test('a label of a computer’s printer is set up on the phone, too', async () => {
  answers.set('targets', { targets: [cashDesk] });
  // Belongs to another phone, so that refreshing can show that it isn't taken over.
  stored = [beltProfile({ target_device_id: 'another phone' })];
  await press('#lpComputerRefresh');
  expect(page.profiles).toEqual([]);
  const keys = [...document.querySelectorAll<HTMLButtonElement>('#lpPrinterList button')];
  // Both queues are listed, but only the first can be pressed.
  expect(keys.map(({ disabled, dataset }) => [dataset.computerQueue, disabled])).toEqual([
    ['Etiquetas', false],
    ['Oficina', true],
  ]);
  await press('[data-computer-queue="Etiquetas"]');
  await press('[data-paper-style="continuous"]');
  await press('#lpSaveProfile');
  expect(page.profiles).toMatchObject([
    { target_device_id: cashDesk.id, queue_name: 'Etiquetas', protocol: 'WINDOWS_GDI' },
  ]);
  // Continuous paper is saved without a gap at all, not with a gap of 0.
  expect(page.profile?.paper).not.toHaveProperty('gap_mm');
});

test('the connected printer comes first, then what is nearby, then what the phone knows from before', () => {
  // Paired earlier and not found by the search, which puts it into the last group although it
  // comes first in the phone's answer.
  const known = { ...device('mini', 'Mini 58', '11:22'), bonded: true, discovered: false };
  // The empty driver keeps the built-in model out of this test; only the connection is reused,
  // moved to the other device.
  become({ ...ownPrinter, driver: '', connected_id: 'hm', phase: 'connected', devices: [known, ...devices] });
  load();
  expect(namesIn('lpDeviceList')).toEqual(['HM-A300L', 'Etiquetadora Q2', 'Mini 58']);
  // The connected HM-A300L and the found one make 2 nearby; only Mini 58 is paired.
  expect(element('#lpDeviceCount').textContent).toBe('附近 2 台 · 已配对 1 台');
  // Now both devices are nearby and paired, so they count on both sides: 2 and 2.
  become({ devices: devices.map((nearby) => ({ ...nearby, bonded: true })) });
  load();
  expect(element('#lpDeviceCount').textContent).toBe('附近 2 台 · 已配对 2 台');
});

test('names from the air stay text', () => {
  become({ devices: [device('x', '<img src=x onerror=alert(1)>', '00:00')] });
  load();
  // The whole name comes back as text. Had it been read as markup, the b element would hold an
  // image and no text.
  expect(namesIn('lpDeviceList')).toEqual(['<img src=x onerror=alert(1)>']);
});

/**
 * An empty layout of the asked size, with margin 0 as ready labels have it.
 */
const readyLayout = (width_mm: number, height_mm: number): LabelLayout => ({
  schema: 1,
  paper: { width_mm, height_mm, margin_mm: 0, orientation: 'portrait' },
  label: { width_mm, height_mm },
  grid: { rows: 1, columns: 1 },
  objects: [],
});

test('ready labels get settings of their own once, which kinds that look the same share', async () => {
  become({ phase: 'connected', connected_id: 'belt', bluetooth_address: beltAddress });
  load(beltProfile());
  page.profile = stored[0] ?? null;
  // Answers with the same layout whatever the kind, so that two kinds can share one profile.
  answers.set('mobile-presets', ({ body }: ApiOptions) => {
    const { width_mm, height_mm } = JSON.parse(String(body));
    return readyLayout(width_mm, height_mm);
  });
  const first = await ensureKindProfiles(['normal', 'promo']);
  // The second kind finds the profile that the first has just added to the page, with the same id
  // and version.
  expect(first.promo).toEqual(first.normal);
  expect(await ensureKindProfiles(['promo'])).toEqual({ promo: first.promo });
  // Three kinds were asked for over two calls, yet only one profile was sent.
  expect(sentTo('profiles').length).toBe(1);
  // Paper width and address are taken from the printer's own settings; the margin is replaced by
  // 0.
  expect(stored[1]).toMatchObject({ paper: { width_mm: 60, margin_mm: 0 }, bluetooth_address: beltAddress });
  // The additional profile belongs to the same printer and isn't listed as a second one.
  expect(namesIn('lpSavedBluetoothList')).toEqual(['Etiquetadora Q2']);
});

test('a printer that has fallen asleep is connected for the ready labels, and one that is off says so', async () => {
  load(beltProfile());
  page.profile = stored[0] ?? null;
  answers.set('mobile-presets', readyLayout(60, 40));
  phoneAnswers.set('label_connection_status', () => state);
  // The first attempt to connect fails, and the app's message has to come through as the error.
  phoneAnswers.set('label_connect_saved', () => become({ phase: 'failed', message: '连接不上，请检查电源。' }));
  await expect(ensureKindProfiles(['normal'])).rejects.toThrow('连接不上，请检查电源。');
  // The same call succeeds once the printer answers, so a failed attempt leaves nothing behind
  // that blocks the next.
  phoneAnswers.set('label_connect_saved', () => become({ phase: 'connected', bluetooth_address: beltAddress }));
  expect(await ensureKindProfiles(['normal'])).toHaveProperty('normal');
});
