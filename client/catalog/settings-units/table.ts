/*
 * Draws the unit table and settles which of its buttons can be used. Each drawing stamps the frame
 * with the scope and the reading number of `unitPanel`, and `canMoveUnits` compares that stamp
 * with the present state to find an outdated table. `refreshUnitControls` disables buttons by the
 * user's rights, the place of the row and whether an order waits to be saved.
 */
import type { UnitRecord } from '../../../contract/catalog';
import { $, html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { mayChangeCatalogue } from '../settings-changes/may-change';
import { settingsScope } from '../settings-changes/scope';
import { unitPanel } from './unit-state';

export const unitFrame = (): HTMLElement | null => $('#catalogSpecificationUnitList');

const signs: Partial<Record<string, string>> = { cm3: 'cm³', m3: 'm³' };
/**
 * A unit without a name is shown by its code. The sign is looked up in lower case, so `CM3`
 * becomes `cm³`, while other names stay as written.
 */
export const shownName = ({ name, code }: Pick<UnitRecord, 'name' | 'code'>): string =>
  signs[(name || code).toLowerCase()] ?? (name || code);

/** Draws the units, and shows what can be done with all of them. */
export function renderUnitTable(frame: HTMLElement, units: readonly UnitRecord[]): void {
  setHtml(
    frame,
    html`<table class="unit-table">
      <thead><tr><th>单位</th><th>中文</th><th>西语</th><th class="unit-actions">操作</th></tr></thead>
      <tbody>${units.map(row)}</tbody></table>`,
  );
  // The stamp stays on the frame while a new reading runs, and that is how the table is known to
  // be outdated until it is drawn again.
  frame.dataset.scope = unitPanel.scope;
  frame.dataset.reading = String(unitPanel.reading);
  showListButtons(true);
  // The rows are new and their buttons enabled, so the limits have to be set again after each
  // drawing.
  refreshUnitControls();
}

function row(unit: UnitRecord): Markup {
  const name = shownName(unit);
  // `mark` goes into the tag unescaped, as an attribute, so it has to be fixed text like that
  // passed below. Names and codes go in as plain values.
  const button = (label: string, sign: string, mark: string, title = label): Markup =>
    html`<button class="key bare" type="button" aria-label="${label}" title="${title}" ${rawHtml(mark)}>${sign}</button>`;
  return html`<tr data-unit="${unit.code}">
    <td class="name">${name}</td><td>${unit.chinese_name || '—'}</td><td>${unit.spanish_name || '—'}</td>
    <td class="unit-actions"><span>
      ${button('上移', '↑', 'data-move="-1"')}${button('下移', '↓', 'data-move="1"')}
      ${button('拖动排序', '⠿', 'data-unit-grip')}${button('编辑', '⚙', 'data-edit-unit', `编辑单位 ${name}`)}
    </span></td></tr>`;
}

/**
 * Both buttons work on the list in the panel, so they are hidden while a reading is about to
 * replace it.
 */
export function showListButtons(areShown: boolean): void {
  for (const button of document.querySelectorAll<HTMLElement>('#saveUnitOrder, #restoreStandardUnits')) {
    button.hidden = !areShown;
  }
}

/** The table is the newest of this database, and nothing else is going on. */
export function canMoveUnits(): boolean {
  // Without a frame both are undefined, which equals no reading number, so the answer is false.
  const { scope, reading } = unitFrame()?.dataset ?? {};
  const isNewest = reading === String(unitPanel.reading) && scope === unitPanel.scope && scope === settingsScope();
  // A task of another database doesn't hold this one back.
  return isNewest && !unitPanel.edit && !unitPanel.isSavingEdit && unitPanel.task?.scope !== scope;
}

export function refreshUnitControls(): void {
  const isReadOnly = !mayChangeCatalogue();
  const rows = [...(unitFrame()?.querySelectorAll<HTMLElement>('[data-unit]') ?? [])];
  for (const [index, each] of rows.entries()) {
    for (const button of each.querySelectorAll('button')) {
      const { move } = button.dataset;
      // In a table of four rows the up button is off at index 0 and the down button at index 3,
      // and in a single row both are. The grip and the edit button have no `move`, so for them
      // only the right to change counts.
      const isAtEnd = (move === '-1' && index === 0) || (move === '1' && index === rows.length - 1);
      button.disabled = isReadOnly || isAtEnd;
    }
  }
  for (const id of ['#saveUnitOrder', '#restoreStandardUnits', '#openCatalogUnitCreate']) {
    const button = $<HTMLButtonElement>(id);
    // Saving the order is possible only after a move, while the other two depend on the right
    // alone.
    if (button) button.disabled = isReadOnly || (id === '#saveUnitOrder' && !unitPanel.isOrderChanged);
  }
}
