/*
 * Tests the price sharing panel as a page: the real markup and `startPriceSharing` run against a
 * mocked `api`, while the tests click controls and read texts or the body of a save. `sharing` is
 * what the mock answers by default; `open` sets it and has the page read it. Answers queued with
 * the `Once` methods go first, so they must be queued in the order of the requests. Notices are
 * collected in `said`.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type {
  MarketSharing,
  ReferenceSettings,
  ReferenceSharing,
  ReferenceUser,
} from '../../../contract/price-sharing';
import { ApiError } from '../../core/requests/error';
import type { ApiOptions } from '../../core/requests/options';
import { received } from '../../core/requests/received-under-test';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { element, nextFrame } from '../../ui/page-under-test';
import markup from './panel.html?raw';
import { startPriceSharing } from './start';

/**
 * `owner(9)` is "u9" with the number 200009, which passes the check for six digits. `more` is
 * spread last, so even an explicit undefined in it replaces a default.
 */
const owner = (id: number, more: Partial<ReferenceUser> = {}): ReferenceUser => ({
  ...{ id: `u${id}`, identifier: String(200000 + id), name: `名${id}`, display_name: `名${id}`, has_avatar: false },
  ...{ is_contact: true, is_reference: false, is_shared: false, selected: false, allow_user_view_my_price: false },
  ...{ paired: true, shares_with_me: false, views_my_prices: false },
  ...{ prices_updated_at: null, price_count: 0, freshness: 'normal' },
  ...more,
});
const owners = (count: number, more?: Partial<ReferenceUser>) =>
  Array.from({ length: count }, (_, index) => owner(index + 1, more));

const off: MarketSharing = { enabled: false, status: 'off', in_grace: false, grace_ends_at: null };
let sharing: ReferenceSharing;
const answer = vi.fn<(path: string, body?: unknown) => Promise<unknown>>();
const said: string[] = [];
const confirm = vi.fn(async () => true);

async function open(users: ReferenceUser[], market = off): Promise<void> {
  // Set before the reading, since the default answer hands out what `sharing` holds at that
  // moment.
  sharing = { market, users };
  await services.loadReferenceSources();
}

const control = (id: string, kind: string, place = '#referenceSourceList'): HTMLInputElement =>
  element(`${place} [data-reference-user="${id}"][data-reference-kind="${kind}"]`);
const shown = (selector: string): string => element(selector).textContent?.replace(/\s+/g, ' ').trim() ?? '';
const cards = (): number => document.querySelectorAll('#referenceSourceList article').length;

async function save(): Promise<ReferenceSettings | undefined> {
  // Forgets the earlier requests, so that the body found below belongs to this save.
  answer.mockClear();
  element('#referenceSourcesForm footer > .main').click();
  await vi.waitFor(() =>
    expect(element<HTMLButtonElement>('#referenceSourcesForm footer > .main').disabled).toBe(false),
  );
  // Requests without a body are passed over; undefined means that nothing was sent.
  return answer.mock.calls.find(([, body]) => body)?.[1] as ReferenceSettings | undefined;
}

function search(number: string): void {
  const input = element<HTMLInputElement>('#referenceUserSearch');
  input.value = number;
  // Setting `value` from a script fires no event, so the typing is announced by hand.
  input.dispatchEvent(new Event('input', { bubbles: true }));
  element('#referenceUserSearchButton').click();
}

beforeEach(() => {
  document.body.innerHTML = markup;
  said.length = 0;
  // Also drops queued answers that the test before didn't use up.
  answer.mockReset();
  // Looks at `sharing` on each call, so a test can replace it after `open`.
  answer.mockImplementation(async () => sharing);
  confirm.mockClear();
  state.referenceSharing = undefined;
  provide({
    api: (async (path: string, { json }: ApiOptions = {}) => answer(path, received(json))) as never,
    notice: (message: string) => void said.push(message),
    showVarnoConfirm: confirm as never,
    loadDashboard: (async () => {}) as never,
  });
  // Comes last, because the markup and the mocked services have to be in place.
  startPriceSharing();
});

