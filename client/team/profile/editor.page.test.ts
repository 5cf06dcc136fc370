/*
 * Runs the whole profile editor on a page against a small server held in memory. open sets the
 * stored profile, mounts the editor and waits for the first reading; type and press then act as a
 * user would, and the tests look at the fields, the status line and the requests that went out.
 * profile, answers and sent are shared between request and the tests. A test that needs another
 * reply puts a function into answers under the end of the path.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { PersonProfileRecord, ProfileSave, TeamPersonRecord } from '../../../contract/people';
import { ApiError } from '../../core/requests/error';
import { shopToday } from '../../ui/dates/buenos-aires-time';
import { element } from '../../ui/page-under-test';
import type { PersonProfiles, ProfileEditor, TeamRequest } from '../services';
import { mountProfileEditor } from './editor';

/**
 * The slash in the id shows whether the editor encodes it: request strips only a path with p%2F1.
 */
const person: TeamPersonRecord = {
  id: 'p/1',
  publicid: 'p/1',
  object_type: 'person',
  kind: 'person',
  role: 'carnicero',
  device_name: '肉柜手机',
  display_name: '李美华',
  job_key: 'carnicero',
  status: 'active',
  staff_number: '6001',
  username: '',
  user_number: '',
  login_account: '1234567890',
  avatar_url: null,
  can_edit: true,
  read_only_device: false,
  source_device_id: null,
  payment_terminal: null,
};

const everyField = <Value>(value: Value) => ({ identity_document: value, start_date: value, contact: value });

/**
 * A person who isn't activated yet and whose identity document may be neither written nor exported
 * under field_policy. Tests spread their changes over a copy and leave this object as it is.
 */
const stored: PersonProfileRecord = {
  enabled: true,
  can_enable: false,
  store_id: 'store',
  object_type: 'person',
  role: 'carnicero',
  job_key: 'carnicero',
  display_name: '李美华',
  device_name: '肉柜手机',
  staff_number: '6001',
  login_account: '1234567890',
  status: 'active',
  activation: { state: 'not_activated', activated_at: null, device_name: '', device_id: '', bound: false },
  activation_supported: true,
  can_activate: true,
  can_reset: false,
  can_edit: true,
  can_manage: true,
  can_save: true,
  access: everyField({ read: true, write: true }),
  field_labels: { identity_document: '身份证号', start_date: '入职时间', contact: '联系方式' },
  fields: { contact: '11 4000 1000' },
  field_policy: { ...everyField({ write: true, export: true }), identity_document: { write: false, export: false } },
  permissions: ['print_labels'],
  feature_permission_catalog: [
    { permission_code: 'print_labels', label: '打印标签' },
    { permission_code: 'exchange_rate', label: '汇率' },
    { permission_code: 'team', label: '团队' },
  ],
  can_edit_team_permission: false,
  can_assign_number: false,
  job_options: {},
  revision: 4,
};

/** What the server keeps, and what it does with the next request to a path that ends so. */
let profile: PersonProfileRecord;
/**
 * Keyed by what follows the path of the profile: '' is the reading itself. The body is typed never
 * so that an answer may declare any parameter.
 */
let answers: Record<string, (body: never) => unknown>;
/**
 * Holds requests with a body only, so readings don't appear.
 */
let sent: { action: string; body: unknown }[];
let editor: ProfileEditor;

const request = (async (path: string, body?: object) => {
  const action = path.replace('/api/identity/profiles/p%2F1', '');
  if (body) sent.push({ action, body });
  const answer = answers[action];
  // An answer replaces the default below, so a save that is answered here changes nothing in
  // profile.
  if (answer) return answer(body as never);
  if (action === '/save') {
    // Names replace the old ones, while fields are merged, so a save that sends only contact keeps
    // the rest. Each save raises the revision, first from 4 to 5. expected_revision isn't
    // compared: a conflict has to come from answers.
    const { fields, expected_revision: _, ...names } = body as ProfileSave;
    profile = { ...profile, ...names, fields: { ...profile.fields, ...fields }, revision: profile.revision + 1 };
  }
  return profile;
}) as TeamRequest;

