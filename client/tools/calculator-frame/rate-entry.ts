/*
 * Brings the bar of rate tabs to the top of the visible area while one of the listed amount fields
 * has the focus in the phone app. Focus starts it: begin notes field and panel, adds a spacer to
 * the panel and asks for an alignment, which sizes the spacer and moves the page. It ends in two
 * degrees: stopAligning only halts the movement, while forget also removes the spacer and the
 * body's class once the panel or the tabs are hidden or the page is left.
 */
import { $ } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import {
  type Field,
  focusWithoutJump,
  isEditable,
  isTextField,
  oncePerFrame,
  visibleArea,
  whenUserTakesOver,
  whenVisibleAreaChanges,
} from './fields';
import { smoothPage } from './smooth-page';

const fieldIds = ['dolarAmount', 'dolarProfit', 'yuanAmount', 'crossAmount'];
const panelIds = ['dolarHoy', 'renminbiRate', 'pesoYuanRate'];
const entryClass = 'rate-input-entry-active';

const page = smoothPage();
const alignment = oncePerFrame(align);
let inHand: { field: Field; panel: HTMLElement } | null = null;
let isAligning = false;
/** What makes the panel long enough for its keys to come to the top. */
let room: HTMLElement | null = null;

const isShown = (element: HTMLElement | null): element is HTMLElement =>
  element !== null && !element.hidden && !element.classList.contains('hidden');

/** The bar above the three pages of rates. */
const rateTabs = (): HTMLElement | null => $('#rateSubnav');

const panelOf = (field: Field): HTMLElement | null => field.closest<HTMLElement>('.tab-panel.active');

/**
 * The id alone is not enough: the field must also be in the active panel, with the tabs showing.
 */
const isRateField = (field: Field): boolean =>
  fieldIds.includes(field.id) && panelOf(field) !== null && isShown(rateTabs());

function align(): void {
  const tabs = rateTabs();
  // A request may come due after the focus has moved or the panel was cleared, so everything is
  // checked again here.
  if (!isAligning || !inHand || !room || !isShown(tabs) || document.activeElement !== inHand.field) return;
  const { top, height } = visibleArea();
  const target = Math.max(0, scrollY + tabs.getBoundingClientRect().top - top);
  // The spacer's own height is taken off, or each alignment would count the room made by the last
  // one.
  const contentBottom = scrollY + inHand.panel.getBoundingClientRect().bottom - room.offsetHeight;
  // With a target of 120, a window 800 high and content that ends at 700, the spacer has to be 220
  // high.
  const needed = Math.max(0, Math.ceil(target + Math.max(innerHeight, height) - contentBottom));
  // The height is set before the move, because the page can only be sent as far as the document
  // reaches.
  room.style.height = `${needed}px`;
  page.move(target);
}

/**
 * The spacer stays, so a blur or a touch doesn't shorten the document under the user.
 */
function stopAligning(): void {
  isAligning = false;
  alignment.cancel();
  page.stop();
}

function forget(): void {
  stopAligning();
  inHand = null;
  room?.remove();
  room = null;
  document.body.classList.remove(entryClass);
}

function makeRoom(panel: HTMLElement): void {
  // Going from field to field in one panel keeps the spacer and its height.
  if (room?.parentElement === panel) return;
  room?.remove();
  room = document.createElement('div');
  room.className = 'rate-input-bottom-space';
  room.ariaHidden = 'true';
  panel.append(room);
}

function begin(field: Field): void {
  const panel = panelOf(field);
  if (!panel) return;
  stopAligning();
  inHand = { field, panel };
  document.body.classList.add(entryClass);
  makeRoom(panel);
  isAligning = true;
  alignment.request();
}

/** In the phone app the amounts of the exchange rates come up to the top of the screen while they are typed. */
export function startRateEntry(): void {
  if (!rateTabs()) return;
  document.addEventListener('focusin', ({ target }) => {
    if (isAndroidApp() && isTextField(target) && isEditable(target) && isRateField(target)) begin(target);
  });
  document.addEventListener('focusout', ({ target }) => {
    if (target === inHand?.field) stopAligning();
  });
  focusWithoutJump(isRateField, () => {
    if (isTextField(document.activeElement)) begin(document.activeElement);
  });
  whenUserTakesOver(stopAligning);
  whenVisibleAreaChanges(() => {
    if (isAligning) alignment.request();
  });
  const changes = new MutationObserver(() => {
    if (inHand && !(isShown(rateTabs()) && inHand.panel.classList.contains('active'))) forget();
  });
  for (const id of ['rateSubnav', ...panelIds]) {
    const element = document.getElementById(id);
    if (element) changes.observe(element, { attributeFilter: ['class', 'hidden'] });
  }
  window.addEventListener('pagehide', forget);
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) forget();
  });
}