test('there is room for 20 contacts: the next one is refused until another has left', async () => {
  // The 21st is no contact, but he is drawn because he shares with me, and so there is a control
  // to click.
  await open([...owners(20), owner(21, { is_contact: false, shares_with_me: true })]);
  control('u21', 'contact').click();
  expect(said.at(-1)).toContain('最多添加 20 位');
  // One leaves and one joins: 20 - 1 + 1 is within the limit again.
  control('u1', 'contact').click();
  control('u21', 'contact').click();
  const ids = (await save())?.contact_user_ids;
  expect(ids).toHaveLength(20);
  expect([ids?.includes('u21'), ids?.includes('u1')]).toEqual([true, false]);
});

test('with three sources the others are closed, and the three can still be given up', async () => {
  await open([...owners(3, { is_reference: true }), owner(4)]);
  expect(control('u4', 'reference').disabled).toBe(true);
  // `click()` from a script doesn't move the focus, so it is set first.
  control('u2', 'reference').focus();
  control('u2', 'reference').click();
  // The list is drawn anew, and the keyboard goes on from where it was.
  expect(document.activeElement).toBe(control('u2', 'reference'));
  expect(control('u4', 'reference').disabled).toBe(false);
  control('u4', 'reference').click();
  // u4 has taken the place of u2. The ids follow the order of the list.
  expect((await save())?.source_user_ids).toEqual(['u1', 'u3', 'u4']);
});

test('who leaves the list is in none of the three that are saved', async () => {
  await open(owners(2, { is_reference: true, is_shared: true }));
  control('u1', 'contact').click();
  // u1 had all three rights and lost them with the contact. Sharing is saved by number, the other
  // two by id.
  expect(await save()).toEqual({ contact_user_ids: ['u2'], source_user_ids: ['u2'], identifiers: ['200002'] });
});

test('who was found by his number is saved, though he was on no list', async () => {
  await open([]);
  // Queued after `open`, or the first reading would take it instead of the search.
  answer.mockResolvedValueOnce({ user: owner(9, { is_contact: false }) });
  search('200009');
  // The click stands inside the wait, which tries again until the answer has been drawn and the
  // control exists.
  await vi.waitFor(() => control('u9', 'contact', '#referenceSearchResult').click());
  // As a contact he now stands in the list too, and this choice is made there.
  control('u9', 'share').click();
  expect(await save()).toEqual({ contact_user_ids: ['u9'], source_user_ids: [], identifiers: ['200009'] });
});

test('who is found while the list is still being read stays found', async () => {
  let finish = (): void => {};
  // Holds the reading of the list open. The promise runs its function at once, so `finish` is the
  // real one by the time it is called.
  answer.mockReturnValueOnce(
    new Promise((resolve) => {
      finish = () => resolve({ market: off, users: owners(1) });
    }),
  );
  const isRead = services.loadReferenceSources();
  // Second in the queue, because the list has already asked for its answer.
  answer.mockResolvedValueOnce({ user: owner(9, { is_contact: false }) });
  search('200009');
  await vi.waitFor(() => expect(shown('#referenceSearchResult')).toContain('名9'));
  finish();
  await isRead;
  control('u9', 'contact', '#referenceSearchResult').click();
  // u1 comes from the late list and u9 from the search, so neither has pushed out the other.
  expect((await save())?.contact_user_ids).toEqual(['u1', 'u9']);
});

test('only six digits are searched for, and the answer to an earlier number is dropped', async () => {
  await open([]);
  answer.mockClear();
  // A leading zero, five digits and a letter: each is refused before a request is made.
  for (const wrong of ['012345', '12345', '12a456']) search(wrong);
  expect(shown('#referenceSearchResult')).toContain('6 位');
  expect(answer).not.toHaveBeenCalled();

  let answerFirst = (_: unknown): void => {};
  const first = new Promise<unknown>((resolve) => {
    answerFirst = resolve;
  });
  // The first search gets an answer that is still open and the second gets one at once, so they
  // arrive in reverse order.
  answer.mockReturnValueOnce(first).mockResolvedValueOnce({ user: owner(2) });
  search('200001');
  search('200002');
  await vi.waitFor(() => expect(shown('#referenceSearchResult')).toContain('名2'));
  answerFirst({ user: owner(1) });
  // Leaves time for the late answer to be handled; without it the next check would pass too early
  // to prove anything.
  await nextFrame();
  expect(shown('#referenceSearchResult')).toContain('名2');

  answer.mockRejectedValueOnce(new ApiError(404, { message: '没有找到该用户' }));
  search('200003');
  await vi.waitFor(() => expect(shown('#referenceSearchResult')).toContain('没有这个编号'));
});

