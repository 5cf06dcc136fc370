/** The style sheets change to the phone's layout at the same width. */
const phoneWidth = '(max-width: 900px)';

/** The window is so narrow that the page is laid out as on a phone, whatever the device. */
export function isPhoneLayout(): boolean {
  return matchMedia(phoneWidth).matches;
}

/** Calls back when the window becomes narrow or wide. */
export function followPhoneLayout(changed: (isPhone: boolean) => void): void {
  matchMedia(phoneWidth).addEventListener('change', ({ matches }) => changed(matches));
}
