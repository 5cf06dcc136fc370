/*
 * Opens a modal copy of the product editor, lets the user pick a field by clicking it and stores
 * the field's name. copyEditor supplies the dialog with its possible targets marked, and
 * copiedStyles the rules that make it look like the editor. A click goes through targetAt to a
 * name, which is held in a local variable and shown by mark; storage is written only on saving.
 * Closing removes both the dialog and its styles, so the next opening starts from a new copy.
 */
import { html } from '../../core/dom';
import { untilUserKnown } from '../../core/sessions/finding-shop';
import {
  captionOf,
  fieldNamed,
  keepPreference,
  preferenceKey,
  preferredName,
  switchLabel,
} from '../cursor/preferred-field';
import { copiedStyles, copyEditor, pickerId } from './editor-copy';

/** The user points at the field in which products are to open, and saves. */

const here = '默认光标在此单元格';
const accountChanged = '账号已变化，请退出后重新设置。';
const notKept = '没有保存成功：这台设备的存储空间已满或不可用。';

const foot = html`<footer class="android-focus-actions">
  <p class="android-focus-instructions" role="status">点击输入框或标题选择默认光标位置，再点击保存。</p>
  <button class="key tall" type="button" data-focus-cancel>取消</button>
  <button class="key main tall" type="button" data-focus-save>保存光标位置</button>
</footer>`;

const targetsIn = (root: ParentNode): HTMLElement[] => [...root.querySelectorAll<HTMLElement>('[data-focus-target]')];

/**
 * Selects and other elements are left alone. The type becomes text first because an input of type
 * number, for one, would turn this caption into an empty value.
 */
function write(field: HTMLElement | undefined, text: string): void {
  if (!(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)) return;
  if (field instanceof HTMLInputElement && text) field.type = 'text';
  field.value = text;
}

function mark(picker: HTMLElement, name: string): void {
  // The old mark has to go first, as one field at a time may carry the class and the text. If no
  // target has the new name, the picker is left with nothing marked.
  const before = picker.querySelector<HTMLElement>('.android-focus-selected');
  before?.classList.remove('android-focus-selected');
  before?.closest('.field')?.classList.remove('android-focus-cell');
  if (before) write(before, '');
  picker.querySelector('.android-focus-marker')?.remove();
  const field = targetsIn(picker).find(({ dataset }) => dataset.focusTarget === name);
  if (!field) return;
  // The caption is read through fieldNamed, which searches the real editor's form rather than the
  // copy.
  const caption = captionOf(fieldNamed(name));
  field.classList.add('android-focus-selected');
  field.ariaLabel = `${caption}，${here}`;
  write(field, here);
  const cell = field.closest<HTMLElement>('.field');
  cell?.classList.add('android-focus-cell');
  const marker = document.createElement('span');
  marker.className = 'android-focus-marker';
  marker.textContent = '光标在这里';
  cell?.append(marker);
  const line = picker.querySelector('.android-focus-instructions');
  if (line) line.textContent = `光标会在${caption}。点击输入框或标题选择，保存后生效。`;
}

/** Captions and cells stand for the one field that they hold. */
function targetAt(element: Element): HTMLElement | undefined {
  const own = element.closest<HTMLElement>('[data-focus-target]');
  // The detached element stands for "nowhere": it holds no targets, so a click outside any label
  // or field gives undefined.
  return own ?? targetsIn(element.closest('label, .field') ?? document.createElement('i'))[0];
}

export async function chooseCursorField(): Promise<void> {
  // The choice is kept for the account, which a page that has just opened doesn't know yet.
  await untilUserKnown();
  // Checked after the wait on purpose of order: from here to the append nothing waits, so of two
  // calls that waited together the second finds the first one's picker.
  if (document.getElementById(pickerId)) return;
  const key = preferenceKey();
  const picker = copyEditor();
  if (!picker) return;
  const styles = copiedStyles();
  picker.querySelector('form')?.insertAdjacentHTML('beforeend', foot.text);
  let chosen = preferredName();

  const close = (): void => {
    picker.close();
    picker.remove();
    styles.remove();
    switchLabel()?.focus({ preventScroll: true });
  };
  const say = (text: string): void => picker.querySelector('.android-focus-instructions')?.replaceChildren(text);
  const save = (): void => {
    // The key was taken when the picker opened. If it differs now, saving would store the choice
    // for another account than the one it was made in, so the picker stays open with a message.
    if (key !== preferenceKey()) say(accountChanged);
    else if (!keepPreference(key, chosen)) say(notKept);
    else {
      // The browser sends no storage event to the window that wrote the value, so the label here
      // has to be refreshed directly.
      window.VarnoAndroidFocusPreference?.sync();
      close();
    }
  };

  // Cancelling the press keeps the browser from moving focus into the copied fields; the click
  // still follows.
  picker.addEventListener('pointerdown', (event) => event.preventDefault(), true);
  picker.addEventListener('mousedown', (event) => event.preventDefault(), true);
  picker.addEventListener(
    'click',
    (event) => {
      // Taken in the capture phase and stopped here, so labels, links and buttons in the copy
      // don't act, nor do click listeners further in. The picker's own buttons are therefore
      // handled in this listener too.
      event.preventDefault();
      event.stopPropagation();
      if (!(event.target instanceof Element)) return;
      if (event.target.closest('[data-focus-cancel], .pos-editor-back')) return close();
      if (event.target.closest('[data-focus-save]')) return save();
      const name = targetAt(event.target)?.dataset.focusTarget;
      if (!name) return;
      chosen = name;
      mark(picker, name);
    },
    true,
  );
  picker.addEventListener('submit', (event) => event.preventDefault());
  // Escape would by itself close the dialog but leave it and its styles in the page, and the check
  // for an existing picker would then block the next opening.
  picker.addEventListener('cancel', (event) => {
    event.preventDefault();
    close();
  });
  document.head.append(styles);
  document.body.append(picker);
  picker.showModal();
  mark(picker, chosen);
  picker.querySelector('form')?.scrollTo(0, 0);
}
