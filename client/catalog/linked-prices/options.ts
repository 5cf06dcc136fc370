/*
 * Fills, places and closes the menu under the code field. `openCodeList` reads the recent codes,
 * keeps those that fit the typed text and draws them, or a hint if none does; calling it again
 * redraws the menu. Whether it is open is held in the menu's `hidden` alone, which the other
 * functions read.
 */
import { $, html, setHtml } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { placeHelp } from '../../ui/dialogs/help-place';
import { codeInput, isFieldOff } from './field';
import { recentCodes } from './recent-codes';

/** The list of codes used last, under the field. */

export const codeMenu = (): HTMLElement | null => $('.similar-code-options');
const codeList = (): HTMLElement | null => $('.similar-code-options-list');
export const codeToggle = (): HTMLButtonElement | null => $('#togglePosSimilarCodes');

export const codeOptions = (): HTMLButtonElement[] => [
  ...(codeList()?.querySelectorAll<HTMLButtonElement>('[data-similar-code]') ?? []),
];

export const isCodeListOpen = (): boolean => codeMenu()?.hidden === false;

/**
 * Expects `typed` in capitals. Typing E finds CODE-1 in the browser; in the Android app its own
 * matcher decides, and without one a code has to begin with the text. Empty text fits every code
 * in both of these plain comparisons.
 */
function isMeant(code: string, typed: string): boolean {
  const capitals = code.toUpperCase();
  if (!isAndroidApp()) return capitals.includes(typed);
  return window.VarnoAndroidEditorMatch?.(code, code, typed) ?? capitals.startsWith(typed);
}

/** Under the field, but never beyond the edge of the screen. The phone's editor places its menus itself. */
export function placeCodeList(): void {
  const [menu, anchor] = [codeMenu(), codeInput()?.parentElement];
  if (!menu || !anchor || menu.hidden || window.VarnoAndroidEditorDropdowns) return;
  const box = anchor.getBoundingClientRect();
  menu.style.width = `${box.width}px`;
  // Measured after the width is set, because the width decides how lines wrap and so the height.
  const size = { width: menu.offsetWidth, height: menu.offsetHeight, rightAligned: false };
  const place = placeHelp(size, box, { left: 0, top: 0, width: innerWidth, height: innerHeight }, false);
  Object.assign(menu.style, { left: `${place.left}px`, top: `${place.top}px` });
}

export function openCodeList(): void {
  const [input, menu] = [codeInput(), codeMenu()];
  if (!input || !menu || isFieldOff()) return;
  const codes = recentCodes();
  const typed = input.value.trim().toUpperCase();
  const meant = codes.filter((code) => isMeant(code, typed));
  const nothing = codes.length > 0 ? '最近使用记录没有匹配项，可直接输入价格联动' : '还没有用过联动码，直接输入就行';
  setHtml(
    codeList(),
    meant.length > 0
      ? html`${meant.map(
          (code) =>
            html`<button type="button" role="option" data-similar-code="${code}" aria-selected="${code === typed}" tabindex="-1">${code}</button>`,
        )}`
      : html`<p>${nothing}</p>`,
  );
  // Shown before it is placed, since a hidden menu has no size and `placeCodeList` would return at
  // once.
  menu.hidden = false;
  codeToggle()?.setAttribute('aria-expanded', 'true');
  placeCodeList();
}

export function closeCodeList(): void {
  const menu = codeMenu();
  if (menu) menu.hidden = true;
  codeToggle()?.setAttribute('aria-expanded', 'false');
}
