/*
 * Menus register here with a way to find their anchor and a way to close. An observer on each menu
 * notices when it is shown or its rows change and asks for a placement in the next frame. Placing
 * builds the frame if needed, measures the texts, sets fixed coordinates and, on first opening,
 * closes the other menus. Scrolling and resizing place open menus again, while a press outside or
 * the closing dialog shuts them. The functions are put on window when the start runs, so menus can
 * be attached only after that.
 */
import { editorDialog } from '../../core/navigation/product-editor';
import { shownViewport } from '../../ui/shown-viewport';
import type { AndroidEditorDropdowns } from '../services';
import { closeBeforeEditor } from './back-key';
import { buildFrame, type MenuFrame } from './menu-frame';
import { placeMenu } from './menu-place';

/** The menus of the phone's editor keep within what the keyboard leaves of the screen. At most one is open. */

interface Dropdown {
  menu: HTMLElement;
  ownList: HTMLElement | null;
  title: string;
  anchor: () => HTMLElement | null;
  close(restoreFocus: boolean): void;
  /**
   * Tells a fresh opening from a later placement of the same open menu.
   */
  wasOpen: boolean;
  frame: MenuFrame | null;
  /**
   * The number of the requested animation frame, or 0 while none is waiting.
   */
  pending: number;
}

const dropdowns = new Map<HTMLElement, Dropdown>();
/** A field and what belongs to it, such as the button that opens its list. */
const controls = '.android-category-picker-control, .pos-unit-picker, .supplier-picker-control';
const brush = document.createElement('canvas').getContext('2d');

function textWidth(element: Element, text: string): number {
  if (!brush) return 0;
  const { fontWeight, fontSize, fontFamily } = getComputedStyle(element);
  brush.font = `${fontWeight} ${fontSize} ${fontFamily}`;
  return brush.measureText(text).width;
}

/**
 * The text is measured on a canvas, so the width does not depend on how narrow the row is now.
 * Parts are joined by two spaces and 38 pixels are added: 100 pixels of text ask for 138. A row
 * without a title gets its full text as one.
 */
function rowWidth(row: HTMLElement): number {
  const texts = [...row.childNodes].map((part) => part.textContent?.trim()).filter(Boolean);
  row.title ||= texts.join(' ');
  return textWidth(row, texts.join('  ')) + 38;
}

function frameOf(dropdown: Dropdown): MenuFrame {
  const { menu, frame, ownList, title } = dropdown;
  // A menu whose content has been replaced has lost its heading or list and needs a new frame. The
  // old rail is ended first, or its listeners would stay on a list that is used again.
  if (frame?.header.parentElement === menu && frame.list.isConnected) return frame;
  frame?.rail.end();
  dropdown.frame = buildFrame(menu, ownList, title, () => dropdown.close(true));
  return dropdown.frame;
}

const position: AndroidEditorDropdowns['position'] = (menu, anchor) => {
  const dropdown = menu && dropdowns.get(menu);
  if (!dropdown || menu.hidden || !anchor) return;
  const { header, list, searchRow, rail } = frameOf(dropdown);
  // Going back to the top and closing the others happen once per opening; later placements keep
  // the scroll position.
  if (!dropdown.wasOpen) {
    dropdown.wasOpen = true;
    list.scrollTop = 0;
    for (const other of dropdowns.values()) if (other !== dropdown && !other.menu.hidden) other.close(false);
  }
  const title = header.firstElementChild;
  const place = placeMenu(
    {
      rows: list.querySelectorAll('[role="option"]').length,
      rowWidth: Math.max(0, ...[...list.children].filter((row) => row instanceof HTMLElement).map(rowWidth)),
      titleWidth: title ? textWidth(title, dropdown.title) + 76 : 0,
      hasSearch: searchRow !== null,
    },
    anchor.getBoundingClientRect(),
    shownViewport(),
  );
  const { left, top, width, height } = place;
  Object.assign(menu.style, {
    position: 'fixed',
    inset: `${top}px auto auto ${left}px`,
    width: `${width}px`,
    maxHeight: `${height}px`,
  });
  rail.update();
};

function schedule(dropdown: Dropdown): void {
  // Several changes before the next frame share one request. The number is reset first, so changes
  // made while placing can ask for another frame.
  dropdown.pending ||= requestAnimationFrame(() => {
    dropdown.pending = 0;
    if (dropdown.menu.hidden) dropdown.wasOpen = false;
    else position(dropdown.menu, dropdown.anchor());
  });
}

const attach: AndroidEditorDropdowns['attach'] = (menu, ownList, title, anchor, onClose) => {
  if (!menu || dropdowns.has(menu)) return;
  const dropdown: Dropdown = {
    menu,
    ownList,
    title,
    anchor,
    // The mark is cleared at once, so a menu reopened before the next frame still counts as
    // freshly opened.
    close(restoreFocus) {
      onClose(restoreFocus);
      dropdown.wasOpen = false;
    },
    wasOpen: false,
    frame: null,
    pending: 0,
  };
  dropdowns.set(menu, dropdown);
  closeBeforeEditor(menu, () => dropdown.close(true));
  // Styles are not watched, so the coordinates written while placing do not ask for another
  // placement.
  const changes = { childList: true, subtree: true, attributes: true, attributeFilter: ['hidden'] };
  new MutationObserver(() => schedule(dropdown)).observe(menu, changes);
  schedule(dropdown);
};

const isInside = (target: EventTarget | null, element: Element | null | undefined): boolean =>
  target instanceof Node && element?.contains(target) === true;

function closeOutside({ target }: Event): void {
  for (const { menu, anchor, close } of dropdowns.values()) {
    if (menu.hidden || isInside(target, menu)) continue;
    const field = anchor();
    // A press on the field or its control is left to them; closing here would make a toggle button
    // find its list already shut.
    if (!isInside(target, field) && !isInside(target, field?.closest(controls))) close(false);
  }
}

function follow(event?: Event): void {
  // Scrolling the rows moves no anchor, so it needs no new placement.
  if (event?.type === 'scroll' && [...dropdowns.keys()].some((menu) => isInside(event.target, menu))) return;
  for (const dropdown of dropdowns.values()) if (!dropdown.menu.hidden) schedule(dropdown);
}

export function startDropdowns(): void {
  const dialog = editorDialog();
  if (!dialog) return;
  window.VarnoAndroidEditorDropdowns = { attach, position };
  document.addEventListener('pointerdown', closeOutside, true);
  document.addEventListener('scroll', follow, { capture: true, passive: true });
  for (const type of ['resize', 'scroll']) visualViewport?.addEventListener(type, follow);
  window.addEventListener('resize', follow);
  dialog.addEventListener('close', () => {
    for (const { close } of dropdowns.values()) close(false);
  });
}
