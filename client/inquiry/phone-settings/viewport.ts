/** The phone's keyboard covers a part of the page: the dialog keeps to what can be seen. */

export function updateInquirySettingsViewport(dialog: HTMLElement): void {
  // A browser without visualViewport gets the window's own size and no offset.
  const { width = innerWidth, height = innerHeight, offsetTop = 0, offsetLeft = 0 } = window.visualViewport ?? {};
  // With a window 800 pixels high of which the keyboard leaves 450, the height is 450 and the
  // heading may take 135.
  const seen = {
    height: Math.min(innerHeight, height),
    width: Math.min(innerWidth, width),
    top: offsetTop,
    left: offsetLeft,
    'heading-height': Math.min(innerHeight, height) * 0.3,
  };
  for (const [name, pixels] of Object.entries(seen)) {
    dialog.style.setProperty(`--inquiry-settings-${name}`, `${Math.max(0, pixels)}px`);
  }
}

export function followViewport(dialog: HTMLDialogElement): void {
  const update = (): void => {
    // A closed dialog is left alone, as start.ts measures again whenever it opens one.
    if (dialog.open) updateInquirySettingsViewport(dialog);
  };
  for (const type of ['resize', 'pageshow']) window.addEventListener(type, update);
  // The keyboard or a zoom can change the visible part without a resize of the window.
  for (const type of ['resize', 'scroll']) window.visualViewport?.addEventListener(type, update);
}
