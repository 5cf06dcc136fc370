import { isAndroidApp } from '../../core/host/mode';

export type Field = HTMLInputElement | HTMLTextAreaElement;

export const isTextField = (element: unknown): element is Field =>
  element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement;

export const isEditable = (field: Field): boolean => !field.disabled && !field.readOnly;

/** Runs in the next frame, however often it is asked for until then. */
export function oncePerFrame(run: () => void): { request(): void; cancel(): void } {
  let frame = 0;
  return {
    request() {
      frame ||= requestAnimationFrame(() => {
        frame = 0;
        run();
      });
    },
    cancel() {
      cancelAnimationFrame(frame);
      frame = 0;
    },
  };
}

/**
 * In the phone app a tap on one of these fields brings the cursor there without the jump that the browser would make.
 * The browser reports a press only once the finger has lifted without moving: a swipe over the fields opens no keyboard.
 */
export function focusWithoutJump(isOwn: (field: Field) => boolean, pressedAgain: () => void): void {
  document.addEventListener(
    'mousedown',
    (event) => {
      const { target, button } = event;
      if (!isAndroidApp() || button !== 0 || !isTextField(target) || !isEditable(target) || !isOwn(target)) return;
      if (target === document.activeElement) {
        pressedAgain();
        return;
      }
      event.preventDefault();
      target.focus({ preventScroll: true });
    },
    true,
  );
}

/** The user moves the page, and no scrolling of ours may pull against it. */
export function whenUserTakesOver(run: () => void): void {
  for (const kind of ['touchstart', 'wheel']) document.addEventListener(kind, run, { capture: true, passive: true });
}

const visibleHeight = (): number => window.visualViewport?.height ?? innerHeight;

export const visibleArea = (): { top: number; bottom: number; height: number } => {
  const top = window.visualViewport?.offsetTop ?? 0;
  return { top, bottom: top + visibleHeight(), height: visibleHeight() };
};

export function whenVisibleAreaChanges(run: () => void): void {
  window.addEventListener('resize', run);
  window.visualViewport?.addEventListener('resize', run);
  window.visualViewport?.addEventListener('scroll', run);
}