const host = (): HTMLElement => element('#host');
const field = (name: string): HTMLInputElement => element(`[name="${name}"]`, host());
/**
 * Undefined where no button has exactly this text, which lets a test filter labels with it.
 */
const key = (label: string): HTMLButtonElement | undefined =>
  [...host().querySelectorAll('button')].find(({ textContent }) => textContent === label);
const status = (): string => element('.team-profile-status', host()).textContent ?? '';

function type(name: string, value: string): void {
  field(name).value = value;
  // Setting value fires no event by itself. This one bubbles, so it also reaches listeners on the
  // area around the field.
  field(name).dispatchEvent(new InputEvent('input', { bubbles: true }));
}

async function press(label: string): Promise<void> {
  const button = key(label);
  if (!button) throw new Error(`There is no key ${label}.`);
  button.click();
  // Watches the button that was pressed, even if a new drawing has replaced it. Disabled without
  // being busy counts as done.
  await vi.waitFor(() => expect(button.disabled && button.ariaBusy).toBeFalsy());
}

/**
 * Answers meant for the first reading must be set before this call.
 */
async function open(
  changes: Partial<PersonProfileRecord> = {},
  record: Parameters<PersonProfiles['mount']>[1] = person,
): Promise<void> {
  profile = { ...stored, ...changes };
  editor = mountProfileEditor(host(), record, request);
  await editor.ensureLoaded();
}

beforeEach(() => {
  document.body.innerHTML = '<div id="host"></div>';
  answers = {};
  sent = [];
  // The user agrees to every question unless a test puts another dialog here.
  window.LumatraDialog = { confirm: vi.fn(async () => true), alert: vi.fn(), close: vi.fn() };
});

describe('saving', () => {
  test('outlasts a reading that began before it', async () => {
    await open();
    const before = profile;
    let answer = (_: unknown): void => {};
    // Holds the reading open until the test calls answer.
    answers[''] = () => new Promise((resolve) => (answer = resolve));
    const reading = editor.reload();
    answers = {};
    type('device_name', '冷库手机');
    await press('保存资料');
    // The old reply arrives after the save. The editor notices that a change was answered
    // meanwhile and reads again, so the field shows 冷库手机 and not 肉柜手机.
    answer(before);
    await reading;
    expect(field('device_name').value).toBe('冷库手机');
  });

  test('sends what was typed and may be written', async () => {
    await open();
    type('display_name', '李美华 ');
    type('contact', '11 4000 2000');
    // Typed, yet absent from the body below, because field_policy doesn't let it be written. The
    // device name goes out although nobody touched it.
    type('identity_document', '12345678');
    await press('保存资料');
    expect(sent).toEqual([
      {
        action: '/save',
        body: {
          display_name: '李美华 ',
          device_name: '肉柜手机',
          expected_revision: 4,
          fields: { contact: '11 4000 2000' },
        },
      },
    ]);
    expect(status()).toBe('资料已保存。');
  });

  // A date without a time is parsed as midnight UTC and printed in UTC, so the machine's time zone
  // can't shift the result from the next day.
  const tomorrow = new Date(Date.parse(shopToday()) + 86_400_000).toISOString().slice(0, 10);
  test.each([
    ['start_date', tomorrow, '日期不能晚于今天'],
    ['identity_document', '1234567', '身份证号必须是8位数字'],
    ['device_name', '  ', '请填写设备名称'],
  ])('sends nothing while %s is wrong', async (name, value, problem) => {
    await open();
    type(name, value);
    await press('保存资料');
    expect(sent).toEqual([]);
    expect(status()).toBe(problem);
    expect(document.activeElement?.getAttribute('name')).toBe(name);
  });

  test('marks the field that the server refuses, and leaves what was typed', async () => {
    await open();
    answers['/save'] = () => {
      throw new ApiError(422, { message: '这个联系方式已有人使用', field: 'contact' });
    };
    type('contact', '11 4000 2000');
    await press('保存资料');
    expect(field('contact').value).toBe('11 4000 2000');
    expect(field('contact').getAttribute('aria-invalid')).toBe('true');
    expect(element('[data-field="contact"] [role="alert"]').textContent).toBe('这个联系方式已有人使用');
  });

  test('after a change by somebody else keeps both what she wrote and what was typed here', async () => {
    await open();
    type('contact', '11 4000 2000');
    // Stands for a save by somebody else: the server is at revision 5 while this page still holds
    // 4.
    profile = { ...profile, device_name: '新手机', revision: 5 };
    answers['/save'] = () => {
      // Refuses once, so that the second press reaches the default save.
      delete answers['/save'];
      throw new ApiError(409, { message: '请重新加载后再改', code: 'VERSION_CONFLICT' });
    };
    await press('保存资料');
    expect(status()).toContain('您填写的还在');
    await press('保存资料');
    // Device name and revision come from the new reading, contact from what was typed before the
    // conflict.
    expect(sent.at(-1)?.body).toMatchObject({
      device_name: '新手机',
      expected_revision: 5,
      fields: { contact: '11 4000 2000' },
    });
  });

  test('gives somebody without a number a job, which brings one', async () => {
    await open({ staff_number: '', can_assign_number: true, job_options: { carnicero: '肉柜员', stocker: '理货员' } });
    type('job_key', 'stocker');
    await press('保存资料');
    expect(sent.at(-1)?.body).toMatchObject({ job_key: 'stocker' });
  });

  test('also sends the functions that were ticked, and says when only they failed', async () => {
    await open();
    // Only the second request fails. The save before it has gone through, so the message has to
    // tell both results.
    answers['/permissions'] = () => {
      throw new Error('您没有这项权限');
    };
    field('feature_permission_exchange_rate').click();
    await press('保存资料');
    expect(sent.map(({ action }) => action)).toEqual(['/save', '/permissions']);
    expect(sent.at(-1)?.body).toEqual({ permissions: ['print_labels', 'exchange_rate'] });
    expect(status()).toBe('资料已保存，但功能权限没有保存：您没有这项权限');
    expect(field('feature_permission_exchange_rate').checked).toBe(true);
  });
});

