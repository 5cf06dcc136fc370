/*
 * Handles the designer's keys through one listener on the whole dialog. Undo and redo work
 * wherever the focus is, while arrows and Delete count only inside the stage and stay free for the
 * fields beside it. Each handler returns whether it used the key, and the browser's own reaction
 * is stopped only then.
 */
import { $ } from '../../core/dom';
import { changeObject, chosenObject, type Design, openDesign, redo, undo } from '../design/design';
import { moved, resized } from '../design/geometry';
import { removeChosen } from '../design/objects';

const arrows: Readonly<Record<string, readonly [x: number, y: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};
const stepMm = 0.5;
const longStepMm = 5;

/** Arrows move the chosen object; with Ctrl they pull its lower right corner. */
function nudge(design: Design, { key, shiftKey, ctrlKey, metaKey }: KeyboardEvent): boolean {
  const object = chosenObject(design);
  const arrow = arrows[key];
  if (!object || !arrow) return false;
  const { label } = design.history.present;
  const [x, y] = arrow.map((way) => way * (shiftKey ? longStepMm : stepMm)) as [number, number];
  const isPulled = ctrlKey || metaKey;
  // Sides of the object, however it is turned.
  const upright = { ...object, rotation: 0 };
  const changed = isPulled
    ? { ...resized(upright, { across: 1, down: 1 }, x, y, label), rotation: object.rotation }
    : moved(object, x, y, label);
  // Repeated presses share this name and are undone together; moving and sizing have different
  // names and stay separate steps.
  changeObject(changed, `${isPulled ? 'size' : 'place'} of ${object.id} by keys`);
  return true;
}

function onStage(design: Design, event: KeyboardEvent): boolean {
  if (event.key !== 'Delete' && event.key !== 'Backspace') return nudge(design, event);
  removeChosen(design);
  // The removed box may have had the focus; on the stage, the next keys still arrive here.
  $('#designerStage')?.focus();
  return true;
}

function anywhere({ key, ctrlKey, metaKey, shiftKey }: KeyboardEvent): boolean {
  if (!ctrlKey && !metaKey) return false;
  // With Shift the key arrives as "Z".
  const letter = key.toLowerCase();
  if (letter === 'y' || (letter === 'z' && shiftKey)) redo();
  else if (letter === 'z') undo();
  else return false;
  return true;
}

export function startKeys(): void {
  $('#labelDesigner')?.addEventListener('keydown', (event) => {
    const design = openDesign();
    if (!design || !(event.target instanceof Element)) return;
    const isOnStage = event.target.closest('#designerStage') !== null;
    if (anywhere(event) || (isOnStage && onStage(design, event))) event.preventDefault();
  });
}
