import { beforeEach, expect, test, vi } from 'vitest';
import type { CashierRecord } from '../../../contract/cashier';
import type { CashierPasswordKey } from '../../../contract/checkout';
import { toBase64 } from '../../core/bytes';
import type { ScopedIdentity } from '../../core/identity';
import { ApiError } from '../../core/requests/error';
import type { ApiOptions } from '../../core/requests/options';
import { received } from '../../core/requests/received-under-test';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { ana } from './cashier-under-test';
import { bindCashierForm, openCashierForm } from './editing';
import { findCashier, loadList } from './list';
import markup from './panel.html?raw';

/**
 * Has the number 2, so a new cashier is offered 3 once he is in the list.
 */
const luis = { ...ana, id: 2, number: '2', name: 'Luis' };

/** As the shop keeps them, and counts their changes. */
let cashiers: CashierRecord[] = [ana];
let version = 1;
let password_key: CashierPasswordKey | undefined;

const field = (name: string): HTMLInputElement => element(`#cashierForm [name="${name}"]`);
const told = (): string => element('#cashierForm [role="status"]').textContent ?? '';

const save = (): void => element<HTMLFormElement>('#cashierForm').requestSubmit();
const isSaved = (): Promise<void> =>
  vi.waitFor(() => expect(element<HTMLDialogElement>('#cashierFormDialog').open).toBe(false));

/**
 * Raises the version too, so the next save from the form still carries the old one and is refused.
 */
function changeElsewhere(present: CashierRecord[]): void {
  cashiers = present;
  version += 1;
}

/**
 * Gets only what passed the version check, and gets it before the answer goes out: a write whose
 * answer fails is still counted here.
 */
const written = vi.fn();
/** How the answer of a write comes. */
const answer = vi.fn(async (): Promise<void> => {});
const notice = vi.fn();

// The order matters: the form is bound to markup that stands already, and the list is read through
// the services provided just before.
beforeEach(async () => {
  document.body.innerHTML = markup;
  [cashiers, version] = [[ana], 1];
  password_key = undefined;
  const list = () => ({ resource_id: 'shop-1', version: String(version), items: cashiers, password_key });
  provide({
    api: (async (path: string, { method, json }: ApiOptions) => {
      // Without a method it is a read. Paths with a query get an empty list, the others the
      // cashiers.
      if (!method) return path.includes('?') ? { items: [] } : list();
      const sent = received(json);
      if (sent.expected_version !== String(version))
        throw new ApiError(409, { message: '名单已修改', code: 'VERSION_CONFLICT' });
      written(sent);
      await answer();
      return list();
    }) as never,
    notice,
    teamPanelScope: () => 'shop-1',
    currentScopedIdentity: () => ({ account_key: 'ana', resource_id: 'shop-1' }) as ScopedIdentity,
  });
  bindCashierForm();
  await loadList();
});

test('a list that another device has changed is read again, and what was typed needn’t be', async () => {
  openCashierForm(null);
  [field('name').value, field('password').value] = ['王芳', '432165'];
  // The form has offered a number from the list with Ana alone. This makes both that number and
  // the version outdated.
  changeElsewhere([ana, luis]);
  save();
  await vi.waitFor(() => expect(told()).toContain('已经重新读取'));
  save();
  await isSaved();
  // The number wasn't touched, so it follows the new list, from 2 to 3. Name and password were
  // typed and stay.
  expect(written.mock.lastCall?.[0]).toMatchObject({ number: '3', name: '王芳', password: '432165' });

  // Whoever was dismissed meanwhile isn't taken back by a corrected name.
  openCashierForm(findCashier('2') ?? null);
  field('name').value = 'Luis Paz';
  // Only the name was typed here, so the note and the dismissal have to come from the new list and
  // go out with the second save.
  changeElsewhere([ana, { ...luis, disabled: true, note: 'se fue' }]);
  save();
  await vi.waitFor(() => expect(told()).toContain('已经重新读取'));
  save();
  await isSaved();
  expect(written.mock.lastCall?.[0]).toMatchObject({ name: 'Luis Paz', note: 'se fue', disabled: true });
});

