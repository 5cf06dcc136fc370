import { InlineStyles } from '../motion/inline-styles';
import { fullMotionAllowed } from '../motion/preference';
import {
  childrenOf,
  type ExpansionSnapshot,
  heightOf,
  lookOf,
  opacityOf,
  spacingKeyframe,
  spacingOf,
} from './measures';

const easing = 'cubic-bezier(.2,.8,.2,1)';
const raiseMs = 180;
const mostRaises = 2;
/** After a run's time: it ends even where the browser never says that the animation has. */
const safetyMs = 180;

/** One part of the page on its way from its old height to its new one. */
interface ExpansionRun {
  el: HTMLElement;
  opening: boolean;
  goal: number;
  retargets: number;
  styles: InlineStyles;
  inert: HTMLElement[];
  fades: Animation[];
  animation?: Animation;
  timer?: ReturnType<typeof setTimeout>;
}

const runs = new Map<HTMLElement, ExpansionRun>();

export const isExpanding = (el: HTMLElement): boolean => runs.has(el);
export const expandingElements = (): HTMLElement[] => [...runs.keys()];

export function endExpansion(el: HTMLElement): void {
  const run = runs.get(el);
  if (!run) return;
  runs.delete(el);
  clearTimeout(run.timer);
  run.animation?.cancel();
  for (const fade of run.fades) fade.cancel();
  run.styles.restore();
  for (const element of run.inert) element.inert = false;
  delete el.dataset.varnoContentMotion;
}

/** Moves the part from what it was to what its control has made of it. */
export function startExpansion(before: ExpansionSnapshot, duration: number): void {
  const { el } = before;
  if (!el.isConnected || !fullMotionAllowed() || typeof el.animate !== 'function') return;
  const { visible } = lookOf(el);
  const goal = visible ? heightOf(el) : 0;
  if (Math.abs(goal - before.height) < 1) return;
  // Its surroundings went too: a dialog that closed, another tab.
  if (!visible && !el.parentElement?.getClientRects().length) return;

  const opening = goal > before.height;
  const run: ExpansionRun = { el, opening, goal, retargets: 0, styles: new InlineStyles(), inert: [], fades: [] };
  runs.set(el, run);
  try {
    move(run, before, visible, duration);
  } catch {
    endExpansion(el);
  }
}

function move(run: ExpansionRun, before: ExpansionSnapshot, visible: boolean, duration: number): void {
  const { el, opening, goal, styles } = run;
  const from: Keyframe = { height: `${before.height}px` };
  const to: Keyframe = { height: `${goal}px` };
  if (!before.visible || !visible) {
    Object.assign(from, spacingKeyframe(opening ? null : before.spacing));
    Object.assign(to, spacingKeyframe(opening ? spacingOf(el) : null));
  }
  const changed = [...before.children.keys()].filter(
    (child) => child.parentElement === el && lookOf(child).visible !== before.children.get(child)?.visible,
  );

  if (!visible) styles.pin(el, { display: before.display === 'none' ? 'block' : before.display });
  holdHeight(styles, el);
  if (!opening) holdChildren(styles, changed, before);
  el.dataset.varnoContentMotion = opening ? 'opening' : 'closing';
  if (!opening) run.inert = contentOf(el, before.control).filter((element) => !element.inert);
  for (const element of run.inert) element.inert = true;

  animateHeight(run, [from, to], duration);
  run.fades = fadingElements(before, changed).map((element) => fade(element, before, opening, duration));
}

/** The element takes just the animated height, whatever its least size and its share of a column. */
function holdHeight(styles: InlineStyles, el: HTMLElement): void {
  const clip = CSS.supports('overflow', 'clip') ? 'clip' : 'hidden';
  styles.pin(el, { 'overflow-x': clip, 'overflow-y': clip, 'box-sizing': 'border-box', 'min-height': '0px' });
  const around = el.parentElement && getComputedStyle(el.parentElement);
  // Its share of a row is its width: without that, keys in it would move, and a quick tap miss them.
  if (around?.display.endsWith('flex') && around.flexDirection.startsWith('column')) {
    styles.pin(el, { 'flex-grow': '0', 'flex-shrink': '0', 'flex-basis': 'auto' });
  }
}

/** What has just been hidden is seen until the part has closed over it. */
function holdChildren(styles: InlineStyles, changed: readonly HTMLElement[], { children }: ExpansionSnapshot): void {
  for (const child of changed) {
    const was = children.get(child);
    if (was?.visible && getComputedStyle(child).display === 'none') styles.pin(child, { display: was.display });
  }
}

/** What opens and closes, without the control when that lies inside. */
function contentOf(el: HTMLElement, control: Element): HTMLElement[] {
  return el.contains(control) ? childrenOf(el).filter((child) => !child.contains(control)) : [el];
}

function fadingElements({ el, control }: ExpansionSnapshot, changed: HTMLElement[]): HTMLElement[] {
  if (el instanceof HTMLDetailsElement) return childrenOf(el).filter(({ tagName }) => tagName !== 'SUMMARY');
  return changed.length ? changed : contentOf(el, control);
}

function fade(element: HTMLElement, before: ExpansionSnapshot, opening: boolean, duration: number): Animation {
  const now = opacityOf(getComputedStyle(element));
  const was = element === before.el ? before : before.children.get(element);
  const start = opening ? (was?.visible ? was.opacity : 0.35 * now) : (was?.opacity ?? now);
  const end = opening ? now : 0.1 * now;
  return element.animate([{ opacity: start }, { opacity: end }], {
    duration: Math.min(duration, opening ? 210 : 190),
    easing,
  });
}

function animateHeight(run: ExpansionRun, keyframes: Keyframe[], duration: number): void {
  const animation = run.el.animate(keyframes, { duration, easing });
  const end = (): void => {
    if (runs.get(run.el) === run && run.animation === animation) endExpansion(run.el);
  };
  run.animation?.cancel();
  run.animation = animation;
  animation.addEventListener('finish', end);
  clearTimeout(run.timer);
  run.timer = setTimeout(end, duration + safetyMs);
}

/** Rows that load into a part while it opens make it grow on, twice at most. */
export function followGrowth(records: readonly MutationRecord[]): void {
  for (const run of [...runs.values()]) {
    const { el, opening } = run;
    if (!el.isConnected) endExpansion(el);
    if (!opening || !records.some(({ target }) => el.contains(target))) continue;
    if (run.retargets >= mostRaises) continue;
    const style = getComputedStyle(el);
    const borders = Number.parseFloat(style.borderTopWidth) + Number.parseFloat(style.borderBottomWidth);
    const full = el.scrollHeight + (borders || 0);
    if (full <= run.goal + 4) continue;
    run.goal = full;
    run.retargets += 1;
    animateHeight(run, [{ height: `${heightOf(el)}px` }, { height: `${full}px` }], raiseMs);
  }
}
