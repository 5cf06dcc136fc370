import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { element } from '../../ui/page-under-test';
import { beginTemplates, createTemplate, host, notices, press, scopeOf, templates } from '../templates-under-test';

const cards = (): string[] =>
  [...document.querySelectorAll('#templateList b')].map(({ textContent }) => textContent ?? '');
const key = (action: string): HTMLButtonElement => element(`[data-template-do="${action}"]`);
const designer = (): HTMLDialogElement => element('#labelDesigner');
const confirm = vi.fn(async () => true);

beforeAll(() => {
  beginTemplates();
  vi.stubGlobal('LumatraDialog', { confirm });
});
beforeEach(() => {
  localStorage.clear();
  notices.length = 0;
  // Going by way of no scope makes the next call a real change. With the same scope and lock
  // twice, `refresh` would return early and keep the chosen template and the default last told.
  templates().refresh(null, false);
  templates().refresh(scopeOf(), false);
  // Comes last, so that the counts in the tests begin at zero.
  host.defaultChanged.mockClear();
});

test('the first template is printed from now on, the next one once it is chosen', () => {
  expect(templates().getDefault()).toBeNull();
  createTemplate('roll-2');
  expect(templates().getDefault()).toMatchObject({ name: '60 × 40 mm', width: 60, height: 40 });
  createTemplate('sheet-0');
  // The second template is stored without becoming the default, so the host has still been told
  // only once.
  expect([templates().getDefault()?.width, host.defaultChanged.mock.calls.length]).toEqual([60, 1]);
  key('makeDefault').click();
  expect(templates().getDefault()).toMatchObject({ width: 210, design_layout: { grid: { rows: 8, columns: 3 } } });
  expect(host.defaultChanged).toHaveBeenCalledTimes(2);
});

test('each user has templates of their own for each database', () => {
  createTemplate('roll-2');
  // One scope differs in the database, the other in the user; either is enough for another storage
  // key.
  for (const scope of [scopeOf('8'), scopeOf('7', 'ana')]) {
    templates().refresh(scope, false);
    expect([cards(), templates().getDefault()]).toEqual([[], null]);
  }
  templates().refresh(scopeOf(), false);
  expect(cards()).toEqual(['60 × 40 mm']);
  // Looking at the other two scopes has written nothing: only the one that got a template has a
  // key.
  expect(Object.keys(localStorage)).toEqual(['varno-label-templates-v2:["owner","demo","7"]']);
});

test('a copy can be renamed and deleted; what is printed with can’t be deleted', async () => {
  createTemplate('roll-2');
  // The only template is also the default, and that one can't be removed.
  expect(key('remove').disabled).toBe(true);
  key('copy').click();
  const name = element<HTMLInputElement>('#templateName');
  await userEvent.fill(name, ' 促销 ');
  // The press that ends the typing chooses, too.
  await userEvent.click(element('#templateList li:first-child button'));
  // The name is stored without its outer spaces, and the field already shows the template that was
  // pressed.
  expect([cards(), name.value]).toEqual([['60 × 40 mm', '促销'], '60 × 40 mm']);
  press('#templateList li:last-child button');
  // Refuses once; the next press gets the usual yes of the mock.
  confirm.mockResolvedValueOnce(false);
  key('remove').click();
  await vi.waitFor(() => expect(confirm).toHaveBeenCalledTimes(1));
  expect(cards()).toHaveLength(2);
  key('remove').click();
  await vi.waitFor(() => expect(cards()).toEqual(['60 × 40 mm']));
});

test('templates of another window are kept, and what it prints with is told', () => {
  createTemplate('roll-2');
  const [stored = ''] = Object.keys(localStorage);
  const record = JSON.parse(localStorage.getItem(stored) ?? '');
  const other = { ...record.templates[0], id: 'other', name: 'otra' };
  // Written past the library, as another window would do it.
  localStorage.setItem(
    stored,
    JSON.stringify({ ...record, templates: [...record.templates, other], default_id: 'other' }),
  );
  // Browsers send this event only to the other windows, so the test has to send it to its own.
  window.dispatchEvent(new StorageEvent('storage', { key: stored }));
  // Two calls: one for the first template made here, one for the default that came from outside.
  expect([templates().getDefault()?.name, host.defaultChanged.mock.calls.length]).toEqual(['otra', 2]);
  createTemplate('roll-0');
  expect(cards()).toEqual(['60 × 40 mm', 'otra', '50 × 25 mm']);
});

test('labels being printed lock the templates, and what is being drawn is saved afterwards', () => {
  createTemplate('roll-2');
  key('edit').click();
  press('[data-designer-add="text"]');
  // The scope is the same and only the lock changes, so the designer isn't closed.
  templates().refresh(scopeOf(), true);
  expect([designer().open, key('edit').disabled]).toEqual([true, true]);
  press('[data-designer-do="save"]');
  expect([designer().open, element('#designerStatus').textContent]).toEqual([true, '正在打印，请稍候再保存。']);
  templates().refresh(scopeOf(), false);
  press('[data-designer-do="save"]');
  // Two objects: the price that a new label has here, and the added text.
  expect([designer().open, templates().getDefault()?.design_layout?.objects.length]).toEqual([false, 2]);
});

test('another user finds no designer open', () => {
  createTemplate('roll-2');
  key('edit').click();
  templates().refresh(scopeOf('7', 'ana'), false);
  expect(designer().open).toBe(false);
});

test('a device without room says so, and keeps what was drawn on the screen', () => {
  createTemplate('roll-2');
  key('edit').click();
  press('[data-designer-add="text"]');
  // Every write fails until `mockRestore`; the second save then finds room again.
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  press('[data-designer-do="save"]');
  full.mockRestore();
  expect([designer().open, element('#designerStatus').textContent]).toEqual([
    true,
    expect.stringContaining('存储空间不足'),
  ]);
  press('[data-designer-do="save"]');
  expect(designer().open).toBe(false);
});

test('a size that no paper has is refused in place', () => {
  press('#newTemplate');
  const form = element<HTMLFormElement>('#templateOwnSize');
  // The comma is a decimal one. This width is allowed; the height of 5 is what gets refused, and
  // the form stays open to correct it.
  element<HTMLInputElement>('[name="width"]', form).value = '62,5';
  element<HTMLInputElement>('[name="height"]', form).value = '5';
  form.requestSubmit();
  expect([element('[role="alert"]', form).textContent, cards()]).toEqual(['纸张的宽和高应为 10 至 297 毫米。', []]);
  element<HTMLInputElement>('[name="height"]', form).value = '35';
  form.requestSubmit();
  expect(cards()).toEqual(['62,5 × 35 mm']);
});
