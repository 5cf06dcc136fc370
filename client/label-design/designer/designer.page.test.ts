/*
 * Works the designer as a person would, with mouse, keys and fields, and checks what the fields
 * show, what the host is given and what the template saves. Each test starts from a new template,
 * opened at true size with its box focused, so that distances in millimetres can be turned into
 * pixels and keys reach the object.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { LabelPreview } from '../../../contract/label-print';
import { centreOf, element, mouse } from '../../ui/page-under-test';
import { beginTemplates, createTemplate, host, press, scopeOf, templates } from '../templates-under-test';
import { closeDesigner } from './session';

const box = (): HTMLElement => element('.design-box');
const field = <T extends HTMLElement = HTMLInputElement>(path: string): T => element<T>(`[data-path="${path}"]`);
/**
 * Read from the fields and not from the layout, so fractions carry a decimal comma.
 */
const place = (): string => ['x_mm', 'y_mm', 'width_mm', 'height_mm'].map((path) => field(path).value).join(' ');
const status = (): string => element('#designerStatus').textContent ?? '';

/**
 * Sends `input` without `change`, as in the middle of typing: an object takes the number at once,
 * the label's own numbers wait.
 */
function type(path: string, text: string): void {
  const target = field(path);
  target.focus();
  target.value = text;
  target.dispatchEvent(new Event('input', { bubbles: true }));
}

beforeAll(() => {
  const style = document.createElement('style');
  style.textContent = `#labelDesigner { position: fixed; inset: 0; margin: 0; padding: 0; border: 0 }
    #designerStage { position: absolute; inset: 60px auto auto 0 } #designerSheet { position: relative }
    .design-box, .design-handles { position: absolute; padding: 0; border: 0 }
    .design-handles > i { position: absolute; width: 8px; height: 8px; margin: -4px }
    [data-across="1"][data-down="1"] { left: 100%; top: 100% }`;
  document.head.append(style);
  beginTemplates();
});
beforeEach(() => {
  closeDesigner();
  localStorage.clear();
  templates().refresh(null, false);
  templates().refresh(scopeOf(), false);
  createTemplate('roll-2');
  press('[data-template-do="edit"]');
  // A millimetre is as long as on paper.
  press('[data-designer-do="trueSize"]');
  box().focus();
});

/**
 * The first move goes half the way. Both are measured from where the press began, so they must not
 * add up.
 */
async function drag(target: Element, across: number, down: number): Promise<void> {
  const { x, y } = centreOf(target);
  await mouse('mousePressed', { x, y });
  await mouse('mouseMoved', { x: x + across / 2, y });
  await mouse('mouseMoved', { x: x + across, y: y + down });
  await mouse('mouseReleased', { x: x + across, y: y + down });
}

/**
 * CSS counts 96 pixels to an inch of 25.4 mm, so a millimetre is about 3.78 pixels. This fits the
 * stage only at true size.
 */
const mm = 96 / 25.4;

test('a price is moved and sized by mouse, keys and exact numbers, and each of them can be undone', async () => {
  expect(place()).toBe('10 10 20 10');
  // 10 + 5.1 is 15.1, which goes to the nearest half millimetre: 15.
  await drag(box(), 5.1 * mm, 3 * mm);
  expect(place()).toBe('15 13 20 10');
  await drag(element('#designerHandles [data-across="1"][data-down="1"]'), 6 * mm, 0);
  expect(place()).toBe('15 13 26 10');
  box().focus();
  // Two steps of 0.5 to the left make 14 of 15; with Shift the step is 5, and 13 becomes 18.
  await userEvent.keyboard('{ArrowLeft}{ArrowLeft}{Shift>}{ArrowDown}{/Shift}');
  expect(place()).toBe('14 18 26 10');
  await userEvent.keyboard('{Control>}{ArrowUp}{/Control}');
  expect(place()).toBe('14 18 26 9,5');
  type('x_mm', '2,5');
  expect(place()).toBe('2,5 18 26 9,5');

  // Five steps for eight actions' worth of input would be too many to expect singly: the three
  // arrow presses share one name and go back together, beside two drags, one pull by key and one
  // typed number.
  const undone = [];
  for (let step = 0; step < 5; step += 1) {
    press('[data-designer-do="undo"]');
    undone.push(place());
  }
  expect(undone.at(-1)).toBe('10 10 20 10');
  await userEvent.keyboard('{Control>}y{/Control}');
  expect(place()).toBe('15 13 20 10');
});