describe('what is typed', () => {
  test('stays when the ground of the card is pressed, which reads the profile anew', async () => {
    await open();
    type('contact', '11 4000 2000');
    profile = { ...profile, device_name: '新手机' };
    // The host can take the focus itself, but the editor treats a press on it as the ground, not
    // as a control.
    host().click();
    await vi.waitFor(() => expect(field('device_name').value).toBe('新手机'));
    expect(field('contact').value).toBe('11 4000 2000');
  });

  test('gives way when the user asks for what is stored', async () => {
    await open();
    type('contact', '11 4000 2000');
    // Unlike a press on the ground, this key forgets what was typed before it reads.
    await press('重新加载');
    expect(field('contact').value).toBe('11 4000 1000');
    await press('保存资料');
    expect(sent.at(-1)?.body).toMatchObject({ fields: {} });
  });
});

describe('codes', () => {
  const activated: PersonProfileRecord['activation'] = {
    ...stored.activation,
    state: 'activated',
    activated_at: '2027-01-02T12:00:00Z',
  };
  // Whole seconds of the real clock, since readCode refuses fractions and compares the end with
  // Date.now().
  const now = Math.floor(Date.now() / 1000);
  const code = { account: '1234567890', state: 'issued', code: 'ABCD1234', expires_at: now + 3600 };

  // Each row gives the keys expected, then what differs in the profile and in the person's record.
  test.each<[string, string[], Partial<PersonProfileRecord>, Partial<TeamPersonRecord>]>([
    ['a new person', ['生成授权码'], {}, {}],
    ['an account of nine digits', [], {}, { login_account: '123456789' }],
    ['the owner', [], {}, { kind: 'owner' }],
    ['without the right', [], { can_activate: false }, {}],
    ['an activated person', ['生成密码重置码'], { activation: activated, can_activate: false, can_reset: true }, {}],
    ['somebody who may not be let in again', [], { activation: activated, can_activate: false }, {}],
  ])('%s', async (_, expected, changes, record) => {
    await open(changes, { ...person, ...record });
    expect(['生成授权码', '生成密码重置码'].filter(key)).toEqual(expected);
  });

  test('a code whose answer was lost is asked for by the same request, and outlives a new drawing', async () => {
    await open();
    // A reply about another account tells nothing of this request, so its id stays in use for the
    // next press.
    answers['/activation-code'] = () => ({ ...code, account: '0000000000' });
    await press('生成授权码');
    expect(status()).toBe('授权码结果未确认，请重试核对。');
    answers['/activation-code'] = () => code;
    await press('生成授权码');
    // Readings aren't in sent, so it holds just the two requests for a code; equal bodies mean an
    // equal id.
    expect(new Set(sent.map(({ body }) => JSON.stringify(body))).size).toBe(1);
    profile = { ...profile, activation: { ...stored.activation, state: 'issued' } };
    await editor.reload();
    expect(element('.team-code').textContent).toBe('ABCD1234');
    expect(element('.team-profile-password-status').textContent).toContain('原来的码作废');
    // With neither right left, no code tool is drawn and both forget what they showed.
    profile = { ...profile, activation: activated, can_activate: false };
    await editor.reload();
    expect(document.querySelector('.team-code')).toBeNull();
  });
});

