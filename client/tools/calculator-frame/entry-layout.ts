import { $ } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { motionIsOff } from '../../ui/motion/preference';
import { anchorTop, isCalculatorShown, measureBottomSpaceOnce, updateBottomSpace } from './bottom-space';
import {
  type Field,
  focusWithoutJump,
  isTextField,
  oncePerFrame,
  visibleArea,
  whenUserTakesOver,
  whenVisibleAreaChanges,
} from './fields';
import { jumpTo, smoothPage } from './smooth-page';
import { startTableScroll } from './table-scroll';

const aboveKeyboard = 10;

const page = smoothPage();
let isAligning = false;
const alignment = oncePerFrame(align);
const spaceUpdate = oncePerFrame(updateSpace);

const isOwnField = (element: unknown): element is Field =>
  isTextField(element) && element.closest('#boxCalculator') !== null;

/** The calculator's keys come to the top of the screen, and the field in hand stands above the keyboard. */
function align(): void {
  const field = document.activeElement;
  if (!isAligning || !isAndroidApp() || !isCalculatorShown() || !isOwnField(field)) return;
  measureBottomSpaceOnce();
  const { bottom } = visibleArea();
  const fieldBottom = field.getBoundingClientRect().bottom;
  const clearOfKeyboard = scrollY + fieldBottom - bottom + aboveKeyboard;
  // What is being typed must be seen at once; only the rest of the way is worth a movement.
  if (fieldBottom > bottom) {
    jumpTo(clearOfKeyboard);
    // Where the page ends before that, the browser can still move its window over the page.
    field.scrollIntoView({ block: 'nearest', inline: 'nearest', behavior: 'instant' });
  }
  page.move(Math.max(anchorTop(), clearOfKeyboard));
}

function stopAligning(): void {
  isAligning = false;
  alignment.cancel();
}

function beginAligning(): void {
  page.stop();
  isAligning = true;
  alignment.request();
}

function updateSpace(): void {
  updateBottomSpace();
  if (isCalculatorShown()) return;
  stopAligning();
  page.stop();
}

function followCalculator(calculator: HTMLElement, tabs: HTMLElement): void {
  const classes = new MutationObserver(spaceUpdate.request);
  const sizes = new ResizeObserver(spaceUpdate.request);
  for (const element of [calculator, tabs]) {
    classes.observe(element, { attributeFilter: ['class'] });
    sizes.observe(element);
  }
  window.addEventListener('resize', spaceUpdate.request);
  window.visualViewport?.addEventListener('resize', spaceUpdate.request);
  document.addEventListener('focusout', spaceUpdate.request);
  spaceUpdate.request();
}

/** Whoever types an amount sees it: the phone's keyboard covers half the page, and its bars the top. */
export function startEntryLayout(): void {
  const calculator = $('#boxCalculator');
  const tabs = $('#toolsSubnav');
  if (!calculator || !tabs) return;
  const table = startTableScroll(() => isAndroidApp() && isCalculatorShown(), motionIsOff);
  window.VarnoCalculatorEntryLayout = Object.freeze({
    alignFocused: () => {
      if (isAligning) alignment.request();
    },
    alignTableLeft: table.scrollTo,
  });
  followCalculator(calculator, tabs);
  calculator.addEventListener('focusin', ({ target }) => {
    if (isAndroidApp() && isOwnField(target)) beginAligning();
  });
  calculator.addEventListener('focusout', ({ relatedTarget }) => {
    if (!(relatedTarget instanceof Node) || !calculator.contains(relatedTarget)) stopAligning();
  });
  // The keyboard may have been closed since, and comes back.
  focusWithoutJump(isOwnField, beginAligning);
  whenUserTakesOver(() => {
    stopAligning();
    page.stop();
    table.stop();
  });
  whenVisibleAreaChanges(() => {
    if (isAligning) alignment.request();
  });
}
