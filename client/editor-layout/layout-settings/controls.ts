/*
 * Brings the dialog's controls into line with a draft: the buttons for the selected card, the
 * pressed state of the presets and the list of hidden cards. Data flows one way, from the draft to
 * the page; nothing here changes the draft. showControls is the full refresh, while the divider
 * fields are also exported so that the dialog can listen to them and write their values back.
 */
import { html, setHtml } from '../../core/dom';
import { isDividerKey, mostDividers } from '../layout/model';
import type { EditorLayoutDivider, EditorLayoutPreset } from '../services';
import { type Draft, dividerCount, isChosen, mayBeHidden, visibleKeys } from './edits';
import { cardLabel } from './preview';

/** What stands above the cards: what can be done with the selected one, and what is hidden. */

const button = (dialog: HTMLElement, selector: string): HTMLButtonElement | null =>
  dialog.querySelector<HTMLButtonElement>(selector);

export const dividerFields = (dialog: HTMLElement): (HTMLInputElement | HTMLSelectElement)[] => [
  ...dialog.querySelectorAll<HTMLInputElement | HTMLSelectElement>('.ael-divider-controls [name]'),
];

export function showDividerValues(dialog: HTMLElement, divider: EditorLayoutDivider | undefined): void {
  // An undefined divider spreads to an empty object, so the fields then keep the values they had.
  const values: Record<string, unknown> = { ...divider };
  for (const field of dividerFields(dialog)) if (field.name in values) field.value = String(values[field.name]);
}

function enable(dialog: HTMLElement, selector: string, isEnabled: boolean): void {
  const key = button(dialog, selector);
  if (key) key.disabled = !isEnabled;
}

function showCardControls(dialog: HTMLElement, { layout, selected }: Draft): void {
  const visible = visibleKeys(layout);
  // This is -1 when the selected card is not visible, and both step buttons are then disabled.
  const place = visible.indexOf(selected);
  const isDivider = isDividerKey(selected);
  // mayBeHidden knows only groups and would refuse a divider, so dividers are excepted first.
  const isLocked = !isDivider && !mayBeHidden(selected);
  const title = dialog.querySelector('#androidEditorLayoutCard');
  if (title) title.textContent = `${cardLabel(selected)}${isLocked ? '（必须显示）' : ''}`;
  enable(dialog, '[data-layout-step="-1"]', place > 0);
  // With five visible cards, place 4 is the last and cannot move further, while place 3 still can.
  enable(dialog, '[data-layout-step="1"]', place >= 0 && place < visible.length - 1);
  enable(dialog, '[data-layout-remove]', !isLocked);
  // A divider is deleted for good, whereas a group is only hidden and can be brought back from the
  // list.
  button(dialog, '[data-layout-remove]')?.replaceChildren(isDivider ? '删除' : '隐藏');
  enable(dialog, '#addAndroidEditorDivider', dividerCount(layout) < mostDividers);
  const controls = dialog.querySelector<HTMLElement>('.ael-divider-controls');
  if (controls) controls.hidden = !isDivider;
  showDividerValues(dialog, layout.dividers?.[selected]);
}

function showPresets(dialog: HTMLElement, draft: Draft): void {
  for (const key of dialog.querySelectorAll<HTMLElement>('[data-layout-preset]')) {
    // Compared by content, so a preset loses its mark as soon as the draft differs from it.
    key.ariaPressed = String(isChosen(draft, key.dataset.layoutPreset as EditorLayoutPreset));
  }
  const reset = button(dialog, '#resetAndroidEditorLayout');
  if (reset) reset.ariaPressed = String(isChosen(draft, 'complete'));
}

function showHidden(dialog: HTMLElement, { layout }: Draft): void {
  const count = dialog.querySelector('[data-hidden-count]');
  if (count) count.textContent = String(layout.hidden.length);
  // Rebuilt on each refresh; the key in data-layout-show is what a click on the button hands back
  // to the dialog.
  setHtml(
    dialog.querySelector('.ael-hidden-list'),
    html`${layout.hidden.map((key) => html`<button class="key dense" type="button" data-layout-show="${key}">${cardLabel(key)}</button>`)}`,
  );
}

export function showControls(dialog: HTMLElement, draft: Draft): void {
  showCardControls(dialog, draft);
  showPresets(dialog, draft);
  showHidden(dialog, draft);
}
