const pauseMs = 1000;

const isTextField = (element: Element | null): boolean =>
  element instanceof HTMLTextAreaElement ||
  (element instanceof HTMLInputElement && !['button', 'checkbox', 'radio'].includes(element.type));

/**
 * Calls `run` once the user has stopped typing, so that what comes takes no letters from him and hears no Enter that was
 * meant for his field. At once where no field has the cursor.
 */
export function afterTyping(run: () => void): void {
  if (!isTextField(document.activeElement)) {
    run();
    return;
  }
  const typing = new AbortController();
  let timer = 0;
  const wait = (): void => {
    clearTimeout(timer);
    timer = window.setTimeout(() => {
      typing.abort();
      run();
    }, pauseMs);
  };
  for (const type of ['keydown', 'input']) {
    document.addEventListener(type, wait, { capture: true, signal: typing.signal });
  }
  wait();
}
