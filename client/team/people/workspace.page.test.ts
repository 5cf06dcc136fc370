/*
 * Runs the published list of people in a page against a scripted server: api records each request
 * in asked and replies from answers, while the tests click, type and open cards. The cases let one
 * reading follow another and check what stays on screen, what is locked and what the notice says.
 * Before each test the page, the queue and the options are built anew, and afterwards the
 * workspace is disposed of, so a case can change these shared variables freely.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { TeamPeopleList, TeamPersonRecord } from '../../../contract/people';
import { ApiError } from '../../core/requests/error';
import { element, nextFrame } from '../../ui/page-under-test';
import { listOf, person } from '../people-under-test';
import type { PeopleListOptions, TeamPeople, TeamRequest } from '../services';
import { publishTeamPeople } from './publish';

const wang = person('王建国');
const lucia = person('Lucía', { job_key: 'stocker' });
const start = listOf([wang, lucia]);
const lost = new ApiError(0, { message: '网络连接已断开。' });

/**
 * Requests in the order they were made; a reading has no body, so the tests find the writes by it.
 */
let asked: { path: string; body?: object }[];
/** The last one is given again and again. */
let answers: unknown[];
let options: PeopleListOptions;

const api: TeamRequest = async <Reply>(path: string, body?: object) => {
  asked.push({ path, body });
  // An answer may be a promise, which holds the request back until the test settles it, and an
  // Error is thrown as if the request had failed. With [a, b] the first request gets a and all
  // later ones get b.
  const answer = await (answers.length > 1 ? answers.shift() : answers[0]);
  if (answer instanceof Error) throw answer;
  return answer as Reply;
};

/** Stands in for the profile of each person: something to type into, and something that can't be pressed anyway. */
const profiles: Window['VarnoPersonProfiles'] = {
  mount(body) {
    body.innerHTML = '<input name="note"><button disabled>保存</button>';
    return Object.assign(() => {}, { ensureLoaded: async () => {}, reload: async () => {} });
  },
};

beforeEach(() => {
  document.body.innerHTML = `<section data-device-workspace-split>
    <details id="add"><summary>添加设备</summary><div id="storeDeviceAddBody"><p>请等待</p></div></details>
    <details open><summary>设备管理</summary><div id="list"></div></details>
  </section>`;
  window.VarnoPersonProfiles = profiles;
  publishTeamPeople();
  asked = [];
  answers = [start];
  options = { storeId: 's1', scopeKey: 'owner', api };
});
afterEach(() => {
  // Must run while the page still has #list: the next beforeEach replaces the body.
  people().dispose(list());
  vi.unstubAllGlobals();
  delete window.VarnoTeamBackup;
  delete window.VarnoPaymentTerminalLinks;
});

/** An answer that comes when the test says so. */
function later(): { promise: Promise<unknown>; resolve: (answer: unknown) => void } {
  let resolve = (_: unknown): void => {};
  const promise = new Promise((given) => {
    resolve = given;
  });
  return { promise, resolve: (answer) => resolve(answer) };
}

const list = (): HTMLElement => element('#list');
const notice = (): string => element('.team-people-notice').textContent;
const cards = (): string[] =>
  [...list().querySelectorAll<HTMLElement>('.team-person-card')].filter((card) => !card.hidden).map(idOf);
const idOf = ({ dataset }: HTMLElement): string => dataset.personId ?? '';
const card = (id: string): HTMLDetailsElement => element(`[data-person-id="${id}"]`);
const isReadOnly = (): boolean => element('.team-people-list').matches(':disabled');

function people(): TeamPeople {
  if (!window.VarnoTeamPeople) throw new Error('The list is not published.');
  return window.VarnoTeamPeople;
}
const mount = (changes: Partial<PeopleListOptions> = {}): Promise<void> =>
  people().mount(list(), { ...options, ...changes });

async function setOpen(id: string, open: boolean): Promise<void> {
  // The toggle event of a details element is sent later, not while open is being set, so whatever
  // listens to it acts only during the wait.
  card(id).open = open;
  await nextFrame();
}

const newcomer = person('新来的');
const renamed = { ...wang, display_name: '王大国' };
/**
 * This and the next text must stay equal to notes.postponed and notes.rightsChanged in the
 * workspace, word for word.
 */
