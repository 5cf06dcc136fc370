/** The phone app has a menu of its own for selected text and must know whether text is being edited. */

const untypedInputs = [
  'button',
  'checkbox',
  'color',
  'date',
  'datetime-local',
  'file',
  'image',
  'month',
  'radio',
  'range',
  'reset',
  'submit',
  'time',
  'week',
];

export function isTextEditable(target: EventTarget | null): boolean {
  const element = target instanceof Element ? target.closest('input, textarea, [contenteditable]') : null;
  if (element instanceof HTMLInputElement && untypedInputs.includes(element.type)) return false;
  if (element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement) {
    return !element.matches(':disabled') && !element.readOnly;
  }
  return element instanceof HTMLElement && element.isContentEditable;
}

export function startTextEditMenu(signal?: AbortSignal): void {
  let reported: boolean | undefined;

  const report = (isEditing: boolean): void => {
    const host = window.VarnoAndroid;
    if (typeof host?.setTextEditFocus !== 'function' || isEditing === reported) return;
    try {
      host.setTextEditFocus(isEditing);
      reported = isEditing;
    } catch {
      // Not heard: the next change tries again.
    }
  };

  const early = { capture: true, signal };
  document.addEventListener(
    'pointerdown',
    ({ target }) => report(isTextEditable(target) || isTextEditable(document.activeElement)),
    early,
  );
  document.addEventListener('focusin', ({ target }) => report(isTextEditable(target)), early);
  // Between two fields nothing has the focus; the one that is about to get it says what comes.
  document.addEventListener(
    'focusout',
    ({ relatedTarget }) => queueMicrotask(() => report(isTextEditable(relatedTarget ?? document.activeElement))),
    early,
  );
  document.addEventListener(
    'visibilitychange',
    () => report(!document.hidden && isTextEditable(document.activeElement)),
    { signal },
  );
  window.addEventListener('pagehide', () => report(false), { signal });
  if (document.activeElement && document.activeElement !== document.body)
    report(isTextEditable(document.activeElement));
}