test('a label gets its new size once the number is whole, and its paper and texts grow with it', async () => {
  // A press beside all objects chooses none, and the fields become those of the label.
  element('#designerStage').dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  type('label.width_mm', '1');
  await userEvent.fill(field('label.width_mm'), '120');
  // Pressing the box without moving it takes the focus from the field, so that 120 counts. The
  // label grows from 60 to 120, and the object's 10 and 20 become 20 and 40.
  await drag(box(), 0, 0);
  press('[data-designer-do="save"]');
  expect(templates().getDefault()).toMatchObject({
    width: 120,
    design_layout: { paper: { width_mm: 120, height_mm: 40 }, objects: [{ x_mm: 20, width_mm: 40 }] },
  });
});

test('a wrong size that is put right leaves the label as it was', async () => {
  const before = structuredClone(templates().getDefault()?.design_layout);
  element('#designerStage').dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  // Enter makes the 6 count, so the label really shrinks. The 60 is then scaled from the layout
  // before the 6, not from the shrunken one.
  for (const width of ['6', '60']) {
    await userEvent.fill(field('label.width_mm'), width);
    await userEvent.keyboard('{Enter}');
  }
  press('[data-designer-do="save"]');
  expect(templates().getDefault()?.design_layout).toEqual(before);
});

test('letters stay readable on the ground that they are given', () => {
  const ground = field<HTMLSelectElement>('fill_color');
  ground.value = '#000000';
  ground.dispatchEvent(new Event('input', { bubbles: true }));
  expect(field('color').value).toBe('#ffffff');
  ground.value = '';
  ground.dispatchEvent(new Event('input', { bubbles: true }));
  expect(field('color').value).toBe('#000000');
});

test('real labels are shown in the layout as it is now, or why there are none', async () => {
  host.previewLayout.mockRejectedValueOnce(new Error('请先勾选商品'));
  press('[data-designer-do="preview"]');
  await vi.waitFor(() => expect(status()).toBe('请先勾选商品'));

  const product = { name: 'YERBA <b>' };
  const preview = { items: [{ product, png_base64: 'iVBORw0KGgo=', selection: { copies: 1 } }] };
  host.previewLayout.mockResolvedValueOnce(preview as LabelPreview);
  // Changed but not saved: the preview must get this layout.
  type('x_mm', '5');
  press('[data-designer-do="preview"]');
  await vi.waitFor(() => expect([status(), element<HTMLDialogElement>('#designerPreview').open]).toEqual(['', true]));
  expect(host.previewLayout.mock.lastCall?.[0].objects[0]?.x_mm).toBe(5);
  // The name holds a tag on purpose. Read as markup, it would be missing from the text.
  expect(element('#designerPreview li b').textContent).toBe('YERBA <b>');
});

test('what wasn’t saved is asked about before it is lost', async () => {
  // The answer is no, so the designer has to stay open.
  const confirm = vi.fn(async () => false);
  vi.stubGlobal('LumatraDialog', { confirm });
  const leave = (): void => press('.designer-foot [data-designer-do="leave"]');
  await userEvent.keyboard('{Delete}');
  expect(document.querySelector('.design-box')).toBeNull();
  leave();
  await vi.waitFor(() => expect(confirm).toHaveBeenCalledTimes(1));
  expect(element<HTMLDialogElement>('#labelDesigner').open).toBe(true);
  // Undoing the removal leaves nothing unsaved, so the second attempt closes without another
  // question.
  press('[data-designer-do="undo"]');
  leave();
  expect([element<HTMLDialogElement>('#labelDesigner').open, confirm.mock.calls.length]).toEqual([false, 1]);
});