const postponed = '名单有变化，收起打开的资料后显示。';
const changed = '人员权限已变化，编辑暂时只读；关闭编辑后重新核对。';

// Only the rights decide about the lock: a newcomer leaves can_edit and the list's rights as they
// were, while can_create false or the missing open card count as a change. A new name keeps ids
// and order, so not even a note is due.
test.each<[string, TeamPeopleList, { shows: string; readOnly: boolean; after: string[] }]>([
  [
    'somebody new',
    listOf([newcomer, wang, lucia]),
    { shows: postponed, readOnly: false, after: ['新来的', '王建国', 'Lucía'] },
  ],
  ['a new name alone', listOf([renamed, lucia]), { shows: '', readOnly: false, after: ['王建国', 'Lucía'] }],
  [
    'no right to add people',
    listOf([wang], { can_create: false }),
    { shows: changed, readOnly: true, after: ['王建国'] },
  ],
  ['the open one gone', listOf([lucia]), { shows: changed, readOnly: true, after: ['Lucía'] }],
])(
  'stands still while a card is open, and shows what came once it is closed: %s',
  async (_, next, { shows, readOnly, after }) => {
    await mount();
    await setOpen('王建国', true);
    const open = card('王建国');
    // Text that lives only in the page: it would be lost if the card were drawn again.
    element<HTMLInputElement>('[name="note"]', open).value = 'half a sentence';

    answers = [next];
    await mount();
    expect(cards()).toEqual(['王建国', 'Lucía']);
    expect(card('王建国')).toBe(open);
    expect(element<HTMLInputElement>('[name="note"]', open).value).toBe('half a sentence');
    expect([notice(), isReadOnly()]).toEqual([shows, readOnly]);

    // Closing the last open card takes the waiting reply, which is then drawn and releases the
    // lock.
    await setOpen('王建国', false);
    expect(cards()).toEqual(after);
    expect([notice(), isReadOnly()]).toEqual(['', false]);
  },
);

test('says on an open card at once what has changed about the person', async () => {
  await mount();
  await setOpen('王建国', true);
  answers = [listOf([renamed, lucia])];
  await mount();
  expect(element('.team-person-summary', card('王建国')).textContent).toContain('王大国');
});

test("the user's own search takes no rights away from the person whose card is open", async () => {
  await mount();
  await setOpen('王建国', true);
  // The search changes the path, and an open card missing under another path is not compared for
  // rights. What remains is a different set of people, hence the postponed note without the lock.
  answers = [listOf([lucia])];
  await userEvent.fill(element('[name="search"]'), 'luc');
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(notice()).toBe(postponed));
  expect(asked.at(-1)?.path).toBe('/api/identity/profiles?store_id=s1&search=luc&job_key=&status=');
  expect(isReadOnly()).toBe(false);
  await setOpen('王建国', false);
  expect(cards()).toEqual(['Lucía']);
});

test('another store begins anew; the same one is only read again', async () => {
  await mount();
  const before = card('王建国');
  // Same storeId and scopeKey, and a reply with the same text, so nothing is redrawn and the card
  // is the same element.
  await mount();
  expect(card('王建国')).toBe(before);
  await mount({ storeId: 's2' });
  expect(before.isConnected).toBe(false);
});

test('who looks for somebody else before the first answer is there gets her, not the one before', async () => {
  await mount();
  const first = later();
  // The first submit asks for wang and locks the list; the second finds it locked and is
  // remembered. When wang's reply is shown, its path differs from the filters now in the bar, so
  // luc is asked for.
  answers = [first.promise, listOf([lucia])];
  const search = element<HTMLInputElement>('[name="search"]');
  for (const name of ['wang', 'luc']) {
    search.value = name;
    search.form?.requestSubmit();
  }
  first.resolve(listOf([wang]));
  await vi.waitFor(() => expect(cards()).toEqual(['Lucía']));
  expect(asked.slice(-2).map(({ path }) => path)).toEqual([
    expect.stringContaining('search=wang'),
    expect.stringContaining('search=luc'),
  ]);
});

