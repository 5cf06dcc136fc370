/*
 * Runs the settings dialog around one module-wide draft. Opening reads the stored layout into the
 * draft; clicks, keys, divider inputs and drags each produce a new draft, which is then shown in
 * both the preview and the controls. Saving writes the draft to storage, tells the editor form by
 * events and closes the dialog. The draft exists from opening until the close event, and the
 * handlers do nothing while it is null. bindLayoutSettings has to run before the dialog can react
 * to anything.
 */
import { editorForm } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { showMoreOfEditor } from '../layout/apply';
import { isDividerKey, normalize } from '../layout/model';
import { layoutKey, readLayout, readOwnLayout, writeLayout } from '../layout/stored';
import type { EditorLayoutPreset } from '../services';
import { dividerFields, showControls, showDividerValues } from './controls';
import {
  addDivider,
  beginDraft,
  changeDivider,
  choosePreset,
  type Draft,
  hide,
  removeDivider,
  reorder,
  show,
  step,
  visibleKeys,
} from './edits';
import { drawCards, placeCards, repaintDivider } from './preview';

/** The dialog in which an account arranges the phone's editor. Nothing counts before it is saved. */

const firstSelected = 'prices';

interface Settings {
  readonly dialog: HTMLDialogElement;
  readonly preview: HTMLElement;
}

let draft: Draft | null = null;
/** Whose layout it is: another account may sign in meanwhile. */
let openedKey = '';

function say({ dialog }: Settings, text: string): void {
  const status = dialog.querySelector<HTMLElement>('#androidEditorLayoutStatus');
  // An empty text also hides the status line.
  if (status) Object.assign(status, { textContent: text, hidden: !text });
}

function foldHidden({ dialog }: Settings): void {
  const list = dialog.querySelector<HTMLDetailsElement>('.ael-hidden');
  if (list) list.open = false;
}

function selectVisible(next: Draft): Draft {
  // When no card is visible, first falls back to the current selection, which then stays as it is.
  const [first = next.selected, ...others] = visibleKeys(next.layout);
  return [first, ...others].includes(next.selected) ? next : { ...next, selected: first };
}

/**
 * Builds the cards anew, which is needed when the set of cards or a divider's content may have
 * changed; place is enough for moving, hiding and selecting.
 */
function draw(settings: Settings, next: Draft): void {
  draft = selectVisible(next);
  drawCards(settings.preview, draft);
  showControls(settings.dialog, draft);
}

/** The cards stay; only their places and marks change. */
function place(settings: Settings, next: Draft): void {
  draft = selectVisible(next);
  placeCards(settings.preview, draft);
  showControls(settings.dialog, draft);
}

const cardOf = ({ preview }: Settings, key: string): HTMLElement | null =>
  preview.querySelector(`[data-layout-card="${CSS.escape(key)}"]`);

export function openLayoutSettings(settings: Settings): void {
  const { dialog } = settings;
  // showModal must not run on a dialog that is already open, and a second opening would discard
  // the current draft.
  if (dialog.open) return;
  // Remembered at opening so that saving and dragging can tell whether the storage key has changed
  // since.
  openedKey = layoutKey();
  foldHidden(settings);
  say(settings, '');
  draw(settings, beginDraft(readLayout(), readOwnLayout(), firstSelected));
  dialog.showModal();
  // The first placing happened while the dialog was closed and its contents had no size. The name
  // field's height can be measured only now.
  if (draft) placeCards(settings.preview, draft);
  dialog.querySelector('.ael-scroll')?.scrollTo({ top: 0 });
}

/** Answers what went wrong; empty when the layout is kept. */
function keep({ layout, own }: Draft): string {
  // On a changed key nothing is written, and the dialog stays open with the message.
  if (layoutKey() !== openedKey) return '账号已变化，请关闭后重新设置。';
  // The user's own layout is stored beside the chosen one, so that picking a preset does not lose
  // it.
  const isKept = writeLayout({ ...normalize(layout), ...(own && { custom_layout: normalize(own) }) });
  return isKept ? '' : '没有保存：这台手机的存储空间已满。清理后再按一次“保存”。';
}

function save(settings: Settings, current: Draft): void {
  const failure = keep(current);
  say(settings, failure);
  // A failed save leaves the draft and the dialog as they were, so the user can try again.
  if (failure) return;
  showMoreOfEditor(false);
  // Both events bubble, so listeners on the form's ancestors receive them too. They are sent after
  // the write, when the stored layout is already the new one.
  for (const event of ['poseditorlayoutchange', 'poseditorpresetapplied']) {
    editorForm()?.dispatchEvent(new CustomEvent(event, { bubbles: true }));
  }
  settings.dialog.close();
  services.notice('商品编辑界面设置已保存');
}

function showCard(settings: Settings): void {
  // Reads the module's draft, so it must come after place or draw has set the new selection.
  if (draft) cardOf(settings, draft.selected)?.scrollIntoView({ block: 'center' });
}

