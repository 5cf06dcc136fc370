/*
 * Shrinks a pressed control and lets it spring back, for one press at a time. Pointer and key
 * listeners lead to begin, which pins inline styles, and to release, which restores them and
 * starts the spring if the press ended on the same control. The press variable holds the current
 * press, and releases holds the springs still running. Moving away, scrolling, losing focus or
 * hiding the page ends things without a spring.
 */
import { isAndroidApp } from '../../core/host/mode';
import { InlineStyles } from '../motion/inline-styles';
import { followMotion, motionIsOff } from '../motion/preference';

const pressable = 'button, summary, .button, [role="button"], [role="tab"], [role="option"]';
/** What is dragged is moved by its own code. */
const excluded = '[draggable="true"], .inquiry-drag-handle, .ael-drag-grip';
const moveLimit = 10;
const releaseMs = 300;

interface Press {
  control: HTMLElement;
  /** The pointer or the key that holds it down. */
  by: number | string;
  x: number;
  y: number;
  /** Absent while motion is off. */
  styles?: InlineStyles;
  /**
   * The computed scale before the press, to which the spring returns.
   */
  restingScale: string;
}

let press: Press | null = null;
const releases = new Map<Element, Animation>();

/**
 * Finds the control around a target, or null if it is disabled, detached or dragged by other code.
 * release calls it again, as a control can change while it is held.
 */
function controlAt(target: EventTarget | null): HTMLElement | null {
  const control = target instanceof Element ? target.closest<HTMLElement>(pressable) : null;
  const isUsable = control?.isConnected && !control.matches(':disabled, [aria-disabled="true"]');
  return isUsable && !control.closest(excluded) ? control : null;
}

const scaleOf = (element: Element): string => getComputedStyle(element).scale;
/**
 * A computed scale of 'none' is written as 1, so that the keyframes have a number to start from or
 * reach.
 */
const scaleOrOne = (scale: string): string => (scale && scale !== 'none' ? scale : '1');

function begin(control: HTMLElement, by: number | string, x = 0, y = 0): void {
  // A press still held, by another key for instance, gives its styles back before the new one
  // takes its place.
  release(false);
  // Must come before scaleOf below, or a spring still running would be taken for the resting
  // scale.
  releases.get(control)?.cancel();
  press = { control, by, x, y, restingScale: '' };
  if (motionIsOff()) return;
  press.restingScale = scaleOf(control);
  press.styles = new InlineStyles();
  press.styles.pin(control, {
    'transition-property': 'scale',
    'transition-duration': '80ms',
    scale: '0.97',
    'box-shadow': 'none',
  });
}

function release(springsBack: boolean): void {
  const released = press;
  press = null;
  if (!released?.styles) return;
  const { control, restingScale, styles } = released;
  // Read before the styles are restored: a quick tap may end within the 80 ms transition, and the
  // spring should start from the scale reached by then.
  const pressedScale = scaleOf(control);
  styles.restore();
  if (!springsBack || motionIsOff() || !controlAt(control)) return;
  springBack(control, scaleOrOne(pressedScale), scaleOrOne(restingScale));
}

/**
 * From 0.97, for example, the control grows to 1.015 at 195 ms, 65% of 300, and settles at its
 * resting scale.
 */
function springBack(control: HTMLElement, from: string, to: string): void {
  try {
    const animation = control.animate(
      [
        { scale: from, easing: 'cubic-bezier(.16,1,.3,1)' },
        { scale: '1.015', offset: 0.65, easing: 'ease-out' },
        { scale: to },
      ],
      { duration: releaseMs },
    );
    const forget = (): void => {
      // The cancel event arrives later, when a newer spring may already be stored for this
      // control; that one must stay.
      if (releases.get(control) === animation) releases.delete(control);
    };
    releases.set(control, animation);
    animation.addEventListener('finish', forget);
    animation.addEventListener('cancel', forget);
  } catch {
    // the control rests as it is
  }
}

function cancelAll(): void {
  if (press) release(false);
  for (const animation of releases.values()) animation.cancel();
}

function pointerDown(event: PointerEvent): void {
  if (!event.isPrimary || event.button !== 0) return;
  const control = controlAt(event.target);
  if (control) begin(control, event.pointerId, event.clientX, event.clientY);
}

function pointerMove({ pointerId, clientX, clientY }: PointerEvent): void {
  // The distance is measured from where the press began, so slow drift adds up; exactly 10 px
  // still holds.
  if (press?.by === pointerId && Math.hypot(clientX - press.x, clientY - press.y) > moveLimit) release(false);
}

function pointerUp({ pointerId, target }: PointerEvent): void {
  if (press?.by === pointerId) release(controlAt(target) === press.control);
}

function pointerCancel({ pointerId }: PointerEvent): void {
  if (press?.by === pointerId) release(false);
}

function keyDown(event: KeyboardEvent): void {
  const { key, repeat, target } = event;
  // A held key repeats keydown, and each repeat would otherwise begin the press again.
  if (repeat || (key !== 'Enter' && key !== ' ')) return;
  if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
  const control = controlAt(target);
  if (control) begin(control, key);
}

function keyUp({ key, target }: KeyboardEvent): void {
  if (press?.by === key) release(controlAt(target) === press.control);
}

function focusLeaves(): void {
  // Only a key press has a string here. A pointer press goes on when focus moves.
  if (typeof press?.by === 'string') release(false);
}

/** In the phone app a control gives way under the finger and springs back. */
export function startPressMotion(): void {
  const marks = document.documentElement.dataset;
  const canScale = CSS.supports('scale', '0.97') && typeof Element.prototype.animate === 'function';
  // The mark on the root element keeps a second call from attaching the listeners twice.
  if (!isAndroidApp() || !canScale || marks.pressMotion === 'ready') return;
  marks.pressMotion = 'ready';

  // Capturing lets these listeners run even if a control's own code stops the event on its way up.
  const passive = { capture: true, passive: true };
  document.addEventListener('pointerdown', pointerDown, passive);
  document.addEventListener('pointermove', pointerMove, passive);
  document.addEventListener('pointerup', pointerUp, passive);
  document.addEventListener('pointercancel', pointerCancel, passive);
  document.addEventListener('keydown', keyDown, true);
  document.addEventListener('keyup', keyUp, true);
  document.addEventListener('focusout', focusLeaves, true);
  // Turning motion off during a press or a spring ends both at once.
  followMotion(() => {
    if (motionIsOff()) cancelAll();
  });
  document.addEventListener('visibilitychange', cancelAll);
  window.addEventListener('pagehide', cancelAll);
  window.addEventListener('blur', cancelAll);
  // Scroll events of inner elements don't bubble, so it takes the capturing option to notice them.
  window.addEventListener('scroll', cancelAll, passive);
}
