/*
 * Drives the real creator in a browser page against a fake host and checks what goes out, what is
 * told and which stage is shown. The host's `request` logs each call in `sent` and takes its reply
 * from `answers`; `open` mounts a creator on that host and `press` waits until its key has
 * finished. These module variables are shared by the tests and reset before each one. Opening a
 * second creator stands for a new page or another store, so whether the first was disposed of
 * decides what the second can still know.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { PersonCreation, TeamPeopleList, TeamPersonRecord } from '../../../contract/people';
import { ApiError } from '../../core/requests/error';
import { element } from '../../ui/page-under-test';
import { createCreator } from './creator';
import type { Creator, CreatorHost } from './creator-host';

/**
 * Cast through `unknown` because it holds just what these tests need. The differences within it
 * matter: `contact` may not be written, and `d1` already has a register while `d2` has none.
 */
const list = {
  enabled: true,
  can_create: true,
  can_enable: true,
  can_manage_devices: true,
  job_options: {},
  job_details: {
    cashier: { label: '收银员', spanish: 'Cajero', start: '1001' },
    carnicero: { label: '肉柜员', spanish: 'Carnicero', start: '6001' },
    register: { label: '收银台', spanish: 'Caja', start: '1' },
  },
  field_labels: { identity_document: '身份证号', contact: '联系方式' },
  access: { identity_document: { write: true }, contact: { write: false } },
  feature_permission_catalog: [
    { permission_code: 'product_lan_view', label: '店内查看商品' },
    { permission_code: 'cashier', label: '收银' },
    { permission_code: 'team', label: '团队' },
  ],
  cashier_registers: [{ id: 'r1', display_name: 'Caja 1', number: '01' }],
  cashier_devices: [
    { id: 'd1', display_name: '1号收银电脑', register_id: 'r1' },
    { id: 'd2', display_name: '2号收银电脑', register_id: null },
  ],
} as unknown as TeamPeopleList;

/**
 * Echoes what was sent, as a server would that has just made this person. A test that needs
 * somebody else's answer must queue one.
 */
const person = (body: Partial<PersonCreation>): TeamPersonRecord =>
  ({ id: 'p1', staff_number: '6001', ...body }) as TeamPersonRecord;
/**
 * Status 0 is neither 400 nor 422, so the creation stays open: it may or may not have arrived.
 */
const lost = new ApiError(0, { message: '网络连接已断开。' });

interface Sent {
  path: string;
  body: PersonCreation;
}

let sent: Sent[];
/**
 * Used up from the front, one for each request. An error is thrown, a function is called and
 * awaited, any other object is the reply; once the queue is empty the request is answered with its
 * own echo.
 */
let answers: (object | (() => Promise<unknown>))[];
let told: string[];
let shown: Creator;

/**
 * Leaves out checks, registers and the enabling, which have paths of their own, so that indexes
 * and counts mean attempts to make a person.
 */
const people = (): PersonCreation[] =>
  sent.filter(({ path }) => path === '/api/identity/profiles').map(({ body }) => body);

/**
 * An earlier creator is taken off the page but not disposed of. Its unsettled creation therefore
 * isn't quarantined, and just the number in `localStorage` is left, as after a page that died.
 */
function open(place: Partial<CreatorHost> = {}): Creator {
  const host: CreatorHost = {
    storeId: 's1',
    scopeKey: 'scope',
    isDraft: false,
    list: () => list,
    isLive: () => true,
    isChecking: () => false,
    mayCreate: () => true,
    request: async <Reply>(path: string, body?: object) => {
      // Copied at the moment of sending and before any answer, so failed attempts are logged too
      // and later changes to the body can't reach the log.
      sent.push(structuredClone({ path, body: body as PersonCreation }));
      const answer = answers.shift() ?? person(body as PersonCreation);
      if (answer instanceof Error) throw answer;
      return (typeof answer === 'function' ? await answer() : answer) as Reply;
    },
    tell: (text) => void told.push(text),
    reload: async () => {},
    clearFilters: () => {},
    revealLater: () => {},
    allowReveal: () => {},
    closeAddCard: () => {},
    ...place,
  };
  const creator = createCreator(host);
  document.body.replaceChildren(creator.area);
  creator.update();
  shown = creator;
  return creator;
}

const key = (label: string): HTMLButtonElement => element(`button[data-label="${label}"]`);
const field = (name: string): HTMLInputElement => element(`[name="${name}"]`);
const lastTold = (): string => told.at(-1) ?? '';

/**
 * Finished means no longer busy or no longer on the page: a successful save replaces the form, and
 * its key goes with it.
 */
async function press(label: string): Promise<void> {
  const button = key(label);
  await userEvent.click(button);
  await vi.waitFor(() => expect(button.isConnected && button.classList.contains('is-request-busy')).toBe(false));
}

async function beginButcher(device = '肉柜手机', holder = 'Juan Pérez'): Promise<void> {
  shown.offerChoice();
  await userEvent.click(element('[data-device-role="carnicero"]'));
  await userEvent.fill(field('device_name'), device);
  await userEvent.fill(field('display_name'), holder);
}

