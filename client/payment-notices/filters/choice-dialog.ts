/*
 * Lets several values of one phone filter be chosen in a dialog. A press on a filter's key copies
 * the confirmed choice into a draft, each toggle replaces the draft and redraws, and only
 * confirming writes it to phoneChoices. Confirming then sends a change event from the select
 * behind the key, so that the list is read anew. There is one draft for both dialogs, so at most
 * one filter is being edited at a time, and closing drops it.
 */
import { html, setHtml } from '../../core/dom';
import { type ListedOption, OptionDialog, toggledCodes } from '../../ui/dialogs/option-dialog';
import {
  allLabelOf,
  filterSelect,
  isListedFilter,
  type PhoneFilterName,
  phoneChoices,
  phoneFilterNames,
  phoneFilters,
  titleOf,
} from './chosen';
import { filterKey, refreshFilterKeys } from './keys';
import { nameOfChoice, offeredChoices } from './offered';
import { choicePicture } from './pictures';

/** Where several of a kind are chosen. Nothing counts before it is confirmed. */

interface Draft {
  readonly name: PhoneFilterName;
  readonly codes: readonly string[];
}

let draft: Draft | null = null;
let isCommitting = false;

const listedDialog = new OptionDialog('mpFiltersMultiDialog', 'data-filter-choice');
const methodDialog = new OptionDialog('mpMethodMultiDialog', 'data-method');
/**
 * Direction, status, store and pos share one dialog, channel and funding the other. Title, note
 * and data-dimension are therefore filled in at each opening.
 */
const dialogOf = (name: PhoneFilterName): OptionDialog => (isListedFilter(name) ? listedDialog : methodDialog);

function build(id: string): void {
  const dialog = document.createElement('dialog');
  // The heading's id follows from the dialog's: mpMethodMultiDialog gives mpMethodMultiTitle.
  const titleId = id.replace('Dialog', 'Title');
  dialog.id = id;
  dialog.className = 'dialog-frame option-dialog';
  dialog.setAttribute('aria-labelledby', titleId);
  setHtml(
    dialog,
    html`<header class="dialog-head"><h3 id="${titleId}"></h3><span class="spring"></span><button class="key bare close-sign" type="button" aria-label="关闭">×</button></header><p class="note"></p><div class="option-dialog-list" role="listbox" aria-multiselectable="true" aria-labelledby="${titleId}"></div><footer><span class="mp-chosen-count" data-selected-count role="status"></span><span class="spring"></span><button class="key" type="button" data-method-cancel>取消</button><button class="key main" type="button" data-method-confirm>确定</button></footer>`,
  );
  document.body.append(dialog);
}

/** What is chosen but no longer offered can still be taken back. */
function listed({ name, codes }: Draft): ListedOption[] {
  const offered = offeredChoices(name);
  const gone = codes.filter((code) => !offered.some((choice) => choice.code === code));
  // At the limit only what isn't chosen is barred: with ten statuses chosen, an eleventh can't be
  // added, but each of the ten can still be taken out. Channels and sources have no limit and are
  // never full.
  const isFull = codes.length >= phoneFilters[name].most;
  return [
    { code: '', name: allLabelOf(name), isChosen: codes.length === 0 },
    ...[...offered, ...gone.map((code) => ({ code, name: nameOfChoice(name, code) }))].map((choice) => {
      const isChosen = codes.includes(choice.code);
      return { ...choice, isChosen, isBarred: isFull && !isChosen };
    }),
  ];
}

/**
 * With ten statuses it reads "已选 10 项，最多 10 项"; the limit is named only once it is reached.
 */
function countText({ name, codes }: Draft): string {
  const { unit, most } = phoneFilters[name];
  if (codes.length === 0) return allLabelOf(name);
  return `已选 ${codes.length} ${unit}${codes.length >= most ? `，最多 ${most} ${unit}` : ''}`;
}

const drawing = (shown: Draft) => ({
  options: listed(shown),
  picture: (code: string | null) => choicePicture(shown.name, code ?? ''),
});

function showCount(shown: Draft): void {
  const count = dialogOf(shown.name).element?.querySelector('[data-selected-count]');
  if (count) count.textContent = countText(shown);
}

function openChoiceDialog(name: PhoneFilterName): void {
  // A key that is missing gives undefined here, which counts like a disabled one: nothing opens.
  if (!filterSelect(name) || filterKey(name)?.disabled !== false) return;
  closeChoiceDialog();
  draft = { name, codes: phoneChoices[name] };
  const dialog = dialogOf(name);
  const [title, note] = ['h3', '.note'].map((part) => dialog.element?.querySelector(part));
  if (title) title.textContent = titleOf(name);
  if (note) note.textContent = `可同时选择多${phoneFilters[name].unit}${titleOf(name)}`;
  dialog.element?.setAttribute('data-dimension', name);
  showCount(draft);
  dialog.open(drawing(draft));
}

function toggle(code: string): void {
  if (!draft) return;
  draft = { ...draft, codes: toggledCodes(draft.codes, code) };
  showCount(draft);
  dialogOf(draft.name).draw(drawing(draft));
}

/** Channels and sources are sent in the order of the list, whatever was pressed first. */
function inOrder({ name, codes }: Draft): readonly string[] {
  if (isListedFilter(name)) return codes;
  // If qr is offered before transfer, pressing transfer and then qr still gives qr, transfer.
  return offeredChoices(name).flatMap(({ code }) => (codes.includes(code) ? code : []));
}

function confirm(): void {
  if (!draft) return;
  // The name and the ordered codes are taken before closing, which sets the draft to null.
  const { name } = draft;
  phoneChoices[name] = inOrder(draft);
  closeChoiceDialog();
  refreshFilterKeys();
  // Listeners run within dispatchEvent, so isOwnChange is true for exactly as long as they handle
  // this event.
  isCommitting = true;
  try {
    // The console reads the list anew, as for every other choice.
    filterSelect(name)?.dispatchEvent(new Event('change', { bubbles: true }));
  } finally {
    isCommitting = false;
  }
  refreshFilterKeys();
}

/** The change of a select comes from here, so that it says nothing new. */
export const isOwnChange = (): boolean => isCommitting;

export function closeChoiceDialog(only?: PhoneFilterName): void {
  // With a name given, a draft of another filter stays open.
  if (!draft || (only && draft.name !== only)) return;
  const { name } = draft;
  draft = null;
  dialogOf(name).close();
}

export function startChoiceDialogs(): void {
  for (const [id, dialog] of [
    ['mpFiltersMultiDialog', listedDialog],
    ['mpMethodMultiDialog', methodDialog],
  ] as const) {
    build(id);
    dialog.start(toggle);
    const { element } = dialog;
    element?.addEventListener('close', () => {
      // The close event comes later than the closing itself. If the dialog has been opened again
      // by then, its new draft must stay.
      if (!element.open) draft = null;
    });
    // Cancelling only closes; the listener above drops the draft, and phoneChoices stays as it
    // was.
    element?.querySelector('[data-method-cancel]')?.addEventListener('click', () => element.close());
    element?.querySelector('[data-method-confirm]')?.addEventListener('click', confirm);
  }
  for (const name of phoneFilterNames) filterKey(name)?.addEventListener('click', () => openChoiceDialog(name));
}
