/*
 * Plays through the printers panel as a user would: adding a printer, changing its settings,
 * choosing the default and leaving a form. The real markup and handlers run against a small server
 * held in `stored`, which checks versions and can answer as the test likes. `beforeEach` builds
 * the page, starts the handlers and loads an empty shop; tests that need printers call `load`
 * again. Results are read from the page state, the fields, and what was stored or sent.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { PrinterProfile, ProfileDraft, ProfileSave } from '../../../contract/label-print';
import { ApiError } from '../../core/requests/error';
import type { ApiOptions } from '../../core/requests/options';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { defaultPrinterId } from '../workbench-printer/default-printer';
import { renderProfiles, selectProfile } from '../workbench-printer/profile-choice';
import { page } from '../workbench-state/page';
import { answers, beginLabels, cashDesk, printerProfile, scopeOf, sentTo } from '../workbench-under-test';
import { updatePrinterControls } from './controls';
import markup from './panel.html?raw';
import { startPrinters } from './start';

const field = (id: string) => element<HTMLInputElement>(`#${id}`);
const isShown = (id: string) => !element(`#${id}`).hidden;
const profileSaves = () =>
  sentTo('profiles').flatMap(({ method, body }) => (method === 'PUT' ? [body as ProfileSave] : []));

/** The server's printers, which other devices change, too. */
let stored: PrinterProfile[];
/** What becomes of the next save's answer. */
let answerTo: (saved: PrinterProfile) => unknown;

function save({ profile, expected_version }: ProfileSave): unknown {
  const present = stored.find(({ id }) => id === profile.id);
  // A new printer has to come with null, a known one with the version that is stored. After the
  // first save that is "1", so a repeated save with null gets the 409.
  if ((present?.version ?? null) !== expected_version) throw new ApiError(409, { message: '打印设置已在别处更改' });
  const saved = printerProfile({ ...profile, version: `${Number(present?.version ?? 0) + 1}` });
  stored = [...stored.filter(({ id }) => id !== profile.id), saved];
  // The printer is stored before the answer is made, so a test can lose the answer and still keep
  // the save.
  return answerTo(saved);
}

const press = async (selector: string): Promise<void> => {
  const target = element(selector);
  // A click from a script also reaches hidden elements. The check keeps the tests to keys that a
  // user could press.
  expect(target.matches(':disabled') || target.closest('[hidden]')).toBeFalsy();
  target.click();
  await vi.waitFor(() => expect(page.busy).toBe(false));
};

async function openNew(queue = 'Etiquetas'): Promise<void> {
  await press('#lpAddDevice');
  await press(`[data-choose-queue="${queue}"]`);
}

function load(...profiles: PrinterProfile[]): void {
  stored = profiles;
  // Page and server start from the same array, but `save` puts a new one in its place. The page
  // therefore learns of a save only through answers.
  Object.assign(page, { initialised: true, scope: scopeOf('7'), targets: [cashDesk], profiles });
  renderProfiles();
  updatePrinterControls();
}

beforeEach(() => {
  beginLabels();
  vi.stubGlobal('VarnoLabelTemplates', undefined);
  vi.stubGlobal('VarnoLabelDesigner', undefined);
  document.body.innerHTML = `<p id="lpStatus"></p><select id="lpProfile"></select>${markup}`;
  // The handlers are attached to elements found by id, and missing ones are skipped silently, so
  // the markup has to stand before this call.
  startPrinters();
  // Whoever reports a change of the controls or the preview redraws the panel, as neither service
  // has its usual provider here.
  provide({ updateLabelControls: updatePrinterControls, clearLabelPreview: updatePrinterControls });
  answerTo = (saved) => saved;
  answers.set('profiles', ({ method, body }: ApiOptions) =>
    method === 'PUT' ? save(JSON.parse(String(body))) : { profiles: stored },
  );
  load();
});

