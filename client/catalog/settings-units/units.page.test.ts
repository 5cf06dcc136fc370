/*
 * Runs the unit panel on its own markup against a replaced `api`. A call with `json` goes to the
 * mock `write`, and one without gets the list with `pending`. `shop` and `way` form the cache key,
 * so a test can switch the database or just the way to it. The tests press real buttons, then look
 * at the status line, the edit form and the bodies that were sent.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { catalogPaths, type UnitOperation, type UnitRecord } from '../../../contract/catalog';
import { ApiError } from '../../core/requests/error';
import type { ApiOptions } from '../../core/requests/options';
import { received } from '../../core/requests/received-under-test';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { refreshWindowsUnits } from './changes';
import markup from './panel.html?raw';
import { unitPanel } from './unit-state';
import { startUnits } from './units';

const unit = (code: string, name = code): UnitRecord => ({ code, name, chinese_name: '', spanish_name: '' });
/**
 * Units 2 and 3 differ only in case, so both fit the standard `kg`. Unit 4 is the one that
 * `rename` edits.
 */
const units = [unit('1', 'u'), unit('2', 'kg'), unit('3', 'KG'), unit('4', 'caja')];
const write = vi.fn<(path: string, body: Record<string, unknown>) => Promise<unknown>>();
let pending: UnitOperation[] = [];
/** The database, and the way there. */
let [shop, way] = ['7', 'lan'];

const told = (): string => element('#catalogUnitCreateStatus').textContent ?? '';
const retry = (): HTMLButtonElement => element('#catalogUnitCreateStatus button');
const press = (selector: string): void => element<HTMLButtonElement>(selector).click();
const name = (): HTMLInputElement => element('#catalogUnitEditForm [name="name"]');
/**
 * In the order of sending: index 0 is the first try and index 1 the retry.
 */
const sent = (): Record<string, unknown>[] => write.mock.calls.map(([, body]) => body);

beforeAll(() => {
  document.body.innerHTML = markup;
  provide({
    api: (async (path: string, { json }: ApiOptions) =>
      json ? write(path, received(json)) : { units, version: 'v1', pending_operations: pending }) as never,
    posProductMetadataCacheKey: () => `${shop}|${way}||ana`,
    selectedDatabaseResource: () => ({ is_owner: true }) as never,
    databaseBackupReadOnly: () => false,
  });
  startUnits();
});
beforeEach(async () => {
  write.mockReset();
  pending = [];
  [shop, way] = ['7', 'lan'];
  // The panel is one object for all tests, and a task left by one would block the editor in the
  // next.
  unitPanel.task = null;
  await refreshWindowsUnits();
});

/**
 * Goes the way of a user: opens the editor, types the name and submits. Saving goes on after it
 * returns, so callers wait for the status line.
 */
function rename(to: string): void {
  press('[data-unit="4"] [data-edit-unit]');
  name().value = to;
  press('#catalogUnitEditForm [type="submit"]');
}

test('a change without an answer holds everything else, and its retry outlasts a new reading on another way', async () => {
  // Status 0 stands for a lost connection: the change may have been made, so the task is kept.
  write.mockRejectedValueOnce(new ApiError(0, { message: '连接中断' }));
  rename('cajón');
  await vi.waitFor(() => expect(told()).toContain('输入已保留'));
  expect(name().disabled).toBe(true);
  way = 'remote';
  await refreshWindowsUnits();
  press('[data-unit="1"] [data-move="1"]');
  press('[data-unit="1"] [data-edit-unit]');
  // Both presses were refused because of the task. The form is hidden because the reading before
  // them closed the editor.
  expect([unitPanel.isOrderChanged, element('#catalogUnitEditForm').hidden]).toEqual([false, true]);

  // The refused presses wrote over the status line and its button, so another reading is needed to
  // bring the retry back.
  await refreshWindowsUnits();
  write.mockResolvedValueOnce({ status: 'completed', units, version: 'v2' });
  retry().click();
  await vi.waitFor(() => expect(told()).toBe('单位信息和排序已全部保存'));
  const [first, second] = sent();
  // The whole body is compared, `operation_id` included, so the retry is the same operation and
  // not a second change.
  expect(second).toEqual(first);
});

test('a change without an answer holds nothing in another shop', async () => {
  write.mockRejectedValueOnce(new ApiError(0, { message: '连接中断' }));
  rename('cajón');
  await vi.waitFor(() => expect(told()).toContain('输入已保留'));
  shop = '8';
  // This reading finds the task to be of another scope and drops it, which frees the editor.
  await refreshWindowsUnits();
  press('[data-unit="1"] [data-edit-unit]');
  expect([element('#catalogUnitEditForm').hidden, name().disabled]).toEqual([false, false]);
});

test.each([
  [409, '重新读取并核对'],
  [400, ''],
  [422, ''],
])('after a refusal with %d the unit can be changed again', async (status, label) => {
  write.mockRejectedValueOnce(new ApiError(status, { message: '名称重复' }));
  rename('u');
  // The text of a button counts as part of the line, so the label stands at its end. An empty
  // label means that no button is offered.
  await vi.waitFor(() => expect(told()).toBe(`保存未完成：名称重复。输入已保留。${label}`));
  // Needs a wait of its own: the line is told while `isSavingEdit` is still up, and the form is
  // unlocked only afterwards.
  await vi.waitFor(() => expect([name().value, name().disabled]).toEqual(['u', false]));
});

test('the task that the shop names takes the place of the page’s own', async () => {
  // With an `operation_id` in its detail a 409 keeps the task, unlike the 409 without one in the
  // test above.
  const failure = new ApiError(409, { message: '还没有完成', detail: { operation_id: 'of the shop' } });
  write.mockRejectedValueOnce(failure).mockResolvedValueOnce({ status: 'completed', units, version: 'v2' });
  rename('cajón');
  await vi.waitFor(() => expect(told()).toContain('还没有完成'));
  retry().click();
  // The typed name is sent again, but under the id that the shop gave.
  await vi.waitFor(() => expect(sent()[1]).toMatchObject({ name: 'cajón', operation_id: 'of the shop' }));
});

test('what the shop left unfinished can be finished', async () => {
  // The page has no task of its own here, so the button comes from the shop's list. The kind
  // `order` decides the path, and the id is sent along with the payload.
  pending = [{ kind: 'order', payload: { codes: ['4', '3', '2', '1'] }, operation_id: 'left' }];
  await refreshWindowsUnits();
  write.mockResolvedValueOnce({ status: 'completed', units, version: 'v2' });
  retry().click();
  await vi.waitFor(() =>
    expect(write.mock.calls).toEqual([
      [catalogPaths.unitsOrder, { codes: ['4', '3', '2', '1'], operation_id: 'left' }],
    ]),
  );
});

test.each([
  [null, [], ''],
  ['9', [], '恢复未执行：请选择列出的有效编号'],
  ['3', [{ kg: '3' }, { kg: '3' }], '单位信息和排序已全部保存'],
])('two units that are both the standard kilo: the answer %s', async (answer, selections, text) => {
  vi.spyOn(window, 'prompt').mockReturnValue(answer);
  // The trial gets this answer as well, and `unitRequest` accepts `completed` just like `preview`.
  write.mockResolvedValue({ status: 'completed', units, version: 'v2' });
  press('#restoreStandardUnits');
  await vi.waitFor(() => expect(told()).toBe(text));
  // Giving up and a code that isn't listed send nothing. The answer 3 sends two bodies with the
  // same selections, first the trial and then the confirmed one.
  expect(sent().map((body) => body.selections)).toEqual(selections);
});