beforeEach(() => {
  sent = [];
  answers = [];
  told = [];
  localStorage.clear();
  window.LumatraDialog = { confirm: async () => true, alert: async () => true, close: () => {} };
});
afterEach(() => {
  delete window.LumatraDialog;
});

// The first save is lost, so its payload stays pending. The second save sends that payload and not
// the form, finds that the form now differs and keeps it open with a notice.
test('after a lost answer the first body goes out again, and who changed the form meanwhile is told', async () => {
  open();
  answers = [lost];
  await beginButcher();
  const offered = (): boolean[] => [key('核对结果').checkVisibility(), key('再添加一个').checkVisibility()];
  expect(offered()).toEqual([false, false]);
  await press('保存');
  expect(offered()).toEqual([true, false]);
  await userEvent.fill(field('display_name'), 'Juan Pérez Gómez');
  // Leaving is refused while the creation is unsettled, so the stage must stay where it was.
  await press('返回选择');
  expect(shown.area.dataset.stage).toBe('carnicero');
  await press('保存');

  expect(people()).toHaveLength(2);
  // Compared as text, so that even the order of the keys must be the same.
  expect(JSON.stringify(people()[1])).toBe(JSON.stringify(people()[0]));
  expect(field('display_name').value).toBe('Juan Pérez Gómez');
  expect(lastTold()).toContain('没有保存');
  // The creation is saved by now, so a third press is answered with a refusal and the count stays
  // at two.
  await press('保存');
  expect(people()).toHaveLength(2);
  await press('再添加一个');
  expect(shown.area.dataset.stage).toBe('choice');
});

// All three clicks come before a reply can. Save and check share `isBusy` in `PersonCreations`, so
// whichever is first shuts out the other until it has ended.
test('pressed twice, one person is made', async () => {
  open();
  await beginButcher();
  const save = key('保存');
  save.click();
  save.click();
  key('核对结果').click();
  await vi.waitFor(() => expect(shown.area.dataset.stage).toBe('closed'));
  expect(sent).toHaveLength(1);
});

// Row by row: a 422 with a field is definite; without a field it isn't; a 409 isn't, even with a
// field; and a 422 after a lost answer isn't either, since the lost attempt may have made the
// person.
test.each([
  { failures: [new ApiError(422, { message: '太长', field: 'device_name' })], isSameRequest: false },
  { failures: [new ApiError(422, { message: '太长' })], isSameRequest: true },
  { failures: [new ApiError(409, { message: '冲突', field: 'device_name' })], isSameRequest: true },
  { failures: [lost, new ApiError(422, { message: '太长', field: 'device_name' })], isSameRequest: true },
])('only a first refusal that names its field ends a request: $failures', async ({ failures, isSameRequest }) => {
  open();
  answers = [...failures];
  await beginButcher();
  for (const _ of failures) await press('保存');
  await userEvent.fill(field('device_name'), '门口手机');
  await press('保存');
  const [first, last] = [people()[0], people().at(-1)];
  // An open request goes out again as it was, so the new device name appears in the last body only
  // where a new number does.
  expect(last?.request_id === first?.request_id).toBe(isSameRequest);
  expect(last?.device_name).toBe(isSameRequest ? '肉柜手机' : '门口手机');
});

test('a refused field is marked, also where it was folded away', async () => {
  open();
  answers = [new ApiError(422, { message: '身份证号已被使用', field: 'identity_document' })];
  await beginButcher();
  await press('保存');
  expect(field('identity_document').checkVisibility()).toBe(true);
  expect(element('[data-field="identity_document"] .team-field-error').textContent).toBe('身份证号已被使用');
});

// Disposing moves an unsettled creation, payload included, into a map under scope and store. The
// next creator for both finds it there.
test('a creation outlives its panel: the same store asks for it first, and sends it unchanged', async () => {
  // Nothing was sent, so this leaves nothing behind and the next creator starts with an empty
  // form.
  open().dispose();
  answers = [lost];
  open();
  await beginButcher();
  await press('保存');
  shown.dispose();

  open({ storeId: 's2' });
  shown.offerChoice();
  expect(shown.area.dataset.stage).toBe('choice');

  open();
  // Has no effect: the choice isn't offered while a creation is unsettled.
  shown.offerChoice();
  expect(shown.area.querySelector('[data-device-role]')).toBeNull();
  await press('重试上次新增');
  expect(people()[1]).toEqual(people()[0]);
  shown.offerChoice();
  expect(shown.area.dataset.stage).toBe('choice');
});

