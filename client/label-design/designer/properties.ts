import type { LabelLayout, LabelObject } from '../../../contract/label-layout';
import { $, html, setHtml } from '../../core/dom';
import { parseNumber } from '../../ui/numbers/argentine-numbers';
import { changeLayout, changeObject, chosenObject, type Design, followDesign, openDesign } from '../design/design';
import { keptInside, scaled } from '../design/geometry';
import { nameOf } from '../design/objects';
import { isText } from '../layout/frames';
import { type Control, controlsOf, labelControls, valueAt, withValue } from './controls';
import { keysOfObject, sectionOf } from './property-markup';

/** The fields beside the label: exact numbers, and everything else that is true of what is chosen. */

const panel = (): HTMLElement | null => $('#designerProperties');

/** What the fields stand for; other fields are needed when it changes. */
let shownFor = '';
const controls = new Map<string, Control>();
let typed: Field | null = null;

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

function renderFields(object: LabelObject | null): void {
  const sections = object ? controlsOf(object) : labelControls;
  controls.clear();
  for (const control of sections.flatMap((section) => section.controls)) controls.set(control.path, control);
  setHtml(panel(), html`<h2 class="one-line"></h2>${object && keysOfObject}${sections.map(sectionOf)}`);
}

const shownText = (value: unknown): string =>
  typeof value === 'number' ? String(Math.round(value * 100) / 100).replace('.', ',') : String(value);

function fill(field: Field, subject: LabelObject | LabelLayout): void {
  const path = field.dataset.path ?? '';
  const control = controls.get(path);
  const value = valueAt(subject, path) ?? control?.usual ?? '';
  if (field instanceof HTMLInputElement && field.type === 'checkbox') field.checked = value === true;
  else field.value = control?.kind === 'number' ? shownText(value) : String(value);
}

function show(design: Design): void {
  const object = chosenObject(design);
  // A price has other fields than a name.
  const needed = object ? `${object.id} ${object.type === 'field' ? object.field : ''}` : 'label';
  if (needed !== shownFor) renderFields(object);
  shownFor = needed;
  const title = $('#designerProperties > h2');
  if (title) title.textContent = object ? nameOf(object) : '标签';
  const subject = object ?? design.history.present;
  for (const field of panel()?.querySelectorAll<Field>('[data-path]') ?? []) {
    // What is being typed stays as it is.
    if (field !== typed) fill(field, subject);
  }
}

/** Undefined while it can't be read. */
function typedValue(field: Field, control: Control): unknown {
  if (control.kind === 'tick') return field instanceof HTMLInputElement && field.checked;
  if (control.path === 'rotation') return Number(field.value);
  if (control.kind !== 'number') return field.value;
  const number = parseNumber(field.value);
  if (number === null) return undefined;
  return Math.max(control.least, Math.min(control.most, control.isWhole ? Math.round(number) : number));
}

/** Texts that would disappear into their own ground change their colour with it. */
function withReadableText(object: LabelObject, path: string): LabelObject {
  if (path !== 'fill_color' || !isText(object)) return object;
  return { ...object, color: object.fill_color === '#000000' ? '#ffffff' : '#000000' };
}

/** An empty choice is none. */
function withoutEmpty<Of extends object>(object: Of, path: string): Of {
  const rest = { ...object } as Record<string, unknown>;
  if (rest[path] === '' && path !== 'text') delete rest[path];
  return rest as Of;
}

const sizeStep = 'size of the label';

/**
 * Paper with a single label on it is as large as the label; what lies on the label grows with it. It is measured from where
 * the sizes began to change: a 6 that should have been a 60 leaves no trace.
 */
function changeLabelSize(after: LabelLayout, history: Design['history']): void {
  const { paper, label, grid, objects } = history.before(sizeStep);
  const isAlone =
    grid.rows * grid.columns === 1 && paper.width_mm === label.width_mm && paper.height_mm === label.height_mm;
  const grown = { paper: isAlone ? { ...paper, ...after.label } : paper, objects: scaled(objects, label, after.label) };
  changeLayout({ ...after, ...grown }, sizeStep);
}

function take(field: Field): void {
  const design = openDesign();
  const control = controls.get(field.dataset.path ?? '');
  const value = control && typedValue(field, control);
  if (!design || !control || value === undefined) return;
  const { path } = control;
  const object = chosenObject(design);
  const layout = design.history.present;
  if (valueAt(object ?? layout, path) === value) return;
  const step = `${path} of ${design.chosenId}`;
  if (object) {
    const changed = withReadableText(withoutEmpty(withValue(object, path, value), path), path);
    changeObject(keptInside(changed, layout.label), step);
  } else if (path.startsWith('label.')) changeLabelSize(withValue(layout, path, value), design.history);
  else changeLayout(withValue(layout, path, value), step);
}

const isNumber = (field: Field): boolean => controls.get(field.dataset.path ?? '')?.kind === 'number';

function stepBy(field: Field, steps: number): void {
  const control = controls.get(field.dataset.path ?? '');
  if (control?.kind !== 'number') return;
  const next = (parseNumber(field.value) ?? 0) + steps * control.step;
  field.value = shownText(Math.round(Math.max(control.least, Math.min(control.most, next)) * 100) / 100);
  take(field);
}

const asField = (target: EventTarget | null): Field | null =>
  target instanceof HTMLElement && target.dataset.path ? (target as Field) : null;

export function startProperties(): void {
  followDesign(show);
  const root = panel();
  root?.addEventListener('input', ({ target }) => {
    const field = asField(target);
    const design = openDesign();
    // Half a number would make the label tiny: its own sizes count once they are whole.
    if (!field || !design || (!chosenObject(design) && isNumber(field))) return;
    typed = field;
    take(field);
    typed = null;
  });
  root?.addEventListener('change', ({ target }) => {
    const field = asField(target);
    const design = openDesign();
    if (!field || !design) return;
    take(field);
    fill(field, chosenObject(design) ?? design.history.present);
  });
  root?.addEventListener('keydown', (event) => {
    const field = asField(event.target);
    const steps = { ArrowUp: 1, ArrowDown: -1 }[event.key];
    if (!field || !steps || !isNumber(field)) return;
    event.preventDefault();
    stepBy(field, steps);
  });
}

/** For another designer session. */
export function forgetProperties(): void {
  shownFor = '';
}
