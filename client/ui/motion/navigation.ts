/*
 * Keeps a pill behind the open tab of each bar and slides the page's heading in from the side of
 * the move. Tab changes are placed straight away in the page observer's callback, while size
 * changes and refresh() gather in pending and share one animation frame. Both end in place(),
 * which empties pending, moves the pills and starts at most one heading. When motion isn't
 * allowed, place() hides the pills and cancels what runs.
 */
import { whenParsed } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { followPage, type PageChanges } from '../page-observer';
import { headingToSlide, slideHeading } from './navigation-heading';
import { type NavigationGroup, placePill } from './navigation-pill';
import { fullMotionAllowed } from './preference';

const barSelector = 'nav.tabs, nav.subtabs';
const marks = ['class', 'hidden'];

const groups: NavigationGroup[] = [];
/**
 * Bars and their buttons are both keys, so a changed element leads to its group in one lookup.
 */
const groupOf = new Map<Node, NavigationGroup>();
/** What has to be placed anew, and whether a heading may follow it. */
const pending = new Map<NavigationGroup, boolean>();
const running = new Map<Element, Animation>();
let sizes: ResizeObserver | null = null;
/**
 * 0 means that no frame is requested; request ids are never 0.
 */
let frame = 0;

const motionAllowed = (): boolean => Boolean(window.VarnoMotion) && fullMotionAllowed() && !document.hidden;

function collectButtons(group: NavigationGroup): void {
  const buttons = [...group.nav.children].filter((child) => child instanceof HTMLButtonElement);
  for (const button of group.buttons) {
    if (buttons.includes(button)) continue;
    sizes?.unobserve(button);
    groupOf.delete(button);
  }
  for (const button of buttons) {
    if (groupOf.has(button)) continue;
    groupOf.set(button, group);
    sizes?.observe(button);
  }
  group.buttons = buttons;
}

function wait(group: NavigationGroup, withHeading: boolean): void {
  // A later request without a heading doesn't weaken an earlier one with it: true, then false,
  // stays true.
  pending.set(group, withHeading || pending.get(group) === true);
}

function schedule(group: NavigationGroup, withHeading: boolean): void {
  if (!motionAllowed()) return;
  wait(group, withHeading);
  frame ||= requestAnimationFrame(place);
}

function place(): void {
  // place() is also called directly; a frame still waiting would find its work already done.
  cancelAnimationFrame(frame);
  frame = 0;
  // Emptied even if motion isn't allowed, so that old requests don't slide a heading once it is
  // allowed again.
  const waiting = new Map(pending);
  pending.clear();
  if (!motionAllowed()) {
    cancelAnimations();
    for (const { pill } of groups) pill.hidden = true;
    return;
  }
  let direction = 0;
  for (const group of groups) {
    const withHeading = waiting.get(group);
    // Goes through the bars in document order and keeps the last answer that isn't 0: 1 from the
    // first and -1 from the second give -1.
    if (withHeading !== undefined) direction = placePill(group, withHeading) || direction;
  }
  const heading = direction ? headingToSlide() : null;
  if (heading) slideHeading(heading, direction, running);
}

function cancelAnimations(): void {
  for (const animation of running.values()) animation.cancel();
  running.clear();
}

function placeAtOnce(): void {
  for (const group of groups) wait(group, false);
  place();
}

function reset(): void {
  cancelAnimations();
  placeAtOnce();
}

function refresh(): void {
  for (const group of groups) schedule(group, false);
}

function groupAround(node: Node): NavigationGroup | undefined {
  return groups.find(({ nav }) => nav.contains(node));
}

/** Runs in the frame in which the tab changes, so that the pill never lags behind. */
function followChanges(changes: PageChanges): void {
  const touched = new Set<NavigationGroup>();
  for (const element of [...changes.around(barSelector), ...changes.withAttribute(marks)]) {
    const group = groupOf.get(element);
    if (group) touched.add(group);
  }
  // Comes before the check for motion, so that the button lists stay current while the pills are
  // hidden.
  for (const group of touched) collectButtons(group);
  if (!touched.size || !motionAllowed()) return;
  for (const group of touched) wait(group, true);
  place();
}

function setUp(): void {
  if (typeof ResizeObserver === 'function') {
    // A resize observer also reports once soon after observe(). If the pill already stands right,
    // placePill finds the same geometry and changes nothing.
    sizes = new ResizeObserver((entries) => {
      for (const { target } of entries) {
        const group = groupAround(target);
        if (group) schedule(group, false);
      }
    });
  }
  for (const nav of document.querySelectorAll<HTMLElement>(barSelector)) {
    nav.classList.add('varno-nav-bar');
    const pill = document.createElement('span');
    pill.dataset.varnoNavHighlight = '';
    pill.ariaHidden = 'true';
    pill.hidden = true;
    nav.prepend(pill);
    const group: NavigationGroup = { nav, pill, current: null, geometry: '', buttons: [] };
    groups.push(group);
    groupOf.set(nav, group);
    collectButtons(group);
    sizes?.observe(nav);
  }
  followPage(followChanges, marks);
  window.addEventListener('varnomotionchange', reset);
  document.addEventListener('visibilitychange', reset);
  window.addEventListener('resize', () => {
    cancelAnimations();
    refresh();
  });
  // No heading slides for the first placing, as nobody has moved yet.
  placeAtOnce();
}

/** In the phone app a pill stands behind the tab that is open, and the page's heading comes in from its side. */
export function startNavigationMotion(): void {
  if (!isAndroidApp() || window.VarnoExpressiveMotion) return;
  // Published before setUp has run; until then there are no groups and refresh() does nothing.
  window.VarnoExpressiveMotion = Object.freeze({
    refresh,
    diagnostics: () => ({ navigationGroups: groups.length, running: running.size }),
  });
  whenParsed(setUp);
}
