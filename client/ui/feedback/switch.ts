import { isAndroidApp } from '../../core/host/mode';
import { followMotion, motionIsOff } from '../motion/preference';

/** Groups of buttons of which one is chosen, on a ground of its own. */
const groupSelector = '.segments:not([data-no-switch-motion])';

/** Ends the movement that a group shows now. */
const running = new Map<HTMLElement, () => void>();

const hasSize = ({ width, height }: DOMRect): boolean => width > 0 && height > 0;
const isSeeThrough = ({ backgroundColor, backgroundImage }: CSSStyleDeclaration): boolean =>
  backgroundImage === 'none' && /^(?:transparent|rgba\(.*, 0\)|.*\/ 0\))$/.test(backgroundColor);

/** The group's one pressed button; none when it has several. */
function pressedButton(group: Element): HTMLElement | null {
  const pressed = [...group.children].filter((child) => child.matches('button[aria-pressed="true"]'));
  return pressed.length === 1 && pressed[0] instanceof HTMLElement ? pressed[0] : null;
}

function followChoice({ target }: MouseEvent): void {
  const clicked = target instanceof Element ? target.closest('button') : null;
  const group = clicked?.parentElement;
  if (!group?.matches(groupSelector) || motionIsOff()) return;
  const before = pressedButton(group);
  if (!before || before === clicked) return;
  // The screen's own handler moves the mark first.
  requestAnimationFrame(() => {
    const after = pressedButton(group);
    if (after && after !== before && group.isConnected && !motionIsOff()) slide(group, before, after);
  });
}

/** As style sheets write it: "350ms", or "0.35s" once they were packed. */
function milliseconds(text: string): number {
  return (Number.parseFloat(text) || 0) * (/\ds$/.test(text.trim()) ? 1000 : 1);
}

function slide(group: HTMLElement, before: HTMLElement, after: HTMLElement): void {
  running.get(group)?.();
  const [frame, from, to] = [group, before, after].map((element) => element.getBoundingClientRect());
  const look = getComputedStyle(after);
  if (!frame || !from || !to || ![frame, from, to].every(hasSize) || isSeeThrough(look)) return;

  const highlight = document.createElement('span');
  highlight.className = 'switch-motion-highlight';
  highlight.ariaHidden = 'true';
  Object.assign(highlight.style, {
    left: `${from.left - frame.left - group.clientLeft + group.scrollLeft}px`,
    top: `${from.top - frame.top - group.clientTop + group.scrollTop}px`,
    width: `${from.width}px`,
    height: `${from.height}px`,
    background: look.background,
    borderRadius: look.borderRadius,
  });
  const timing = {
    duration: milliseconds(look.getPropertyValue('--switch-motion-duration')),
    easing: look.getPropertyValue('--switch-motion-easing').trim() || 'ease',
  };
  const marks: [Element, string][] = [
    [group, 'switch-motion-group'],
    [after, 'switch-motion-destination'],
  ];
  if (getComputedStyle(group).position === 'static') marks.push([group, 'switch-motion-anchor']);
  for (const [element, mark] of marks) element.classList.add(mark);
  group.append(highlight);

  const move = `translate(${to.left - from.left}px, ${to.top - from.top}px)`;
  const scale = `scale(${to.width / from.width}, ${to.height / from.height})`;
  const animation = highlight.animate([{ transform: 'none' }, { transform: `${move} ${scale}` }], timing);
  const end = (): void => {
    if (running.get(group) !== end) return;
    running.delete(group);
    animation.cancel();
    highlight.remove();
    for (const [element, mark] of marks) element.classList.remove(mark);
  };
  running.set(group, end);
  animation.addEventListener('finish', end);
}

/** In the phone app the ground of the chosen button slides from the old choice to the new one. */
export function startSwitchMotion(): void {
  if (!isAndroidApp()) return;
  document.addEventListener('click', followChoice, true);
  followMotion(() => {
    if (motionIsOff()) for (const end of running.values()) end();
  });
}