test('who has never seen the page adds a printer with the size of its labels, and prints with it from then on', async () => {
  await openNew();
  await press('#lpSaveProfile');
  // Without a size the form is refused before anything is sent, and the focus goes to the first
  // field that is missing.
  expect([page.statusText, profileSaves()]).toEqual(['请填写完整纸张尺寸和字号', []]);
  expect(document.activeElement?.id).toBe('lpWidth');
  await press('[data-label-size="60x40"]');
  await press('#lpSaveProfile');
  // Only the size was pressed. 203 dpi, gap detection and the gap of 2 mm come from the usual
  // values that `computerForm` puts into empty fields.
  expect(profileSaves()).toMatchObject([
    {
      expected_version: null,
      profile: {
        target_device_id: cashDesk.id,
        queue_name: 'Etiquetas',
        protocol: 'WINDOWS_GDI',
        paper: { width_mm: 60, height_mm: 40, dpi: 203, detection: 'gap', gap_mm: 2 },
      },
    },
  ]);
  expect([page.statusText, page.statusIsError, isShown('lpPrinterHome')]).toEqual(['打印设置已保存。', false, true]);
  expect([page.profile?.id, defaultPrinterId()]).toEqual([stored[0]?.id, stored[0]?.id]);
});

test('sheets of labels are printed as finely as office printers can', async () => {
  // Three columns of 70 mm fill the width of 210, and eight rows of 37 mm take 296 of the 297. A
  // template with such a layout raises the longest side that `computerForm` lets through from 210
  // to 297.
  const design_layout = {
    schema: 1,
    paper: { width_mm: 210, height_mm: 297, margin_mm: 0.5, orientation: 'portrait' },
    label: { width_mm: 70, height_mm: 37 },
    grid: { rows: 8, columns: 3 },
    objects: [],
  };
  const template = { name: 'A4', width: 210, height: 297, margin: 0.5, nameFont: 9, priceFont: 20, specFont: 7 };
  vi.stubGlobal('VarnoLabelTemplates', { getDefault: () => ({ ...template, design_layout }) });
  await openNew();
  await press('#lpSaveProfile');
  expect(stored[0]?.paper).toMatchObject({ width_mm: 210, dpi: 300, detection: 'continuous' });
});

test('a printer whose answer was lost is saved again as the same one', async () => {
  await openNew();
  await press('[data-label-size="50x25"]');
  // The server has stored the printer by now; just the page hears of a failure and keeps the form
  // open.
  answerTo = () => new ApiError(0, { message: '网络中断' });
  await press('#lpSaveProfile');
  expect([page.statusText, isShown('lpDeviceDetails')]).toEqual(['网络中断', true]);
  answerTo = (saved) => saved;
  await press('#lpSaveProfile');
  // A second save under a new id would leave two printers with this name in the store.
  expect(stored.map(({ queue_name }) => queue_name)).toEqual(['Etiquetas']);
});

test('a form that is left without saving changes nothing', async () => {
  load(printerProfile(), printerProfile({ id: 'profile-2', queue_name: 'Oficina' }));
  selectProfile('profile-1');
  await press('[data-printer-profile="profile-2"]');
  await press('[data-label-size="50x25"]');
  // Opening the settings makes that printer the page's current one for the time being, which is
  // why leaving has to bring back the former.
  expect([page.profile?.id, page.settingsChanged]).toEqual(['profile-2', true]);
  await press('#lpDetailsBack');
  expect([page.profile?.id, page.settingsChanged, field('lpWidth').value]).toEqual(['profile-1', false, '60']);
});

test('who chooses a printer to print with keeps it, though the settings of another one are open', async () => {
  load(printerProfile(), printerProfile({ id: 'profile-2', queue_name: 'Oficina' }));
  await press('[data-printer-profile="profile-1"]');
  const choice = element<HTMLSelectElement>('#lpProfile');
  choice.value = 'profile-2';
  // Setting the value from a script fires no event, so the change is sent by hand. It arrives
  // while profile-1 is open and has to outlast the way back.
  choice.dispatchEvent(new Event('change'));
  await press('#lpDetailsBack');
  expect(page.profile?.id).toBe('profile-2');
});

