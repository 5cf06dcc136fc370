/*
 * Connects the code field, its list of recent codes and the keyboard. Typing turns the text into
 * capitals and opens or refreshes the list; a chosen code goes through useCode, which fills the
 * field and records the use. The phone and the desktop part ways: on the phone the list waits for
 * typed text and Enter takes its first code, on the desktop the list opens on arrival and the
 * arrows walk through it. startTyping attaches all of this once the field, its list and the
 * surrounding element are there.
 */
import { isAndroidApp } from '../../core/host/mode';
import { editorDialog, isEditorOpen } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { isComposing, isEnter } from '../../ui/text-fields/enter-key';
import { codeInput, isFieldOff, putIntoCapitals } from './field';
import {
  closeCodeList,
  codeMenu,
  codeOptions,
  codeToggle,
  isCodeListOpen,
  openCodeList,
  placeCodeList,
} from './options';
import { recentCodes } from './recent-codes';
import { refreshRecent, useCode } from './uses';

/** What is typed into the field, and chosen from the list under it. */

function followTyping(input: HTMLInputElement): void {
  putIntoCapitals(input);
  if (!isAndroidApp()) {
    // Without any known code there is nothing to offer, so the list isn't opened.
    if (recentCodes().length > 0) openCodeList();
    return;
  }
  if (!input.value.trim()) {
    closeCodeList();
    return;
  }
  openCodeList();
  void refreshRecent();
}

function arrive(): void {
  if (isAndroidApp()) closeCodeList();
  else if (isEditorOpen()) openCodeList();
  void refreshRecent();
}

function choose(code: string): void {
  useCode(code);
  closeCodeList();
}

/** On a desktop the arrows lead into the list, and Escape out of it. */
function answerKey(event: KeyboardEvent, input: HTMLInputElement): void {
  if (!isCodeListOpen() || event.isComposing) return;
  const options = codeOptions();
  // This is -1 while the cursor is in the field: ArrowDown then leads to option 0, and ArrowUp
  // finds nothing at -2 and stays in the field. From option 0 ArrowUp returns to the field.
  const place = options.findIndex((option) => option.matches(':focus'));
  const steps: Readonly<Record<string, HTMLElement | undefined>> = {
    ArrowDown: options[place + 1],
    ArrowUp: options[place - 1] ?? input,
    Escape: input,
  };
  // Asks for the key and not for its target: at the last option ArrowDown has no target, yet it is
  // still stopped and the focus stays.
  if (!(event.key in steps)) return;
  event.preventDefault();
  event.stopPropagation();
  steps[event.key]?.focus({ preventScroll: true });
  // Closed after the focus has moved, because arriving in the field opens the list again on a
  // desktop.
  if (event.key === 'Escape') closeCodeList();
}

/** On the phone Enter takes the first code that fits what was typed, and goes on. */
function answerPhoneEnter(event: Event): void {
  const input = codeInput();
  if (!input || event.target !== input || !isEnter(event)) return;
  event.preventDefault();
  event.stopPropagation();
  const isRepeated = event instanceof KeyboardEvent && event.repeat;
  // The event is stopped already, so an Enter that is held down or ends a composition neither
  // takes a code nor skips a field.
  if (isComposing(event) || isRepeated) return;
  putIntoCapitals(input);
  const [first] = isCodeListOpen() ? codeOptions() : [];
  if (first?.dataset.similarCode) useCode(first.dataset.similarCode);
  closeCodeList();
  services.movePosEditorFocusToNext(input);
}

function followList(input: HTMLInputElement, menu: HTMLElement): void {
  // Pressed, the list leaves the cursor in the field, and with it the phone its keyboard.
  for (const type of ['pointerdown', 'mousedown']) menu.addEventListener(type, (event) => event.preventDefault());
  menu.addEventListener('click', ({ target }) => {
    const option = target instanceof Element ? target.closest<HTMLElement>('[data-similar-code]') : null;
    if (!option) return;
    choose(option.dataset.similarCode ?? '');
    input.focus({ preventScroll: true });
    // Closed a second time: if the focus had been on the option, its return to the field has just
    // opened the list again.
    closeCodeList();
  });
  const anchor = (): HTMLElement | null => input.parentElement;
  const list = menu.querySelector<HTMLElement>('.similar-code-options-list');
  window.VarnoAndroidEditorDropdowns?.attach(menu, list, '最近用过的联动码', anchor, closeCodeList);
}

export function startTyping(): void {
  const [input, menu, toggle] = [codeInput(), codeMenu(), codeToggle()];
  const field = input?.closest('.pos-similar-code-field');
  if (!input || !menu || !field) return;
  input.addEventListener('focus', arrive);
  input.addEventListener('input', (event) => {
    if (!isComposing(event)) followTyping(input);
  });
  // Input events during a composition are passed over, so the finished text is followed here.
  input.addEventListener('compositionend', () => followTyping(input));
  input.addEventListener('change', () => putIntoCapitals(input));
  field.addEventListener('keydown', (event) => {
    if (event instanceof KeyboardEvent) answerKey(event, input);
  });
  // Pressing the toggle leaves the focus where it is; otherwise the field would lose its cursor
  // before the click.
  toggle?.addEventListener('mousedown', (event) => event.preventDefault());
  toggle?.addEventListener('click', () => {
    if (isCodeListOpen()) closeCodeList();
    else if (!isFieldOff()) openCodeList();
  });
  followList(input, menu);
  for (const type of ['pointerdown', 'focusin']) {
    document.addEventListener(
      type,
      ({ target }) => {
        if (menu.hidden || !(target instanceof Node)) return;
        if (!field.contains(target) && !menu.contains(target)) closeCodeList();
      },
      true,
    );
  }
  editorDialog()?.addEventListener('scroll', placeCodeList, { capture: true, passive: true });
  if (!isAndroidApp()) return;
  // Enter is caught in whichever of the two events brings it, and on its way down, before handlers
  // on the field itself see it.
  for (const type of ['keydown', 'beforeinput']) editorDialog()?.addEventListener(type, answerPhoneEnter, true);
}