function remove(settings: Settings, current: Draft): void {
  // A deleted divider's card has to leave the page, hence a full drawing; a hidden group keeps its
  // card.
  if (isDividerKey(current.selected)) draw(settings, removeDivider(current, current.selected));
  else {
    foldHidden(settings);
    place(settings, hide(current, current.selected));
  }
}

function takePreset(settings: Settings, current: Draft, name: EditorLayoutPreset): void {
  foldHidden(settings);
  draw(settings, choosePreset(current, name));
  // Stands after the drawing and replaces the status that pressTool has just cleared.
  if (name === 'complete') say(settings, '已恢复原来的界面，保存后生效。');
}

/**
 * Maps a button's selector to its action. The first selector that matches wins, and current is the
 * draft as it was at the click.
 */
const tools: Readonly<Record<string, (settings: Settings, current: Draft, key: HTMLElement) => void>> = {
  '[data-layout-preset]': (settings, current, { dataset }) =>
    takePreset(settings, current, dataset.layoutPreset as EditorLayoutPreset),
  '#resetAndroidEditorLayout': (settings, current) => takePreset(settings, current, 'complete'),
  '[data-layout-step]': (settings, current, { dataset }) => {
    // Anything other than '1' counts as a step towards the start.
    place(settings, step(current, dataset.layoutStep === '1' ? 1 : -1));
    showCard(settings);
  },
  '[data-layout-remove]': remove,
  '[data-layout-show]': (settings, current, { dataset }) => {
    place(settings, show(current, dataset.layoutShow ?? ''));
    showCard(settings);
  },
  '#addAndroidEditorDivider': (settings, current) => {
    draw(settings, addDivider(current));
    showCard(settings);
  },
  '#saveAndroidEditorLayout': save,
  '[data-close-layout]': ({ dialog }) => dialog.close(),
};

function pressTool(settings: Settings, key: HTMLElement, current: Draft): void {
  // Clears the old message before the tool runs, so that a message from the tool itself remains.
  say(settings, '');
  const tool = Object.keys(tools).find((selector) => key.matches(selector));
  if (tool) tools[tool]?.(settings, current, key);
}

function followClicks(settings: Settings): void {
  settings.dialog.addEventListener('click', ({ target }) => {
    if (!draft || !(target instanceof Element)) return;
    const card = target.closest<HTMLElement>('.ael-preview-card');
    const key = target.closest<HTMLElement>('button');
    // The card is tested before the button, so a click on the drag grip selects its card instead
    // of looking for a tool.
    if (card) place(settings, { ...draft, selected: card.dataset.layoutCard ?? draft.selected });
    else if (key) pressTool(settings, key, draft);
  });
  settings.preview.addEventListener('keydown', (event) => {
    const { target, key } = event;
    // The card itself must have the focus; keys pressed on elements inside it keep their usual
    // effect.
    if (!draft || !(target instanceof HTMLElement) || !target.dataset.layoutCard || !['Enter', ' '].includes(key))
      return;
    // Otherwise the space key would also scroll.
    event.preventDefault();
    place(settings, { ...draft, selected: target.dataset.layoutCard });
  });
}

function followDivider(settings: Settings): void {
  const { dialog, preview } = settings;
  for (const field of dividerFields(dialog)) {
    field.addEventListener('input', () => {
      if (!draft) return;
      say(settings, '');
      // Sets the draft without refreshing the controls, since writing normalised values back would
      // disturb the user while typing.
      draft = changeDivider(draft, { [field.name]: field.value });
      repaintDivider(preview, draft);
    });
    field.addEventListener('change', () => {
      if (!draft) return;
      // Once the input is finished the field shows what was really kept: a size of 50, for
      // example, comes back as 36.
      showDividerValues(dialog, draft.layout.dividers?.[draft.selected]);
    });
  }
}

function followDragging(settings: Settings): void {
  window.VarnoReorder?.bind(settings.preview, {
    row: '.ael-preview-card',
    handle: '.ael-drag-grip',
    key: ({ dataset }) => dataset.layoutCard ?? '',
    cssOrder: true,
    // Dragging is refused once the storage key differs from the one at opening, since such a draft
    // could not be saved.
    canStart: () => draft !== null && settings.dialog.open && layoutKey() === openedKey,
    onCommit: ({ keys, row }) => {
      if (!draft) return;
      say(settings, '');
      // The keys come in their new visible order; reorder fits the hidden ones back in. The
      // dragged card becomes the selected one.
      place(settings, { ...reorder(draft, keys), selected: row.dataset.layoutCard ?? draft.selected });
    },
  });
}

export function bindLayoutSettings(settings: Settings, entry: HTMLElement): void {
  followClicks(settings);
  followDivider(settings);
  followDragging(settings);
  settings.dialog.addEventListener('close', ({ target }) => {
    // Told late: by then it may be open again.
    if (target !== settings.dialog || settings.dialog.open) return;
    // From here on the click, input and drag handlers ignore what reaches them, until the next
    // opening makes a new draft.
    draft = null;
    settings.preview.replaceChildren();
    entry.focus({ preventScroll: true });
  });
}
