/*
 * Mounts the card reader block on a made-up till and works it through its visible buttons, with a
 * mocked request function in place of the server. Followed through the tests is the revision:
 * every change sends the one last seen, and a reply or a conflict brings the next. The fixtures
 * carry revisions 1 and 2, so the numbers in the expected requests show which record was used.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { PaymentTerminal, TeamPersonRecord } from '../../../contract/people';
import { ApiError } from '../../core/requests/error';
import { element } from '../../ui/page-under-test';
import type { TeamRequest, TerminalLinkOptions } from '../services';
import { mountCardReader } from './link';

const unbound: PaymentTerminal = { bound: false, model: '', serial: '', revision: 1 };
const bound: PaymentTerminal = { bound: true, model: '', serial: 'N950-77', revision: 2 };

let api: ReturnType<typeof vi.fn>;
/**
 * Looked up anew at each call, so the helpers keep working when the block replaces its content
 * after an answer.
 */
const host = (): HTMLElement => element('#host');
const input = (name: string): HTMLInputElement => element(`[name="${name}"]`);
const info = (): string => element('.payment-terminal-info b').textContent ?? '';
const status = (): string => element('[role="status"]').textContent ?? '';

function key(label: string): HTMLButtonElement {
  const found = [...document.querySelectorAll('button')].find(({ textContent }) => textContent === label);
  // Throws with the label, so that a missing button is named in the failure.
  if (!found) throw new Error(`There is no key ${label}.`);
  return found;
}

/**
 * Returns the function that takes the block away again. The defaults describe a user who may do
 * everything; a test overrides only what it is about.
 */
function mount(payment_terminal: PaymentTerminal | null, options: Partial<TerminalLinkOptions> = {}): () => void {
  // The slash in the id shows that it is escaped in the path: t/1 has to arrive as t%2F1.
  const till = { id: 't/1', publicid: 't/1', status: 'active', payment_terminal } as TeamPersonRecord;
  const given = { storeId: 'store', api: api as unknown as TeamRequest, canManage: true, sourceVerified: true };
  return mountCardReader(host(), till, { ...given, ...options });
}

beforeEach(() => {
  document.body.innerHTML = '<div id="host"></div>';
  api = vi.fn(async () => ({ payment_terminal: bound }));
});

test('a device that takes no card reader shows nothing', () => {
  mount(null)();
  expect(host().childElementCount).toBe(0);
});

test('whoever may not manage readers sees which one it is', () => {
  mount(bound, { canManage: false });
  // The model is empty here, so the general word 刷卡机 stands in its place.
  expect(info()).toBe('刷卡机 · N950-77');
  expect(document.querySelector('details')).toBeNull();
});

test('a reader is linked once, however often the key is pressed, and taken away after a question', async () => {
  const afterSave = vi.fn();
  mount(unbound, { afterSave });
  input('serial').value = ' N950-77 ';
  key('保存对应').click();
  // The first press has locked the form by now, so this one does nothing and a single request is
  // expected below.
  key('保存对应').click();
  await vi.waitFor(() => expect(afterSave).toHaveBeenCalledOnce());
  const path = '/api/identity/profiles/t%2F1/payment-terminal';
  const first = { store_id: 'store', action: 'bind', expected_revision: 1, serial: 'N950-77', model: '' };
  expect(api.mock.calls).toEqual([[path, first]]);
  expect(info()).toBe('刷卡机 · N950-77');

  api.mockResolvedValue({ payment_terminal: { ...unbound, revision: 3 } });
  expect(key('确认解除').checkVisibility()).toBe(false);
  // Content of a closed details element is invisible anyway. Opened, only the hidden attribute of
  // the question decides, which the next press takes away.
  element<HTMLDetailsElement>('details').open = true;
  key('解除对应').click();
  expect(key('确认解除').checkVisibility()).toBe(true);
  key('确认解除').click();
  await vi.waitFor(() => expect(info()).toBe('尚未对应刷卡机'));
  // Revision 2 comes from the reply to the linking, not from the record the block was mounted
  // with.
  expect(api).toHaveBeenLastCalledWith(path, { store_id: 'store', action: 'unbind', expected_revision: 2 });
});

test('the second of two is told, and may replace what the first one wrote', async () => {
  // The refusal carries the record as it stands now. The block shows that reader, N950-77, but
  // keeps the typed N950-78, so pressing again sends it with revision 7.
  const refusal = { message: '刚刚在其他设备修改过', conflict: { ...bound, revision: 7 } };
  api.mockRejectedValueOnce(new ApiError(409, refusal));
  mount(unbound);
  input('serial').value = 'N950-78';
  key('保存对应').click();
  await vi.waitFor(() => expect(status()).toBe('刚刚在其他设备修改过'));
  expect(info()).toBe('刷卡机 · N950-77');
  key('保存对应').click();
  const expected = expect.objectContaining({ serial: 'N950-78', expected_revision: 7 });
  expect(api).toHaveBeenLastCalledWith(expect.anything(), expected);
});

test('without a verified list of devices nothing can be linked, also after a failure', async () => {
  api.mockRejectedValue(new Error('网络已断开'));
  mount(bound, { sourceVerified: false });
  // Unlinking works without the verified list. After its failure the other buttons are freed,
  // while saving stays disabled.
  key('确认解除').click();
  await vi.waitFor(() => expect(status()).toBe('网络已断开'));
  expect([key('保存对应').disabled, key('取消').disabled]).toEqual([true, false]);
});

test('an answer that comes after the block was taken away changes nothing', async () => {
  let answer = (_: unknown): void => {};
  api.mockReturnValue(new Promise((resolve) => (answer = resolve)));
  const afterSave = vi.fn();
  const dispose = mount(unbound, { afterSave });
  input('serial').value = 'N950-78';
  key('保存对应').click();
  // The request is still open when the block goes. Its answer must neither draw into the emptied
  // host nor call afterSave.
  dispose();
  answer({ payment_terminal: bound });
  await Promise.resolve();
  expect([host().childElementCount, afterSave.mock.calls.length]).toEqual([0, 0]);
});