describe('dismissing', () => {
  test('asks first', async () => {
    await open();
    window.LumatraDialog = { confirm: async () => false, alert: vi.fn(), close: vi.fn() };
    await press('停用人员');
    expect(sent).toEqual([]);
  });

  test('can be undone at once, even when the profile could not be read again', async () => {
    await open();
    // Only readings fail. The request for the new status gets the default reply, in which status
    // is still active, so the key 重新启用 can come from neither.
    answers[''] = () => {
      throw new Error('网络已断开');
    };
    await press('停用人员');
    expect(sent).toEqual([{ action: '/status', body: { status: 'disabled' } }]);
    expect(status()).toBe('人员已停用，当前会话立即失效，销售记录和历史资料已保留。');
    await press('重新启用');
    expect(sent.at(-1)?.body).toEqual({ status: 'active' });
  });
});

// Without a reason the list is empty and the device may be changed; the rest of the text then
// follows from the rights and the status. A reason puts a refusal in its place.
test.each<[reason: string | null, Partial<PersonProfileRecord>, text: string]>([
  [null, { can_activate: false, can_reset: true }, '可以更换设备。生成密码重置码'],
  [null, {}, '可以更换设备。生成授权码'],
  [null, { can_activate: false, status: 'disabled' }, '可以更换设备。请先重新启用'],
  ['active_shift', {}, '暂时不能更换设备：当前还有活动班次'],
])('whoever asks for another device hears the way there (%s, %o)', async (reason, changes, text) => {
  await open(changes);
  answers['/replacement-check'] = () => ({ reasons: reason ? [reason] : [] });
  await press('检查能否更换设备');
  expect(status()).toContain(text);
});

test.each([
  [true, false],
  [false, true],
])('a store without profiles offers to enable them unless the list does (%s)', async (sharedEnable, isOffered) => {
  // The profile allows enabling in both rows, so sharedEnable in the record alone decides whether
  // the key is there.
  await open({ enabled: false, can_enable: true }, { ...person, sharedEnable });
  expect(host().textContent).toContain('资料管理尚未启用');
  expect(Boolean(key('启用资料管理'))).toBe(isOffered);
});

test('a failed reading can be repeated', async () => {
  answers[''] = () => {
    throw new Error('网络已断开');
  };
  // Resolves in spite of the error, because the editor catches it and offers a key for another
  // try.
  await open();
  expect(status()).toContain('网络已断开');
  answers = {};
  key('重新加载资料')?.click();
  await vi.waitFor(() => expect(field('device_name').value).toBe('肉柜手机'));
});

test('taken away, the editor leaves nothing behind and late answers change nothing', async () => {
  host().setAttribute('tabindex', '-1');
  const onProfile = vi.fn();
  // Mounted without open, so that the first reading is still under way when the editor is taken
  // away.
  editor = mountProfileEditor(host(), person, request, undefined, onProfile);
  profile = stored;
  const late = editor.ensureLoaded();
  editor();
  await late;
  expect(onProfile).not.toHaveBeenCalled();
  // The host has its own tabindex of -1 back, which the editor had set to 0.
  expect(host().outerHTML).toBe('<div id="host" tabindex="-1"></div>');
});
