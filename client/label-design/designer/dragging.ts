import type { LabelObject } from '../../../contract/label-layout';
import { $ } from '../../core/dom';
import { changeObject, choose, chosenObject, openDesign } from '../design/design';
import { moved, type Pull, resized } from '../design/geometry';
import { stageScale } from './stage';

/** Objects follow the mouse in steps of half a millimetre, so that they can be laid in line. */
const stepMm = 0.5;
const leastPixels = 3;

interface Drag {
  object: LabelObject;
  /** Null: the whole object moves. */
  pull: Pull | null;
  x: number;
  y: number;
  hasMoved: boolean;
  /** All of it is undone in one step. */
  step: string;
}

let drag: Drag | null = null;
let count = 0;

const side = (text: string | undefined): -1 | 0 | 1 => (text === '-1' ? -1 : text === '1' ? 1 : 0);

function begin(event: PointerEvent): void {
  const { target, currentTarget } = event;
  if (!(target instanceof HTMLElement) || !(currentTarget instanceof HTMLElement) || event.button !== 0) return;
  // A number that is still being typed counts, before other fields take its place.
  if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur();
  const handle = target.closest<HTMLElement>('[data-across]');
  const id = target.closest<HTMLElement>('[data-object]')?.dataset.object;
  // Beside everything lies the label itself.
  if (!handle) choose(id ?? '');
  const design = openDesign();
  const object = design && chosenObject(design);
  if (!object) return;
  count += 1;
  const pull = handle && { across: side(handle.dataset.across), down: side(handle.dataset.down) };
  drag = { object, pull, x: event.clientX, y: event.clientY, hasMoved: false, step: `drag ${count}` };
  currentTarget.setPointerCapture(event.pointerId);
}

const inSteps = (mm: number): number => Math.round(mm / stepMm) * stepMm;

/** The side that moves comes to lie on a step. */
function dragged({ object, pull }: Drag, x: number, y: number): LabelObject | null {
  const design = openDesign();
  if (!design) return null;
  const { label } = design.history.present;
  if (pull) return resized(object, pull, inSteps(x), inSteps(y), label);
  return moved(object, inSteps(object.x_mm + x) - object.x_mm, inSteps(object.y_mm + y) - object.y_mm, label);
}

function follow(event: PointerEvent): void {
  if (!drag) return;
  const [x, y] = [event.clientX - drag.x, event.clientY - drag.y];
  // A click may tremble.
  if (!drag.hasMoved && Math.hypot(x, y) < leastPixels) return;
  drag.hasMoved = true;
  const object = dragged(drag, x / stageScale(), y / stageScale());
  if (object) changeObject(object, drag.step);
}

function end(): void {
  drag = null;
}

export function startDragging(): void {
  const stage = $('#designerStage');
  stage?.addEventListener('pointerdown', begin);
  stage?.addEventListener('pointermove', follow);
  stage?.addEventListener('pointerup', end);
  stage?.addEventListener('pointercancel', end);
  stage?.addEventListener('focusin', ({ target }) => {
    if (target instanceof HTMLElement && target.dataset.object) choose(target.dataset.object);
  });
}