test('only printers that are there can be added, and one that is known opens its settings', async () => {
  load(printerProfile());
  await press('#lpAddDevice');
  const states = [...document.querySelectorAll('#lpDeviceList li')].map((card) => [
    card.querySelector('small')?.textContent,
    card.querySelector('button')?.disabled,
  ]);
  expect(states).toEqual([
    ['CAJA-1 · 可用 · 已保存设置', false],
    ['CAJA-1 · 当前不可用', true],
  ]);
  await press('[data-choose-queue="Etiquetas"]');
  // The queue is already saved, so its settings open unchanged instead of an empty form for a
  // second printer.
  expect([page.profile?.id, page.settingsChanged]).toEqual(['profile-1', false]);
});

test('the settings of a printer that is switched off can be changed', async () => {
  load(printerProfile());
  // The computer stays online but reports no queues. The printer is then known from its saved
  // profile alone, which has to be enough to edit and save it.
  page.targets = [{ ...cashDesk, queues: [] }];
  await press('[data-printer-profile="profile-1"]');
  await press('[data-label-size="80x50"]');
  await press('#lpSaveProfile');
  expect(stored).toMatchObject([{ queue_name: 'Etiquetas', paper: { width_mm: 80 } }]);
  expect(element('#lpPrinterList small').textContent).toBe('CAJA-1 · 当前不可用');
});

test('names from the print system stay text', () => {
  load(printerProfile({ queue_name: '<img src=x onerror=alert(1)>' }));
  // Were the name parsed as markup, it would become an image and the text would be empty.
  expect(element('#lpPrinterList b').textContent).toBe('<img src=x onerror=alert(1)>');
});

test('a list that is drawn anew leaves the focus with its printer, and a choice that wasn’t kept is taken back', () => {
  load(printerProfile(), printerProfile({ id: 'profile-2', queue_name: 'Oficina' }));
  element('[data-printer-profile="profile-2"]').focus();
  element('[data-default-printer="profile-1"]').click();
  // A click from a script doesn't move the focus. The new default changes the markup, so the
  // focused button was replaced and the focus had to be given to its successor.
  expect(document.activeElement).toBe(element('[data-printer-profile="profile-2"]'));
  // Storage is full from here on: the browser ticks the second radio at the click, but the default
  // stays profile-1 and the tick has to go back.
  const store = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('QuotaExceededError');
  });
  element('[data-default-printer="profile-2"]').click();
  store.mockRestore();
  expect(page.statusText).toBe('默认打印机未保存，请检查本机存储后重试。');
  expect(element<HTMLInputElement>('[data-default-printer="profile-1"]').checked).toBe(true);
});

// Both cases change the stored printer while the form is open. Different fonts don't count as a
// conflict, so the width of 80 is saved; a different dpi does, so the stored width of 60 remains.
test.each<[string, Partial<ProfileDraft>, string, number]>([
  [
    'another device’s template doesn’t stand in the way',
    { fonts: { name: 9, price: 20, specification: 7 } },
    '打印设置已保存。',
    80,
  ],
  ['what somebody else has set isn’t lost', { paper: { ...printerProfile().paper, dpi: 600 } }, '刚在别处改过', 60],
])('when a printer is saved, %s', async (_case, change, message, width) => {
  load(printerProfile());
  await press('[data-printer-profile="profile-1"]');
  await press('[data-label-size="80x50"]');
  // Put in place after the form was filled, so the page still works with what it loaded before.
  stored = [printerProfile({ ...change, version: '5' })];
  await press('#lpSaveProfile');
  expect(page.statusText).toContain(message);
  // Store and form have to agree in the end, whichever side won.
  expect([stored[0]?.paper.width_mm, field('lpWidth').value]).toEqual([width, `${width}`]);
});