test('a new password can’t be read on its way through the shop’s network', async () => {
  const rsa = { name: 'RSA-OAEP', hash: 'SHA-256', modulusLength: 2048, publicExponent: new Uint8Array([1, 0, 1]) };
  const { publicKey } = await crypto.subtle.generateKey(rsa, true, ['encrypt', 'decrypt']);
  // Offering a key in the list is what makes the form seal the password; in the other tests there
  // is none and it goes as typed.
  password_key = { key_id: 'k', spki: toBase64(await crypto.subtle.exportKey('spki', publicKey)), expires_at: 0 };
  openCashierForm(ana);
  field('password').value = 'clave-4321';
  save();
  await isSaved();
  const [sent] = written.mock.lastCall ?? [];
  expect(sent).toMatchObject({ name: 'Ana', password_envelope: { key_id: 'k' } });
  // Looks through the whole request, so the password mustn't stand beside the envelope either.
  expect(JSON.stringify(sent)).not.toContain('clave');
});

test('whoever closes the form before the answer comes goes on with another undisturbed', async () => {
  let arrive = (): void => {};
  // Holds back the answer to this one save, until arrive is called.
  answer.mockImplementationOnce(() => new Promise((resolve) => (arrive = resolve)));
  openCashierForm(ana);
  save();
  // Until the shop has the request in hand, closing the form wouldn't yet be closing it before the
  // answer.
  await vi.waitFor(() => expect(answer).toHaveBeenCalled());
  element<HTMLDialogElement>('#cashierFormDialog').close();
  openCashierForm(null);
  field('name').value = '王芳';
  arrive();
  await vi.waitFor(() => expect(notice).toHaveBeenLastCalledWith('Ana 已保存。'));
  // The dialog is open both before and after, so being open isn't enough to go by: the answer
  // belongs to an earlier opening.
  expect(element<HTMLDialogElement>('#cashierFormDialog').open).toBe(true);
  expect(field('name').value).toBe('王芳');
});

test('whoever has closed the form reads whose change has failed', async () => {
  let fail = (_error: Error): void => {};
  answer.mockImplementationOnce(() => new Promise((_, reject) => (fail = reject)));
  openCashierForm(ana);
  save();
  await vi.waitFor(() => expect(answer).toHaveBeenCalled());
  element<HTMLDialogElement>('#cashierFormDialog').close();
  openCashierForm(null);
  fail(new ApiError(504, { message: '门店没有及时回答' }));
  // The title was taken when the form was submitted. By now the heading is that of a new cashier.
  await vi.waitFor(() => expect(notice).toHaveBeenLastCalledWith('修改 Ana：门店没有及时回答', true));
  expect(told()).toBe('');
});

test('a save whose answer was lost on the way goes out again as the same', async () => {
  // Fails after the write was noted, as when the shop has saved and only its answer got lost.
  answer.mockRejectedValueOnce(new ApiError(504, { message: '门店没有及时回答' }));
  openCashierForm(ana);
  save();
  await vi.waitFor(() => expect(told()).toContain('没有及时回答'));
  save();
  await isSaved();
  // Equal in everything, the operation_id included, by which a repeat can be known as the same
  // change. Only the last two calls count, as earlier tests wrote through the same mock.
  const [first, second] = written.mock.calls.slice(-2);
  expect(second).toEqual(first);
});

test('a complaint goes once something else stands in its field', async () => {
  openCashierForm(null);
  // A new cashier without a password is refused before anything is sent, and the complaint names
  // its field.
  save();
  await vi.waitFor(() => expect(told()).toContain('密码'));
  // It has to bubble, because the form listens for its fields.
  const type = (name: string) => field(name).dispatchEvent(new Event('input', { bubbles: true }));
  type('name');
  expect(told()).toContain('密码');
  type('password');
  expect(told()).toBe('');
});
