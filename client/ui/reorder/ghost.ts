import { animate } from './motion';
import type { Box } from './rules';

/** What the copy takes along of the styles that its place in the list gave it. */
const copiedProperties = [
  'align-items',
  'box-sizing',
  'color',
  'display',
  'flex-direction',
  'flex-wrap',
  'gap',
  'grid-template-areas',
  'grid-template-columns',
  'justify-content',
  'padding',
];
/** What the parts of the row look like where they stand; the copy is elsewhere, and its controls are switched off. */
const looks = [
  'background-color',
  'border-color',
  'box-shadow',
  'box-sizing',
  'color',
  'font-size',
  'font-weight',
  'height',
  'line-height',
  'opacity',
  'padding',
  'text-align',
  'width',
];
const controls = 'a[href], button, input, select, textarea, summary, [tabindex], [contenteditable]';
const lift = 'scale(1.02)';
const edge = 8;

/** The picture of a row that follows the pointer. */
export class ReorderGhost {
  readonly #element = document.createElement('div');
  readonly #width: number;
  #origin = { left: 0, top: 0 };

  constructor(row: HTMLElement) {
    const { width, height } = row.getBoundingClientRect();
    const { fontFamily, fontSize, fontWeight, lineHeight, letterSpacing } = getComputedStyle(row);
    const font = { fontFamily, fontSize, fontWeight, lineHeight, letterSpacing };
    const ghost = this.#element;
    this.#width = width;
    ghost.className = 'varno-reorder-ghost';
    ghost.ariaHidden = 'true';
    ghost.inert = true;
    Object.assign(ghost.style, { width: `${width}px`, height: `${height}px`, ...font });
    ghost.append(row instanceof HTMLTableRowElement ? tableAround(row) : copyOf(row));
    this.#put(row);
  }

  /** The top layer is above every dialog and needs no offset; where it is missing, the row's own dialog serves. */
  #put(row: HTMLElement): void {
    const ghost = this.#element;
    if (typeof ghost.showPopover === 'function') {
      ghost.popover = 'manual';
      document.body.append(ghost);
      try {
        ghost.showPopover();
        ghost.dataset.reorderTopLayer = 'true';
        return;
      } catch {
        ghost.removeAttribute('popover');
      }
    }
    (row.closest('dialog') ?? document.body).append(ghost);
  }

  /** Top left corner, in the window; the ghost stays within its sides. */
  place(left: number, top: number): void {
    const ghost = this.#element;
    if (!ghost.dataset.reorderTopLayer) {
      ghost.style.transform = 'none';
      this.#origin = ghost.getBoundingClientRect();
    }
    const x = Math.max(edge, Math.min(left, innerWidth - this.#width - edge));
    ghost.style.transform = `translate(${x - this.#origin.left}px, ${top - this.#origin.top}px) ${lift}`;
  }

  /** Lies down on the row's place and goes. */
  settle({ left, top }: Box): void {
    const ghost = this.#element;
    const target = `translate(${left - this.#origin.left}px, ${top - this.#origin.top}px) scale(1)`;
    const landing = animate(ghost, { transform: [ghost.style.transform, target], opacity: [1, 0.96] }, 160);
    if (!landing) {
      this.remove();
      return;
    }
    const remove = (): void => this.remove();
    landing.finished.then(remove, remove);
    // A page that is hidden meanwhile finishes no animation.
    setTimeout(remove, 240);
  }

  remove(): void {
    this.#element.remove();
  }
}

function copyOf(row: HTMLElement): HTMLElement {
  const copy = row.cloneNode(true);
  if (!(copy instanceof HTMLElement)) return row;
  keepLooks(row, copy);
  for (const element of [copy, ...copy.querySelectorAll('*')]) {
    // A second radio button of the same name would take the choice away from the first.
    for (const name of element.getAttributeNames()) {
      if (['id', 'name', 'autofocus'].includes(name) || name.startsWith('data-')) element.removeAttribute(name);
    }
    if (!element.matches(controls)) continue;
    element.setAttribute('tabindex', '-1');
    if ('disabled' in element) element.disabled = true;
  }
  copy.classList.remove('varno-reorder-slot');
  const computed = getComputedStyle(row);
  for (const name of copiedProperties) copy.style.setProperty(name, computed.getPropertyValue(name));
  copy.style.margin = '0';
  copy.style.transform = 'none';
  copy.style.width = `${row.getBoundingClientRect().width}px`;
  return copy;
}

function keepLooks(row: HTMLElement, copy: HTMLElement): void {
  const originals = row.querySelectorAll('*');
  copy.querySelectorAll<HTMLElement>('*').forEach((element, index) => {
    const original = originals[index];
    if (!original) return;
    const computed = getComputedStyle(original);
    // Hidden by its list, or by a name that the copy doesn't keep.
    if (computed.display === 'none') element.style.display = 'none';
    else for (const name of looks) element.style.setProperty(name, computed.getPropertyValue(name));
  });
}

function tableAround(row: HTMLTableRowElement): HTMLElement {
  const table = document.createElement('table');
  table.className = row.closest('table')?.className ?? '';
  Object.assign(table.style, { width: '100%', margin: '0', borderCollapse: 'collapse', tableLayout: 'fixed' });
  const copy = copyOf(row);
  [...copy.children].forEach((cell, index) => {
    if (!(cell instanceof HTMLElement)) return;
    cell.style.width = `${row.cells[index]?.getBoundingClientRect().width ?? 0}px`;
    cell.style.boxSizing = 'border-box';
  });
  const body = document.createElement('tbody');
  body.append(copy);
  table.append(body);
  return table;
}
