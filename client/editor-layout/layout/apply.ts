/*
 * Brings the stored layout onto the live editor without moving its groups in the page. applyLayout
 * reads the layout afresh, marks the groups' elements with order, width and classes, renews the
 * dividers and updates the key that shows hidden groups. followEditor has it run again when the
 * form, the page or the storage changes. Whether hidden groups are shown for the moment is kept in
 * this module alone and ends when the dialog closes.
 */
import { $ } from '../../core/dom';
import { editorDialog, editorForm, modeOf } from '../../core/navigation/product-editor';
import { followPage } from '../../ui/page-observer';
import type { EditorLayoutRecord } from '../services';
import { showDividers } from './dividers';
import { elementsOf, groups } from './groups';
import { effectiveHidden } from './model';
import { readLayout } from './stored';

/** Marks the editor's groups with their places; the style sheet puts them there. */

let showsMore = false;
/**
 * The frame that applySoon has asked for, or 0 when none is waiting.
 */
let frame = 0;

const moreKey = (): HTMLButtonElement | null => $<HTMLButtonElement>('#androidEditorLayoutMore');

function markGroups(form: HTMLFormElement, { order, widths }: EditorLayoutRecord, hidden: readonly string[]): void {
  for (const group of groups) {
    const { key } = group;
    // Steps of ten leave room for a group's several elements: prices at place 5 with four elements
    // takes 50 to 53, and the next group starts at 60.
    const [place, width = 6] = [order.indexOf(key) * 10, widths[key]];
    for (const [index, element] of elementsOf(group, form).entries()) {
      element.dataset.aelGroup = key;
      element.style.setProperty('--ael-order', String(place + index));
      element.style.setProperty('--ael-span', String(width));
      element.classList.toggle('ael-compact-group', width < 6);
      element.classList.toggle('ael-hidden-group', hidden.includes(key));
    }
  }
}

function labelMoreKey(isNeeded: boolean, count: number): void {
  const key = moreKey();
  const label = key?.firstElementChild;
  if (!key || !label) return;
  key.hidden = !isNeeded;
  key.ariaExpanded = String(showsMore);
  const text = showsMore ? '收起隐藏的内容' : `显示隐藏的内容（${count}）`;
  // Written only when it differs, so applying the same layout again leaves the text alone.
  if (label.textContent !== text) label.textContent = text;
}

export function applyLayout(): void {
  // A direct call makes a waiting one needless. The 0 matters too: with an old handle left here,
  // applySoon would not ask for a frame again.
  cancelAnimationFrame(frame);
  frame = 0;
  const [dialog, form, workspace] = [editorDialog(), editorForm(), $('#posEditorWorkspace')];
  if (!dialog || !form || !workspace) return;
  const layout = readLayout();
  const hidden = effectiveHidden(layout, modeOf(form));
  if (layout.enabled) dialog.dataset.androidCustomLayout = 'true';
  else delete dialog.dataset.androidCustomLayout;
  dialog.classList.toggle('ael-show-more', showsMore && layout.enabled);
  markGroups(form, layout, hidden);
  showDividers(workspace, layout);
  labelMoreKey(layout.enabled && hidden.length > 0, hidden.length);
}

function applySoon(): void {
  // Several calls before the next frame end in one run.
  frame ||= requestAnimationFrame(applyLayout);
}

export function showMoreOfEditor(shows: boolean): void {
  showsMore = shows;
  applyLayout();
}

/** What is wrong or missing in a hidden group must be seen to be put right. */
export function revealField(field: Element): void {
  if (!showsMore && field.closest('.ael-hidden-group')) showMoreOfEditor(true);
}

function addMoreKey(workspace: HTMLElement): void {
  const key = document.createElement('button');
  Object.assign(key, { type: 'button', id: 'androidEditorLayoutMore', className: 'key wide', hidden: true });
  key.append(document.createElement('span'));
  key.addEventListener('click', () => showMoreOfEditor(!showsMore));
  workspace.append(key);
}

export function followEditor(form: HTMLFormElement, workspace: HTMLElement): void {
  addMoreKey(workspace);
  for (const event of ['poseditorlayoutchange', 'posproductloaded']) form.addEventListener(event, applyLayout);
  editorDialog()?.addEventListener('close', () => {
    showsMore = false;
    applySoon();
  });
  // The browser sends this event for changes made in another window, not for this window's own.
  window.addEventListener('storage', applySoon);
  followPage((changes) => {
    if (changes.around('#posProductEditForm').size > 0) applyLayout();
  });
}
