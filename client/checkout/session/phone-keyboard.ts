/** On the phone the keyboard covers half of the till: by lying over the page, or by making it or what is seen of it smaller. */

interface VirtualKeyboard extends EventTarget {
  /** It lies over the page, which keeps its size. */
  overlaysContent: boolean;
  readonly boundingRect: DOMRect;
}

export const virtualKeyboard = (): VirtualKeyboard | undefined =>
  Reflect.get(navigator, 'virtualKeyboard') ?? undefined;

/** How much of the screen the keyboard leaves. */
export function visibleHeight(): number {
  const height = visualViewport?.height || innerHeight || document.documentElement.clientHeight || 600;
  const keyboard = virtualKeyboard();
  const covered = keyboard?.overlaysContent ? (keyboard.boundingRect?.height ?? 0) : 0;
  return Math.round(height - covered);
}

export function followVisibleHeight(changed: () => void, signal: AbortSignal): void {
  const changes: [EventTarget | null | undefined, string][] = [
    [visualViewport, 'resize'],
    [visualViewport, 'scroll'],
    [window, 'resize'],
    [virtualKeyboard(), 'geometrychange'],
  ];
  for (const [source, type] of changes) source?.addEventListener(type, changed, { signal });
}
