import { whenParsed } from '../../core/dom';
import { followPage } from '../page-observer';

/**
 * The columns in the tables' settings dialogs: dragged by their grips, moved by the arrow keys or by the rows' own
 * buttons, `data-column-move="-1"` upwards and `"1"` downwards. The screens read the new order from the rows when they save.
 */

const anyList = [
  '#inquiryColumnSettingsRows',
  '#salesDocumentsColumnSettingsRows',
  '#salesDetailsColumnSettingsRows',
  '#lpColumnSettingsRows',
  '[data-pa-rows]',
].join();
const row = '.inquiry-column-setting-row';
const handle = '.inquiry-drag-handle';

const keyOf = ({ dataset }: HTMLElement): string => dataset.columnKey ?? '';

export function startColumnReorder(): void {
  whenParsed(() => {
    if (!window.VarnoReorder) return;
    for (const list of document.querySelectorAll<HTMLElement>(anyList)) {
      bindList(list);
      prepareRows(list);
    }
    followPage((changes) => {
      // Some dialogs come with an area that loads later.
      changes.added(anyList).forEach(bindList);
      changes.around(anyList).forEach(prepareRows);
    });
  });
}

function bindList(list: HTMLElement): void {
  window.VarnoReorder?.bind(list, {
    row,
    handle,
    key: keyOf,
    canStart: (moved) => moved.closest('dialog[open]') !== null,
    onCommit: () => prepareRows(list),
  });
  window.VarnoReorder?.observeButtons(list, '[data-column-move]', row, keyOf);
}

function prepareRows(list: HTMLElement): void {
  for (const grip of list.querySelectorAll<HTMLElement>(handle)) {
    grip.role = 'button';
    grip.tabIndex = 0;
  }
  const last = list.children.length - 1;
  for (const [position, child] of [...list.children].entries()) {
    const up = child.querySelector<HTMLButtonElement>('[data-column-move="-1"]');
    const down = child.querySelector<HTMLButtonElement>('[data-column-move="1"]');
    if (up) up.disabled = position === 0;
    if (down) down.disabled = position === last;
  }
}