// A direction works only when both sides have chosen it: `is_reference` with `shares_with_me`,
// `is_shared` with `views_my_prices`. The row with `paired` false has the same choices as "he lets
// me", and still nothing works.
test.each<[string, Partial<ReferenceUser>, string]>([
  ['both agree', { is_reference: true, is_shared: true, shares_with_me: true, views_my_prices: true }, '互相可以查看'],
  ['he lets me', { is_reference: true, shares_with_me: true }, '可以查看对方'],
  ['I let him', { is_shared: true, views_my_prices: true }, '对方可以查看'],
  ['only I have chosen', { is_reference: true, is_shared: true }, '等待双方授权'],
  ['he has no shop', { is_reference: true, shares_with_me: true, paired: false }, '等待双方授权'],
  ['nobody has chosen', {}, '没有共享'],
])('the badge tells what works when %s', async (_, choices, badge) => {
  await open([owner(1, choices)]);
  expect(shown('.sharing-user .state')).toBe(badge);
});

test('whoever may see prices is a contact, also without being stored as one; texts stay texts', async () => {
  // The undefined replaces the default true, so being a contact has to follow from
  // `allow_user_view_my_price`.
  const allowed = { is_contact: undefined, allow_user_view_my_price: true };
  await open([owner(1, { ...allowed, name: '', display_name: '<img src=x>' }), owner(2, { is_contact: false })]);
  // u2 gets no card, as he is no contact and neither side sees prices. The tag in the name appears
  // as text, so no element was made of it.
  expect([cards(), shown('.avatar'), shown('.sharing-user b')]).toEqual([1, '柏', '<img src=x>']);
});

test('without its picture an owner is known by his initial', async () => {
  // This character takes two UTF-16 units; cutting the name after one unit would show half of it.
  await open([owner(1, { has_avatar: true, name: '𠮷田' })]);
  await vi.waitFor(() => expect(document.querySelector('.avatar img')).toBeNull());
  expect(shown('.avatar')).toBe('𠮷');
});

test('leaving the market is asked about, and a refused change turns the switch back', async () => {
  await open([], { ...off, enabled: true, status: 'active' });
  const toggle = element<HTMLInputElement>('#sharePricesToggle');
  answer.mockClear();
  confirm.mockResolvedValueOnce(false);
  toggle.click();
  // The click itself turns the switch off at once, so true here means that it was turned back.
  await vi.waitFor(() => expect(toggle.checked).toBe(true));
  expect(answer).not.toHaveBeenCalled();

  answer.mockRejectedValueOnce(new Error('服务器没有响应'));
  toggle.click();
  // The whole list is compared, so a notice of success beside the error would fail the test.
  await vi.waitFor(() => expect(said).toEqual(['服务器没有响应']));
  expect([toggle.checked, toggle.disabled]).toEqual([true, false]);
});

test('an accepted change stands, although it can’t be read again', async () => {
  await open([]);
  // The first answer accepts the change, the second fails the reading that follows it.
  answer.mockResolvedValueOnce(sharing).mockRejectedValueOnce(new Error('超时'));
  const toggle = element<HTMLInputElement>('#sharePricesToggle');
  toggle.click();
  await vi.waitFor(() => expect(said).toEqual(['已加入市场参考价共享', expect.stringContaining('已保存，但没有读到')]));
  expect([toggle.checked, toggle.disabled]).toEqual([true, false]);
});

test('the choice about the market is shown as it stands, also when the overview can’t be read', async () => {
  await open([]);
  // `Promise.all` fails with the overview but doesn't stop the other reading, whose answer is
  // still drawn.
  provide({ loadDashboard: () => Promise.reject(new Error('超时')) });
  // Changed before the click, so that the reading after the save finds the new status.
  sharing = { ...sharing, market: { ...off, enabled: true, status: 'active' } };
  element('#sharePricesToggle').click();
  await vi.waitFor(() => expect(shown('#sharingStatusText')).toContain('已参与'));
});