test('believes a list that its caller brings only when nobody searches', async () => {
  await mount({ initialData: start });
  expect(asked).toEqual([]);
  // Set without an event, so this alone starts no search; the next mount reads the filter from the
  // bar and therefore passes over initialData.
  element<HTMLInputElement>('[name="search"]').value = '王';
  await mount({ initialData: start });
  expect(asked).toHaveLength(1);
});

test('after a failed reading the people stay, to be read and found only', async () => {
  window.VarnoTeamBackup = {
    matchesPerson: ({ display_name }: Partial<TeamPersonRecord>, search: string) =>
      display_name?.toLowerCase().includes(search) === true,
  } as unknown as Window['VarnoTeamBackup'];
  await mount();
  answers = [lost];
  await expect(mount()).rejects.toBe(lost);
  expect([notice(), isReadOnly()]).toEqual(['暂未核对最新资料，当前仅查看上次内容。', true]);

  // The list stays locked, but with matchesPerson there the bar can still be used. It is given the
  // text trimmed and in lower case, so ' LUC' arrives as 'luc'.
  await userEvent.fill(element('[name="search"]'), ' LUC');
  expect(cards()).toEqual(['Lucía']);
  // Whoever searches again needn't know that the line is back.
  element<HTMLInputElement>('[name="search"]').value = '';
  answers = [start];
  element('.team-people-filters button').click();
  await vi.waitFor(() => expect([notice(), isReadOnly()]).toEqual(['', false]));
  expect(cards()).toEqual(['王建国', 'Lucía']);
});

test.each([401, 403])('a refusal with %i takes everything away and reaches the caller', async (status) => {
  await mount();
  const refusal = new ApiError(status, { message: '没有权限' });
  answers = [refusal];
  await expect(mount()).rejects.toBe(refusal);
  expect(cards()).toEqual([]);
  expect(list().textContent).toContain('已变化');
  expect(element('#storeDeviceAddBody').textContent).toBe('请等待设备资料核对后选择设备用途。');
});

test('shows nothing of an answer that comes after the page has moved on', async () => {
  let isCurrent = true;
  const answer = later();
  answers = [answer.promise];
  const reading = mount({ isCurrent: () => isCurrent });
  // The request began while the page was current; isCurrent is asked again once the answer is in,
  // and the answer is thrown away. mount still resolves, without an error.
  isCurrent = false;
  answer.resolve(start);
  await reading;
  expect(cards()).toEqual([]);
});

test('while it is checked, each control keeps its own state, and whoever typed goes on typing', async () => {
  await mount();
  await setOpen('王建国', true);
  const [input, button] = [
    element<HTMLInputElement>('[name="note"]'),
    element<HTMLButtonElement>('[disabled]', card('王建国')),
  ];
  input.focus();
  people().setChecking(list(), true);
  // The browser may take the focus off a disabled control only with the next frame; without this
  // wait its return wouldn't be tested.
  await nextFrame();
  expect(input.matches(':disabled')).toBe(true);
  people().setChecking(list(), false);
  // The button was disabled before the lock and must be so afterwards.
  expect([input.matches(':disabled'), button.disabled, document.activeElement]).toEqual([false, true, input]);
});

test('a reading that began before somebody was saved is not taken for the newest', async () => {
  let request: TeamRequest | undefined;
  await mount({ renderActions: (_body, _person, given) => (request = given) });
  const old = later();
  // In order: the write, the reading that starts before the write is done, and the one after it.
  // The finished write makes the workspace forget the reading under way, so the last mount asks
  // anew instead of joining it, and the old reply is dropped when it comes.
  answers = [{}, old.promise, listOf([newcomer, wang, lucia])];
  const saving = request?.('/api/identity/profiles', {});
  const before = mount();
  await saving;
  await mount();
  old.resolve(start);
  await before;
  expect(cards()).toEqual(['新来的', '王建国', 'Lucía']);
});

test('writes nothing while it is checked', async () => {
  let request: TeamRequest | undefined;
  await mount({ renderActions: (_body, _person, given) => (request = given) });
  people().setChecking(list(), true);
  await expect(request?.('/api/identity/profiles', {})).rejects.toThrow('正在核对');
  // The one request is the reading of the first mount: the write is stopped before it reaches api.
  expect(asked).toHaveLength(1);
});