// The first creator isn't disposed of and the scope changes, so the map has no entry and the
// stored number is all that is found. Without a payload there is nothing to retry, only something
// to ask.
test('a page that died in the middle still asks what became of it, and has kept nothing of the person', async () => {
  open({ scopeKey: 'before' });
  answers = [lost];
  await beginButcher();
  await press('保存');
  expect(JSON.stringify(localStorage)).not.toMatch(/Juan|肉柜/);

  open({ scopeKey: 'after' });
  expect(document.querySelector('[data-label="重试上次新增"]')).toBeNull();
  answers = [{ found: true, profile: person({ device_name: '肉柜手机' }) }];
  await press('核对结果');
  expect(sent.at(-1)?.body).toEqual({ store_id: 's1', request_id: people()[0]?.request_id });
  expect(lastTold()).toContain('人员资料已保存');
  // A third page proves that the stored number was forgotten once the person was found.
  open({ scopeKey: 'after' });
  expect(shown.area.dataset.stage).toBe('closed');
  expect(document.querySelector('[data-label="核对结果"]')).toBeNull();
});

// Reopening empties the payload but keeps the number, so the second body differs from the first in
// the device name alone.
test('what the server knows nothing of may be filled in anew, and can still make only one person', async () => {
  open();
  answers = [lost, { found: false, profile: null }];
  await beginButcher();
  await press('保存');
  expect(key('重新填写').hidden).toBe(true);
  await press('核对结果');
  await press('重新填写');
  await userEvent.fill(field('device_name'), '门口手机');
  // The first one has arrived after all.
  answers = [person({ device_name: '肉柜手机', display_name: 'Juan Pérez', job_key: 'carnicero' })];
  // The reply bears the old device name, so it is taken for the earlier creation: the form stays
  // open and its number is given up.
  await press('保存');
  const [first, second] = people();
  expect(second).toEqual({ ...first, device_name: '门口手机' });
  expect(lastTold()).toContain('还没有保存');

  await press('保存');
  // Same content under a new number, since the old one now belongs to the person who arrived late.
  expect(people()[2]).toEqual({ ...second, request_id: expect.not.stringContaining(first?.request_id ?? '') });
  expect(shown.area.dataset.stage).toBe('closed');
});

test('a device of the till needs a place and a day, and bears its own name', async () => {
  open();
  shown.offerChoice();
  await userEvent.click(element('[data-device-role="cashier"]'));
  // The spaces around the name must be gone from both names in the body.
  await userEvent.fill(field('device_name'), ' 2号收银电脑 ');
  expect(document.querySelector('[name="display_name"], [name="feature_permission_team"]')).toBeNull();
  await press('保存');
  expect(lastTold()).toContain('至少选择一个收银台');
  expect(sent).toHaveLength(0);

  await userEvent.click(element('[data-field="register_ids"] .team-check'));
  await press('保存');
  expect(people()[0]).toMatchObject({
    display_name: '2号收银电脑',
    device_name: '2号收银电脑',
    fields: {},
    feature_permissions: ['cashier'],
    cashier_policy: { weekdays: [0, 1, 2, 3, 4, 5, 6], ends_at: '00:00', register_ids: ['r1'] },
  });
});

test('a register is for a device that has none', async () => {
  open();
  shown.offerChoice();
  await userEvent.click(element('[data-device-role="register"]'));
  const device = element<HTMLSelectElement>('[name="device_id"]');
  // The empty value is the prompt; `d1` is left out because it has a register.
  expect([...device.options].map(({ value }) => value)).toEqual(['', 'd2']);
  await userEvent.fill(field('display_name'), 'Caja 2');
  await press('保存收银台');
  expect(sent).toHaveLength(0);
  await userEvent.selectOptions(device, 'd2');
  await press('保存收银台');
  expect(sent).toEqual([
    { path: '/api/identity/registers', body: { store_id: 's1', device_id: 'd2', display_name: 'Caja 2' } },
  ]);

  // Without a free device the form is blocked from the start.
  open({ list: () => ({ ...list, cashier_devices: [] }) });
  shown.offerChoice();
  await userEvent.click(element('[data-device-role="register"]'));
  expect(key('保存收银台').disabled).toBe(true);
});

test('Enter leads through the fields and saves', async () => {
  open();
  shown.offerChoice();
  await userEvent.click(element('[data-device-role="carnicero"]'));
  // No click comes first: choosing a kind puts the focus into the first field. The second Enter
  // saves, because the folded text fields aren't on screen and are passed over.
  await userEvent.keyboard('肉柜手机{Enter}Juan{Enter}');
  await vi.waitFor(() => expect(people()).toHaveLength(1));
  expect(people()[0]).toMatchObject({
    store_id: 's1',
    display_name: 'Juan',
    device_name: '肉柜手机',
    job_key: 'carnicero',
    feature_permissions: ['product_lan_view'],
    fields: { identity_document: '' },
  });
});

test('nothing is offered until the owner has switched it on', async () => {
  // Both `list` and `mayCreate` read this variable when called, so the reload switches them
  // together.
  let present = { ...list, enabled: false };
  open({
    list: () => present,
    mayCreate: () => present.enabled,
    reload: async () => {
      present = list;
      shown.update();
    },
  });
  expect(shown.area.querySelectorAll('[data-device-role]')).toHaveLength(0);
  await press('添加人员或设备');
  expect(sent).toEqual([{ path: '/api/identity/profiles/enable', body: { store_id: 's1' } }]);
  expect(shown.area.dataset.stage).toBe('choice');
});