test('a card reader that was linked reads the list again, and only a verified one counts', async () => {
  let afterSave: (() => unknown) | undefined;
  window.VarnoPaymentTerminalLinks = {
    mount(host, _person, given) {
      host.insertAdjacentHTML('beforeend', '<details class="reader"><summary>更换刷卡机</summary></details>');
      afterSave = given.afterSave;
      return () => {};
    },
  };
  const till = person('旧收银机', { object_type: 'cashier_device', source_device_id: '7' });
  answers = [listOf([till, wang])];
  await mount();
  // This reload runs in the background, where only a list marked 'verified' is taken; 'pending'
  // leaves both cards in place.
  answers = [listOf([wang], { original_devices_sync: 'pending' })];
  await afterSave?.();
  expect(cards()).toEqual(['旧收银机', '王建国']);

  // Somebody is just changing it.
  element<HTMLDetailsElement>('.reader').open = true;
  answers = [listOf([wang])];
  await afterSave?.();
  expect(cards()).toEqual(['旧收银机', '王建国']);
  element<HTMLDetailsElement>('.reader').open = false;
  await vi.waitFor(() => expect(cards()).toEqual(['王建国']));
});

async function makeSomebody(): Promise<void> {
  // openCreator does nothing until a list that allows creation is there, so mount must be awaited
  // first.
  people().openCreator(list());
  await userEvent.click(element('[data-device-role="carnicero"]'));
  await userEvent.fill(element('[name="device_name"]'), '肉柜手机 2');
  await userEvent.fill(element('#storeDeviceAddBody [name="display_name"]'), '新来的');
  await userEvent.click(element('.team-people-create .main'));
}

test('whoever was just made stands open before the user once he has read that she is there', async () => {
  // Holds the message open: the list with her is read meanwhile, but her card may open only after
  // the message is closed.
  const read = later();
  window.LumatraDialog = { alert: () => read.promise } as unknown as Window['LumatraDialog'];
  await mount();
  answers = [newcomer, listOf([wang, lucia, newcomer])];
  await makeSomebody();
  await vi.waitFor(() => expect(cards()).toContain('新来的'));
  expect(card('新来的').open).toBe(false);
  read.resolve(true);
  await vi.waitFor(() => expect(card('新来的').open).toBe(true));
  expect(document.activeElement).toBe(element('summary', card('新来的')));
  expect(element<HTMLDetailsElement>('#add').open).toBe(false);
});

test('a creation whose outcome is unknown waits for the next list of the same store, and of no other', async () => {
  await mount();
  answers = [lost];
  await makeSomebody();
  await vi.waitFor(() => expect(element('#storeDeviceAddBody').textContent).toContain('网络连接已断开'));
  const [sent] = asked.filter(({ body }) => body);

  // Otherwise lost would be repeated for the readings of both stores.
  answers = [start];
  await mount({ storeId: 's2' });
  expect(element('.team-people-create').textContent).not.toContain('重试上次新增');
  await mount();
  expect(element('.team-people-create').textContent).toContain('重试上次新增');

  answers = [newcomer, listOf([newcomer])];
  await userEvent.click(element('[data-label="重试上次新增"]'));
  await vi.waitFor(() => expect(cards()).toEqual(['新来的']));
  // The retry sends the same path and body as the first attempt.
  expect(asked.filter(({ body }) => body)).toEqual([sent, sent]);
});

test('without a store people can be prepared, and the list says what it waits for', async () => {
  await people().mountDraft(list(), { scopeKey: 'owner' });
  people().openCreator(list());
  expect(element('.team-people-create').textContent).toContain('肉柜设备');
  expect([element('.team-people-list').checkVisibility(), notice()]).toEqual([false, '选好门店后，这里显示店内人员。']);
});

test('who may add nobody is told so in the place of the forms', async () => {
  answers = [listOf([wang], { can_create: false })];
  await mount();
  expect(element('.team-people-create').hidden).toBe(true);
  element<HTMLDetailsElement>('#add').open = true;
  const shown = [...element('#storeDeviceAddBody').children].filter((child) => child.checkVisibility());
  expect(shown.map(({ textContent }) => textContent)).toEqual(['', '当前账号不能添加人员和设备，请联系店主。']);
});
